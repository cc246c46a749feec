/*
 * Offers the effect functions as a table of named entries whose arguments are handles, numbers and
 * far addresses. Most setters and getters are made from templates over a member of EffectInfo;
 * fields that need several arguments have functions of their own. Setters go through `toFill` and
 * return the handle, while getters use `infoOf` and answer a default when there is no record.
 * Results that don't fit the return value are written to far memory, and only if the address
 * resolves. The playing entries pack their arguments into a Blit and hand it on.
 */
#include "support/effects/entries.h"

#include "support/effects/behind.h"
#include "support/effects/play.h"
#include "support/effects/words.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace support {
namespace {

using namespace platform;

// Each setter makes a record when it is given none, and answers the one that it has worked on.
EffectInfo *toFill(Effect &effect) {
    // `effect` is a reference so that the new handle reaches the setter, which returns it; a
    // caller that passed none learns of its record only in this way. A handle that names no record
    // gives null here, and the setter then changes nothing.
    if (!effect) effect = ZORVQVNFXCREATEINFO();
    return infoOf(effect);
}
// The value is converted to the type of the field: a bool takes anything but 0 as true, and a
// field narrower than 32 bits keeps the low bits, so 0x105 becomes 5 in one byte.
template<auto field>
Effect set(Effect effect, uint32_t value) {
    using Field = std::remove_reference_t<decltype(std::declval<EffectInfo>().*field)>;
    if (EffectInfo *const info = toFill(effect)) info->*field = static_cast<Field>(value);
    return effect;
}
// For fields that hold a handle, which is built from its 16-bit number. `get` turns it back by
// `number()`.
template<auto field>
Effect setWindow(Effect effect, uint16_t number) {
    using Field = std::remove_reference_t<decltype(std::declval<EffectInfo>().*field)>;
    if (EffectInfo *const info = toFill(effect)) info->*field = Field(number);
    return effect;
}
// Adds bits to those already set: 1 and then 4 leave 5. None of the setters here takes a bit of
// such a mask back.
template<auto field>
Effect addTo(Effect effect, uint16_t mask) {
    if (EffectInfo *const info = toFill(effect)) info->*field |= mask;
    return effect;
}
// A missing record answers 0, which can't be told from a field that is 0.
template<auto field>
uint32_t get(Effect effect) {
    const EffectInfo *const info = infoOf(effect);
    if (!info) return 0;
    if constexpr (requires { (info->*field).number(); })
        return (info->*field).number();
    else
        return static_cast<uint32_t>(info->*field);
}

// Needs four writable bytes at the address. If they don't resolve, the value is dropped and the
// caller of this function isn't told. The bytes are copied because the place need not be aligned.
void write(FarAddress to, uint32_t value) {
    if (std::byte *const place = farSpace().resolve(to, sizeof value, Access::write))
        std::memcpy(place, &value, sizeof value);
}

// ---- Fields of several words ----

Effect setSpeed(Effect effect, uint8_t speed, uint32_t duration) {
    if (EffectInfo *const info = toFill(effect)) {
        info->speed = speed;
        // A duration belongs to custom speed only. Clearing it otherwise keeps `getSpeed` from
        // reporting 500 after a change from custom 500 to a named speed.
        info->duration = speed == effectSpeed::custom ? duration : 0;
    }
    return effect;
}
// Without a record the answer is normal speed, and the place for the duration is left as it was.
uint8_t getSpeed(Effect effect, FarAddress duration) {
    const EffectInfo *const info = infoOf(effect);
    if (!info) return effectSpeed::normal;
    write(duration, info->duration);
    return info->speed;
}
Effect setDestination(Effect effect, uint8_t isColour, uint32_t colour) {
    if (EffectInfo *const info = toFill(effect))
        info->colour = isColour ? std::optional<ColorRef>(colour) : std::nullopt;
    return effect;
}
// Writes 0 when no colour is set, which is also the value of black, so only the return value tells
// the two apart.
bool getDestination(Effect effect, FarAddress colour) {
    const EffectInfo *const info = infoOf(effect);
    if (!info) return false;
    write(colour, info->colour.value_or(0));
    return info->colour.has_value();
}
Effect setPoint(Effect effect, bool hasPoint, uint32_t point) {
    if (EffectInfo *const info = toFill(effect)) {
        info->hasPoint = hasPoint;
        // The low word is x and the high word y, both signed: 0xFFFE0005 gives (5, -2). With
        // `hasPoint` false the old point stays in the record, but `getPoint` no longer reports it.
        if (hasPoint) info->point = {static_cast<int16_t>(point), static_cast<int16_t>(point >> 16)};
    }
    return effect;
}
bool getPoint(Effect effect, FarAddress point) {
    const EffectInfo *const info = infoOf(effect);
    if (!info || !info->hasPoint) return false;
    // Packs the words as `setPoint` takes them. The cast to 16 bits keeps the sign of a negative x
    // out of the upper half: -1 must become 0x0000FFFF, or it would overwrite y.
    write(point, static_cast<uint16_t>(info->point.x) | static_cast<uint32_t>(info->point.y) << 16);
    return true;
}
Effect setNotifyMessage(Effect effect, Window window, uint16_t message, uint16_t mask) {
    if (EffectInfo *const info = toFill(effect)) {
        info->notifyWindow = window;
        info->notifyMessage = message;
        // Window and message replace the former ones, but the mask adds to the bits already set.
        // `setNotifyCallback` replaces its mask instead.
        info->messageMask |= mask;
    }
    return effect;
}

// ---- Callbacks: only procedures that a module offers are ever called ----

int64_t callProcedure(FarAddress procedure, std::initializer_list<int64_t> arguments) {
    const Entry *const entry = entryAt(procedure);
    return entry ? entry->call({arguments.begin(), arguments.size()}).value_or(0) : 0;
}
Effect setNotifyCallback(Effect effect, FarAddress procedure, uint32_t data, uint16_t mask) {
    if (EffectInfo *const info = toFill(effect)) {
        // The record has one such value for all three callbacks, so the setter that is called last
        // decides it for the others too.
        info->callbackData = data;
        info->callbackMask = mask;
        // Keeps the address and not the entry found for it, because `callProcedure` looks it up
        // anew each time.
        info->notify = [procedure](uint32_t given, uint16_t news, Effect about) {
            callProcedure(procedure, {given, news, about.number()});
        };
        // An address that is no entry leaves the function empty, and also removes a callback that
        // was set before.
        if (!entryAt(procedure)) info->notify = nullptr;
    }
    return effect;
}
Effect setRequestCallback(Effect effect, FarAddress procedure, uint32_t data) {
    if (EffectInfo *const info = toFill(effect)) {
        info->callbackData = data;
        info->requestContext = [procedure](uint32_t given, Effect about) {
            // The low 16 bits of the result are the number of the context. If the procedure can't
            // be called, that number is 0.
            return DeviceContext(static_cast<uint16_t>(callProcedure(procedure, {given, about.number()})));
        };
        if (!entryAt(procedure)) info->requestContext = nullptr;
    }
    return effect;
}
Effect setReleaseCallback(Effect effect, FarAddress procedure, uint32_t data) {
    if (EffectInfo *const info = toFill(effect)) {
        info->callbackData = data;
        info->releaseContext = [procedure](uint32_t given, DeviceContext context, Effect about) {
            callProcedure(procedure, {given, context.number(), about.number()});
        };
        if (!entryAt(procedure)) info->releaseContext = nullptr;
    }
    return effect;
}

// ---- Playing ----

template<auto play>
bool blit(DeviceContext to, int16_t x, int16_t y, int16_t width, int16_t height, DeviceContext from,
          int16_t fromX, int16_t fromY, uint32_t operation, Effect effect) {
    return play({to, {x, y}, {width, height}, from, {fromX, fromY}, operation}, effect);
}
bool blitByWords(DeviceContext to, int16_t x, int16_t y, int16_t width, int16_t height, DeviceContext from,
                 int16_t fromX, int16_t fromY, uint32_t operation, std::string_view words) {
    return ZORVQVNFXBITBLTSTRING({to, {x, y}, {width, height}, from, {fromX, fromY}, operation}, words);
}
// Also the entry for ZORVQVNFXSTEP, which thus reports whether the effect is playing and draws
// nothing itself.
bool plays(Effect effect) {
    const EffectInfo *const info = infoOf(effect);
    return info && info->playing;
}
bool resume(Effect effect) {
    return setPaused(effect, false);
}
bool pause(Effect effect) {
    return setPaused(effect, true);
}
bool seek(Effect effect, uint32_t, uint16_t) { // accepted, and without effect
    return plays(effect);
}
// `what` selects one value: 1 for the milliseconds since the start, 2 for the steps done, 4 for
// the steps left. Any other number writes nothing but still answers true while the effect plays.
// The check by `plays` has to come first, as the next line follows both pointers.
bool status(Effect effect, uint16_t what, FarAddress value) {
    if (!plays(effect)) return false;
    const FxBase &play = *infoOf(effect)->playing;
    if (what == 1) write(value, static_cast<uint32_t>(platform::ticksNow() - play.startedAt()));
    if (what == 2) write(value, static_cast<uint32_t>(play.stepsDone()));
    if (what == 4) write(value, static_cast<uint32_t>(play.stepsLeft()));
    return true;
}
// Serves the entries for starting and ending the library, which need no work here and report
// success.
bool done() {
    return true;
}

// ---- Words ----

Effect parse(std::string_view words, FarAddress error) {
    uint16_t outcome;
    const Effect made = ZORVQVNFXPARSESTRING(words, &outcome);
    // `write` is no use here: it stores four bytes and would overwrite the two that follow this
    // 16-bit result.
    if (std::byte *const place = farSpace().resolve(error, sizeof outcome, Access::write))
        std::memcpy(place, &outcome, sizeof outcome);
    return made;
}
template<WordClass wordClass>
int16_t valueOf(std::string_view word) {
    // An unknown word becomes 0xFFFF, which is -1 in the signed result.
    return static_cast<int16_t>(effectWordValue(wordClass, word).value_or(0xFFFF));
}
template<WordClass wordClass>
bool wordOf(uint16_t value, FarAddress buffer, uint16_t size) {
    // The whole buffer must be writable, not just the part that the word fills. A size of 0 has no
    // room even for the closing zero and is refused.
    std::byte *const place = size ? farSpace().resolve(buffer, size, Access::write) : nullptr;
    if (!place) return false;
    // The copy below doesn't check the length. It relies on `effectWord`, which is given the size,
    // to leave room for the closing zero. An empty word stores only that zero and answers false.
    const std::string_view word = effectWord(wordClass, value, size);
    *std::ranges::copy(std::as_bytes(std::span(word)), place).out = std::byte{0};
    return !word.empty();
}

} // namespace

