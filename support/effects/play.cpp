/*
 * Plays an effect either to its end within the call or step by step on a timer of the task, and
 * falls back to a plain copy when no effect can be played. The timer way needs an asynchronous
 * record with both context callbacks; walk() then looks at each running effect and playOn()
 * borrows a context for one advance. News goes out through tell() by message, callback or both.
 * Whoever receives it may destroy the record, so handles are looked up again and what is needed
 * later is copied beforehand.
 */
#include "support/effects/play.h"

#include "platform/clock.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/script_messages.h"
#include "platform/tasks.h"
#include "support/effects/words.h"

#include <utility>
#include <vector>

namespace support {
namespace {

constexpr unsigned timerPeriod = 30;

// What the timer of a task plays. Numbers only: whoever is told something may destroy any of them.
struct Running {
    std::vector<Effect> effects;
    unsigned timer = 0;
    // Set during a walk, so that a timer message handled inside a callback does not start a second
    // one.
    bool isWalking = false;
};

void tell(Effect effect, uint16_t news) {
    const EffectInfo *info = infoOf(effect);
    if (!info || !info->notifies) return;
    if (info->notifyWindow && info->notifyMessage && info->messageMask & news) {
        if (news == effectNews::drawn) // the next one comes soon
            sendFromScript(info->notifyWindow, info->notifyMessage, news, effect.number());
        else
            tellNews(info->notifyWindow, info->notifyMessage, news, effect.number());
    }
    // Looked up again, because the receiver of the message may have destroyed the record.
    info = infoOf(effect);
    if (!info || !info->notify || !(info->callbackMask & news)) return;
    const auto notify = info->notify; // it may take itself away
    notify(info->callbackData, news, effect);
}

// Returns at once when the step is already due; otherwise other tasks run meanwhile or the machine
// stands still, as the record wishes.
void waitForStep(const FxBase &play, bool yields) {
    const uint64_t next = play.nextStep(), now = platform::ticksNow();
    if (next <= now) return;
    if (yields)
        platform::restBetweenLooks([next] { return platform::ticksNow() >= next; }, next);
    else
        platform::standStill(next - now);
}

// One look at an effect that the timer plays. False when it is over.
bool playOn(Effect effect) {
    const EffectInfo *const info = infoOf(effect);
    if (!info || !info->playing) return false;
    // This copy keeps the player alive, and the copies below keep the callbacks, even if request()
    // destroys the record. `info` must not be used after that call.
    const std::shared_ptr<FxBase> play = info->playing;
    if (play->isPaused) return true;
    const auto release = info->releaseContext;
    const uint32_t data = info->callbackData;
    const auto request = info->requestContext;
    // Scripts may have taken either away since it began.
    const platform::DeviceContext to = request && release ? request(data, effect) : platform::DeviceContext();
    // Without a context the effect cannot go on, so it fails and leaves the timer's list.
    if (!to) return tell(effect, effectNews::failed), false;
    const bool isOver = !play->advance(to, true);
    // The last step is followed by a copy of the whole picture, and its result decides between
    // `finished` and `failed`.
    const bool isCopied = isOver && play->copyAll(to);
    // The context goes back before the news is told, so the receiver finds it released.
    release(data, to, effect);
    if (isOver) tell(effect, isCopied ? effectNews::finished : effectNews::failed);
    return !isOver;
}

void walk() {
    auto &running = platform::own<Running>();
    if (std::exchange(running.isWalking, true)) return;
    // Walks over a copy, because callbacks may add or remove effects. One removed meanwhile is
    // still visited, but without a record or a player playOn() turns it away.
    for (const Effect effect : std::vector(running.effects))
        if (!playOn(effect)) std::erase(running.effects, effect);
    running.isWalking = false;
    if (running.effects.empty()) platform::KillTimer({}, std::exchange(running.timer, 0));
}

bool start(Effect effect) {
    auto &running = platform::own<Running>();
    if (!running.timer)
        running.timer = platform::SetTimer({}, 0, timerPeriod,
                                           [](platform::Window, unsigned, unsigned, uint32_t) { walk(); });
    if (!running.timer) return false;
    // An effect that is played again while it runs keeps its one entry; the caller then puts the
    // new player into the record.
    if (std::ranges::find(running.effects, effect) == running.effects.end())
        running.effects.push_back(effect);
    return true;
}

} // namespace

bool ZORVQVNFXCREATE(Blit blit, Effect effect) {
    if (!blit.from) blit.from = blit.to;
    EffectInfo *const info = infoOf(effect);
    const std::shared_ptr<FxBase> play = info ? makeEffect(*info, blit) : nullptr;
    const bool plays = play && play->begin();
    if (plays) {
        // Holds the handle and not the record, so a step after the record's end tells nobody.
        play->onStep = [effect] { tell(effect, effectNews::drawn); };
        // Read before the first news is told, after which the record may be gone.
        const bool yields = info->yields;
        if (info->isAsynchronous && info->requestContext && info->releaseContext && start(effect)) {
            // Set before `started` is told, so that the receiver can already let the effect go on.
            play->isPaused = info->isPausedFirst;
            info->playing = play;
            tell(effect, effectNews::started);
            return true;
        }
        tell(effect, effectNews::started);
        while (play->advance(blit.to, false) && !platform::wantsToInterrupt()) waitForStep(*play, yields);
        // Also reached after an interruption, so the whole new picture is copied even if steps are
        // left.
        tell(effect, play->copyAll(blit.to) ? effectNews::finished : effectNews::failed);
        return true;
    }
    // No effect was given, made or begun: the picture is copied at once. The result is false even
    // if that works, since it says whether an effect played; the news tells `copied` from
    // `failed`.
    const bool isCopied = BitBlt(blit.to, blit.at.x, blit.at.y, blit.size.width, blit.size.height, blit.from,
                                 blit.fromAt.x, blit.fromAt.y, blit.operation);
    tell(effect, isCopied ? effectNews::copied : effectNews::failed);
    return false;
}

bool ZORVQVNFXBITBLT(const Blit &blit, Effect effect) {
    if (effect) return ZORVQVNFXCREATE(blit, effect);
    return BitBlt(blit.to, blit.at.x, blit.at.y, blit.size.width, blit.size.height,
                  blit.from ? blit.from : blit.to, blit.fromAt.x, blit.fromAt.y, blit.operation);
}

bool ZORVQVNFXBITBLTSTRING(const Blit &blit, std::string_view words) {
    const Effect effect = ZORVQVNFXPARSESTRING(words);
    const bool isDrawn = ZORVQVNFXBITBLT(blit, effect);
    // A timer would have nothing to play from; without callbacks nobody has started one.
    ZORVQVNFXDESTROYINFO(effect);
    return isDrawn;
}

// A paused effect stays in the timer's list and is passed over at each look. False means that the
// record is gone or has no player.
bool setPaused(Effect effect, bool isPaused) {
    const EffectInfo *const info = infoOf(effect);
    if (!info || !info->playing) return false;
    info->playing->isPaused = isPaused;
    return true;
}

void ZORVQVNFXDESTROYFX(Effect effect) {
    // This list belongs to the calling task alone. Resetting the player also ends the effect in
    // another task, whose next look finds nothing to play and drops it.
    std::erase(platform::own<Running>().effects, effect);
    if (EffectInfo *const info = infoOf(effect)) info->playing.reset();
}

bool ZORVQVNFXCLEARTASK(bool isForced) {
    auto &running = platform::own<Running>();
    // Unforced, this merely answers whether nothing is running. Forced, it empties the list and
    // stops the timer without telling anyone; the records and their players stay.
    if (!isForced) return running.effects.empty();
    running.effects.clear();
    if (running.timer) platform::KillTimer({}, std::exchange(running.timer, 0));
    return true;
}

} // namespace support
