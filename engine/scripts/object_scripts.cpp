/*
 * Stores, reads and removes the two halves of an object's script, in one of two layouts: both
 * halves in one block beside the object, or a segment for the compiled half that carries the
 * number of a second one for the text. The object's parts hold the reference and, in the two
 * lowest bits of flags, the layout. Each change goes through replaceScript, which stores the new
 * script, switches the reference, purges the handler knowledge and then frees the old one;
 * entering notify handlers is left to the calls around it.
 */
#include "engine/scripts/object_scripts.h"

#include "data/records.h"
#include "engine/classes/object_parts.h"
#include "engine/scripts/breakpoints.h"
#include "engine/scripts/compiled_script.h"
#include "engine/scripts/handler_cache.h"
#include "engine/scripts/notify_tables.h"
#include "engine/status.h"

#include <algorithm>

namespace engine {

using data::ScriptCompiled;
using data::ScriptText;

namespace {

constexpr uint8_t besideObject = 0, inSegments = 2; // kinds
// Counts both halves together without their length words: 1360 bytes stay beside the object, 1361
// go to segments.
constexpr size_t longestBesideObject = 1360;
// Classes of the segments that hold the parts of a long script.
constexpr uint16_t compiledPart = 9, textPart = 10;

// Appends a length and as many bytes.
std::byte *put(std::byte *to, std::span<const std::byte> bytes) {
    const data::Stored<uint16_t> length(static_cast<uint16_t>(bytes.size()));
    to = std::ranges::copy(std::as_bytes(std::span(&length, 1)), to).out;
    return std::ranges::copy(bytes, to).out;
}

// Takes them from the front; nothing when there are fewer.
std::span<const std::byte> take(std::span<const std::byte> &from) {
    if (from.size() < sizeof(uint16_t)) return {};
    // A stored length is cut to the bytes that are there: 500 with 20 left gives 20.
    const size_t length = *reinterpret_cast<const data::Stored<uint16_t> *>(from.data());
    from = from.subspan(sizeof(uint16_t));
    const auto taken = from.first(std::min(length, from.size()));
    from = from.subspan(taken.size());
    return taken;
}

// Its number is the reference to it, so it can't be 0.
uint16_t newSegment(CallRecord &call, StoreFile file, uint16_t classId, size_t size) {
    if (size > largestRecord) return call.status = status::recordTooLarge, uint16_t{0};
    const ObjRef made = OBJNEWSEG(call, file, classId, static_cast<uint32_t>(size));
    if (!made || made.segment) return made.segment;
    // Segment 0 can't serve as a reference. The second one is made while the first still exists,
    // so it gets another number; only then is 0 given back.
    const ObjRef other = OBJNEWSEG(call, file, classId, static_cast<uint32_t>(size));
    CallRecord ignored;
    OBJFREESEG(ignored, file, 0);
    return other.segment;
}

// The new script's place beside its object; 0 with status 16 when the segment is full.
uint16_t storeBeside(CallRecord &call, const void *object, const ObjectScript &script) {
    const size_t size = 2 * sizeof(uint16_t) + script.size();
    const Near<void> place = OBJNEWNEAR(call, object, static_cast<uint32_t>(size));
    if (place) put(put(nearRecord(object, place.offset, 1), script.compiled), script.text);
    return place.offset;
}

uint16_t storeInSegments(CallRecord &call, const void *object, const ObjectScript &script) {
    const StoreFile file = OBJGETFILE(object);
    // The text goes first, because the compiled record has to name its segment; 0 there means no
    // text.
    uint16_t text = 0;
    if (!script.text.empty()) {
        text = newSegment(call, file, textPart, sizeof(ScriptText) + script.text.size());
        if (!text) return 0;
        const Locked<> record(call, file, ObjRef(text, principalOffset));
        if (!record) return 0;
        put(record.get(), script.text);
    }
    // Made even when the compiled half is empty, since the object refers to this segment alone and
    // finds the text through it.
    const uint16_t compiled =
        newSegment(call, file, compiledPart, sizeof(ScriptCompiled) + script.compiled.size());
    if (compiled) {
        const Locked<ScriptCompiled> record(call, file, ObjRef(compiled, principalOffset));
        if (record) {
            record->textRecord = text;
            put(reinterpret_cast<std::byte *>(record.get()) + sizeof(uint16_t), script.compiled);
            return compiled;
        }
    }
    // The text alone would be out of reach. It is freed under a separate record, so the cause in
    // call.status stays.
    CallRecord ignored;
    if (text) OBJFREESEG(ignored, file, text);
    return 0;
}

bool freeScript(CallRecord &call, const void *object, uint16_t reference, uint8_t kind) {
    if (!reference) return true;
    if (kind != inSegments) return OBJFREENEAR(call, object, Near<void>(reference));
    const StoreFile file = OBJGETFILE(object);
    uint16_t text = 0;
    // The text's number is read before its holder goes, and the lock ends with this statement,
    // before the segment is freed.
    if (const Locked<ScriptCompiled> record(call, file, ObjRef(reference, principalOffset)); record)
        text = record->textRecord;
    return !call.status && OBJFREESEG(call, file, reference) && (!text || OBJFREESEG(call, file, text));
}

// The new script is stored before the old one goes, and handlers are looked for anew.
bool replaceScript(CallRecord &call, const void *object, const ObjectScript &script) {
    call.status = 0;
    const auto parts = partsOf(object);
    if (!parts) return fail(call, status::unknownProperty);
    if (std::max(script.compiled.size(), script.text.size()) > UINT16_MAX)
        return fail(call, status::recordTooLarge);
    // An empty script stores nothing and leaves made at 0, which clears the reference.
    uint16_t made = 0;
    uint8_t kind = script.size() > longestBesideObject ? inSegments : besideObject;
    if (script.size() && kind == besideObject) made = storeBeside(call, object, script);
    // No room beside the object is not the end: the status is cleared and the script goes to
    // segments, even if it is short.
    if (kind == inSegments || call.status == status::recordTooLarge) {
        call.status = 0;
        kind = inSegments;
        made = storeInSegments(call, object, script);
    }
    if (call.status) return false;
    const uint16_t old = parts->script;
    const uint8_t oldKind = parts->flags & 3;
    parts->script = made;
    // Only the layout bits change: flags 0x0C with kind 2 become 0x0E.
    parts->flags = static_cast<uint8_t>((parts->flags & ~3) | kind);
    OBJTOUCH(object);
    dropBreakpoints(object);
    HCACHEPURGE();
    return freeScript(call, object, old, oldKind);
}

} // namespace

LockedScript::LockedScript(CallRecord &call, const void *object) {
    const auto parts = partsOf(object);
    const uint16_t reference = parts ? uint16_t{parts->script} : uint16_t{0};
    if (!reference) return;
    const StoreFile file = OBJGETFILE(object);
    const auto bytesOf = [&](const void *record, uint16_t offset) {
        // The record must have room for two words at the offset, or the script counts as damaged;
        // the answered span is empty then.
        const std::byte *const bytes = nearRecord(record, offset, 2 * sizeof(uint16_t));
        if (!bytes) call.status = status::damaged;
        return std::span(bytes, bytes ? recordSize(call, record, Near<void>(offset)) : 0);
    };
    if ((parts->flags & 3) != inSegments) {
        std::span<const std::byte> stored = bytesOf(object, reference);
        compiled = take(stored);
        text = take(stored);
        return;
    }
    // The locks are members, because compiled and text point into these records and must stay
    // valid for as long as the object lives.
    records_[0] = Locked<>(call, file, ObjRef(reference, principalOffset));
    if (!records_[0]) return;
    std::span<const std::byte> stored = bytesOf(records_[0].get(), principalOffset);
    if (stored.empty()) return;
    const uint16_t textRecord = *reinterpret_cast<const data::Stored<uint16_t> *>(stored.data());
    stored = stored.subspan(sizeof textRecord);
    compiled = take(stored);
    if (!textRecord) return;
    records_[1] = Locked<>(call, file, ObjRef(textRecord, principalOffset));
    if (!records_[1]) return;
    stored = bytesOf(records_[1].get(), principalOffset);
    text = take(stored);
}

ObjectScript GetObjectScript(CallRecord &call, const void *object) {
    call.status = 0;
    const LockedScript script(call, object);
    if (call.status) return {};
    return {{script.compiled.begin(), script.compiled.end()}, {script.text.begin(), script.text.end()}};
}

bool SetObjectScript(CallRecord &call, const void *object, const ObjectScript &script) {
    if (script.size() == 0) return DeleteObjectScript(call, object);
    // Registering reads the script back through the object, so it can only follow the replacement.
    return replaceScript(call, object, script) && NotifyEntriesRegister(call, object);
}

bool StoreObjectScript(CallRecord &call, const void *object, const ObjectScript &script) {
    return replaceScript(call, object, script);
}

bool DeleteObjectScript(CallRecord &call, const void *object) {
    const auto parts = partsOf(object);
    if (!parts || !parts->script) return true;
    NotifyEntriesWithdraw(object);
    return replaceScript(call, object, {});
}

bool StripScriptText(CallRecord &call, const void *object) {
    ObjectScript script = GetObjectScript(call, object);
    if (call.status || script.text.empty()) return !call.status;
    // What remains is stored afresh and may change its layout: 1000 compiled and 600 text bytes
    // lay in segments, the 1000 left are short enough to lie beside the object.
    script.text.clear();
    return replaceScript(call, object, script);
}

bool ScriptDiscardCompiled(CallRecord &call, const void *object) {
    ObjectScript script = GetObjectScript(call, object);
    // Without text the compiled half stays, as it couldn't be made again.
    if (call.status || script.text.empty() || script.compiled.empty()) return !call.status;
    script.compiled.clear();
    return replaceScript(call, object, script);
}

bool hasHandlers(CallRecord &call, const void *object) {
    return handlerCount(LockedScript(call, object).compiled) != 0;
}

} // namespace engine