// A further field of one value needs no function, just a row with `set` and one with `get` for the
// same member. The names don't follow one scheme (compare those for the message flags), so each is
// written out.
std::vector<Entry> effectEntries() {
    using Info = EffectInfo;
    return {
        {"ZORVQVNFXCREATEINFO", ZORVQVNFXCREATEINFO},
        {"ZORVQVNFXDESTROYINFO", ZORVQVNFXDESTROYINFO},
        {"ZORVQVNFXDESTROYFX", ZORVQVNFXDESTROYFX},
        {"ZORVQVNFXSETTYPE", set<&Info::type>},
        {"ZORVQVNFXGETTYPE", get<&Info::type>},
        {"ZORVQVNFXSETSTYLE", set<&Info::style>},
        {"ZORVQVNFXGETSTYLE", get<&Info::style>},
        {"ZORVQVNFXSETSPEED", setSpeed},
        {"ZORVQVNFXGETSPEED", getSpeed},
        {"ZORVQVNFXSETDIRECTION", set<&Info::isOutward>},
        {"ZORVQVNFXGETDIRECTION", get<&Info::isOutward>},
        {"ZORVQVNFXSETDESTINATION", setDestination},
        {"ZORVQVNFXGETDESTINATION", getDestination},
        {"ZORVQVNFXSETPOINT", setPoint},
        {"ZORVQVNFXGETPOINT", getPoint},
        {"ZORVQVNFXSETASYNC", set<&Info::isAsynchronous>},
        {"ZORVQVNFXGETASYNC", get<&Info::isAsynchronous>},
        {"ZORVQVNFXSETWIN", setWindow<&Info::notifyWindow>},
        {"ZORVQVNFXGETWIN", get<&Info::notifyWindow>},
        {"ZORVQVNFXSETFRAMERATE", set<&Info::frameRate>},
        {"ZORVQVNFXGETFRAMERATE", get<&Info::frameRate>},
        {"ZORVQVNFXSETNOTIFYMSG", setNotifyMessage},
        {"ZORVQVNFXGETNOTIFYMSG", get<&Info::notifyMessage>},
        {"ZORVQVNFXSETNOTIFYMSGFLAGS", addTo<&Info::messageMask>},
        {"ZORVQVNFXGETMSGNOTIFYFLAGS", get<&Info::messageMask>},
        {"ZORVQVNFXSETNOTIFYCALLBACK", setNotifyCallback},
        {"ZORVQVNFXGETFNNOTIFYFLAGS", get<&Info::callbackMask>},
        {"ZORVQVNFXSETDCREQCALLBACK", setRequestCallback},
        {"ZORVQVNFXSETDCRELCALLBACK", setReleaseCallback},
        {"ZORVQVNFXSETPAUSEFIRST", set<&Info::isPausedFirst>},
        {"ZORVQVNFXSETNOTIFY", set<&Info::notifies>},
        {"ZORVQVNFXSETUSERRESERVED", set<&Info::userReserved>},
        {"ZORVQVNFXGETUSERRESERVED", get<&Info::userReserved>},
        {"ZORVQVNFXSETYIELDFLAG", set<&Info::yields>},
        {"ZORVQVNFXGETYIELDFLAG", get<&Info::yields>},
        {"ZORVQVNFXSETDCSRCEXTRA", setWindow<&Info::oldPicture>},
        {"ZORVQVNFXGETDCSRCEXTRA", get<&Info::oldPicture>},
        {"ZORVQVNFXINIT", done},
        {"ZORVQVNFXEXIT", done},
        {"ZORVQVNFXBITBLT", blit<ZORVQVNFXBITBLT>},
        {"ZORVQVNFXBITBLTSTRING", blitByWords},
        {"ZORVQVNFXCREATE", blit<ZORVQVNFXCREATE>},
        {"ZORVQVNFXPAUSE", pause},
        {"ZORVQVNFXRESUME", resume},
        {"ZORVQVNFXSTEP", plays},
        {"ZORVQVNFXSEEK", seek},
        {"ZORVQVNFXSTATUS", status},
        {"ZORVQVNFXCLEARTASK", ZORVQVNFXCLEARTASK},
        {"ZORVQVNFXPARSESTRING", parse},
        {"ZORVQVNFXEFFECTSTRINGTOID", valueOf<WordClass::type>},
        {"ZORVQVNFXSTYLESTRINGTOID", valueOf<WordClass::style>},
        {"ZORVQVNFXDIRECTIONSTRINGTOID", valueOf<WordClass::direction>},
        {"ZORVQVNFXSPEEDSTRINGTOID", valueOf<WordClass::speed>},
        {"ZORVQVNFXGETEFFECTSTRING", wordOf<WordClass::type>},
        {"ZORVQVNFXGETSTYLESTRING", wordOf<WordClass::style>},
        {"ZORVQVNFXGETDIRECTIONSTRING", wordOf<WordClass::direction>},
        {"ZORVQVNFXGETSPEEDSTRING", wordOf<WordClass::speed>},
        {"ZORVQVNFXENUMFX", ZORVQVNFXENUMFX},
        {"ZORVQVNFXENUMSTYLE", ZORVQVNFXENUMSTYLE},
        {"ZORVQVNFXBEHINDBMP", ZORVQVNFXBEHINDBMP},
    };
}

} // namespace support
