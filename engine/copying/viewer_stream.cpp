/*
 * Carries viewers from one book to another: each is written as class, record, caption, default
 * page, script, user properties, icon, menu bar and shared script, and read back in that order.
 * SerialReadViewers first adds an empty viewer to the book and then fills it from the stream. If
 * one fails, those added before it are removed too.
 */
#include "engine/copying/viewer_stream.h"

#include "engine/books/book_file.h"
#include "engine/books/viewers.h"
#include "engine/classes/near_text.h"
#include "engine/clients/object_texts.h"
#include "engine/copying/object_items.h"
#include "engine/resources/resource_types.h"

namespace engine {
namespace {

using data::Viewer;

bool writeViewer(CallRecord &call, Viewer &viewer, WriteBuffer &to) {
    DispatchGet(call, &viewer, property::defaulttype); // brings an older record up to date
    Viewer image = viewer;
    leavePlace(Viewer::classId, std::as_writable_bytes(std::span(&image, 1)));
    // The copy gets these numbers back after leavePlace, because readViewer hands them to
    // readResource.
    image.icon = viewer.icon;
    image.menuBar = viewer.menuBar;
    to.putWord(Viewer::classId);
    to.putRecord(image);
    to.putText(nearText(&viewer, viewer.caption));
    // The path of the book goes into the reference here, and keptReferences takes it out again on
    // arrival.
    to.putText(withOwnPath(nearText(&viewer, viewer.defaultPage), bookOfObject(&viewer)->path));
    if (!writeScript(call, &viewer, to) || !writeUserProperties(call, &viewer, to)) return false;
    writeResource(call, &viewer, resourceType::icon, viewer.icon, to);
    writeResource(call, &viewer, resourceType::menuBar, viewer.menuBar, to);
    writeSharedScript(call, &viewer, viewer.sharedScript, to);
    DispatchSend(call, &viewer, objectMessage::writeStream, &to);
    return !call.status;
}

// Into a new one.
bool readViewer(CallRecord &call, Viewer &viewer, ReadBuffer &from) {
    if (from.classId() != Viewer::classId) from.fail();
    auto written = from.record<Viewer>();
    // Taken before leavePlace works on the record; the resources themselves come only after the
    // scripts and properties.
    const uint16_t icon = written.icon, menuBar = written.menuBar;
    // A record of another version is refused before anything of the new viewer is overwritten.
    if (!from.isGood() || written.version != viewer.version) return from.fail(), false;
    leavePlace(Viewer::classId, std::as_writable_bytes(std::span(&written, 1)));
    // The viewer keeps the id that addViewer gave it, not the one from its old book.
    written.id = viewer.id;
    viewer = written;
    if (!setNearText(call, &viewer, viewer.caption, from.text()) ||
        !setNearText(call, &viewer, viewer.defaultPage, from.keptReferences(from.text())) ||
        !readScript(call, &viewer, from) || !readUserProperties(call, &viewer, from))
        return false;
    viewer.icon = readResource(call, &viewer, resourceType::icon, icon, from);
    viewer.menuBar = readResource(call, &viewer, resourceType::menuBar, menuBar, from);
    readSharedScript(call, &viewer, viewer.sharedScript, from);
    DispatchSend(call, &viewer, objectMessage::readStream, &from);
    return !call.status && from.isGood();
}

} // namespace

ObjectStream SerialWriteViewers(CallRecord &call, const BookFile &book, std::span<const uint32_t> ids) {
    call.status = 0;
    WriteBuffer to(*book.classes);
    to.putWord(static_cast<uint16_t>(ids.size()));
    for (const uint32_t id : ids) {
        const LockedViewer viewer(call, *book.record, id);
        // One viewer that can't be locked or written gives up the whole stream, not just that
        // viewer.
        if (!viewer) return {};
        if (!writeViewer(call, *viewer.get(), to)) return {};
    }
    return to.finish();
}

std::vector<uint32_t> SerialReadViewers(CallRecord &call, BookFile &book, const ObjectStream &stream) {
    call.status = 0;
    ReadBuffer from(stream, book);
    std::vector<uint32_t> ids;
    for (size_t left = from.count(sizeof(Viewer)); left > 0 && !call.status && from.isGood(); --left) {
        const int64_t id = addViewer(call, *book.record);
        if (id < 0) break;
        // Noted before reading, so that a viewer that fails halfway is removed as well.
        ids.push_back(static_cast<uint32_t>(id));
        const LockedViewer viewer(call, *book.record, ids.back());
        if (!viewer || !readViewer(call, *viewer.get(), from)) break;
    }
    // A damaged stream may leave the call without a status, and its own is taken then.
    if (!call.status) call.status = from.status();
    if (!call.status) return ids;
    // Removing uses the same CallRecord, so the reason is put back afterwards.
    const uint8_t status = call.status;
    for (const uint32_t id : ids) removeViewer(call, *book.record, id);
    call.status = status;
    return {};
}

} // namespace engine
