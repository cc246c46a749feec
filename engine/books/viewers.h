// Viewers: how the windows of a book look, for whoever opens them. A book has a list of them, and one that is
// its main window. They are objects like those of pages, but belong to the book itself.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/classes/class_procedures.h"
#include "engine/store/store.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine {

// A viewer with its list locked. Empty with a status: 66 when there is none.
class LockedViewer {
public:
    LockedViewer(CallRecord &call, const data::Book &book, uint32_t id);
    LockedViewer(CallRecord &call, const data::Book &book, std::string_view name);

    explicit operator bool() const { return viewer_ != nullptr; }
    data::Viewer *get() const { return viewer_; }
    data::Viewer *operator->() const { return viewer_; }

private:
    Locked<data::ViewerList> list_;
    data::Viewer *viewer_ = nullptr;
};

// Makes the list of a new book, with its main viewer.
bool createViewers(CallRecord &call, data::Book &book);
// Both tell the viewer. -1: it can't be made. The main window can't be removed.
int64_t addViewer(CallRecord &call, const data::Book &book);
bool removeViewer(CallRecord &call, const data::Book &book, uint32_t id);
std::vector<uint32_t> viewerIds(CallRecord &call, const data::Book &book);

// What message `describe` fills: all that opening a window needs.
struct WindowDescription {
    int defaultType = 0, defaultState = 0, borderStyle = 0, captionBar = 0, style = 0, tile = 0;
    int imageBuffers = 0;
    bool alwaysReader = false, autoSize = false, alwaysOnTop = false, revertFocus = false, autoClose = false;
    bool readerStatusBar = false, authorStatusBar = false, useWindowsColors = false;
    uint32_t matColor = 0;
    int clientSizeCode = 0, positionCode = 0;
    Point clientSize, position;
    std::string caption;
};
// What message `sizeLimits` fills, in page units where the code asks for it.
struct SizeLimits {
    int smallestCode = 0, largestCode = 0;
    Point smallest, largest;
};

extern const ClassProcedures viewerClass;

} // namespace engine
