// Objects of other programs while somebody works with them: their data are loaded, and the client library
// (platform/ole.h) knows them. The record of an object keeps their number, which means nothing in a file.
//
// An object is loaded when it is first drawn or used. It goes when its page leaves memory, unless its program
// has it open.
#pragma once

#include "engine/books/layers.h"
#include "engine/objects/picture_data.h"
#include "engine/ole/ole_data.h"

#include <functional>

namespace engine {

struct BookFile;

struct LiveOle {
    Layer *layer = nullptr; // counted; the record may leave memory meanwhile
    uint32_t id = 0;
    platform::OleObject object;

    DeviceForm picture; // as it is drawn; nothing of it: there is none
    MetafileFrame frame;
    platform::Size size; // of the picture, in page units

    bool isOpen = false;      // until what its program has done is in the book
    std::string action;       // with which it was opened
    std::string newReference; // once its program has filled it
    bool isNew = false;       // it gets a place when its program has filled it
    bool isCancelled = false; // the user waits no longer for its program
};

inline constexpr uint32_t oleLoadFailed = UINT32_MAX; // OleObject::client

// Null, and nothing else happens, when it is not loaded.
LiveOle *liveOle(const data::OleObject &object);
LiveOle *liveOle(platform::OleObject object);
// Null with a status: it has no data, or these are damaged. It is then drawn as a crossed box.
LiveOle *loadOle(CallRecord &call, data::OleObject &object);
// What the client library makes takes the place of what the record has had, once it is done. Null, with a
// status: all is as it was.
LiveOle *replaceOle(CallRecord &call, data::OleObject &object, const platform::NewOleObject &made);
// In its program, should that have it open. What it holds then comes into the book.
bool closeOle(CallRecord &call, data::OleObject &object);
// What its program has changed.
bool saveOle(CallRecord &call, data::OleObject &object);
void releaseOle(data::OleObject &object);

// The engine's status for an answer of the client library. True: it was done.
bool takeOleStatus(CallRecord &call, platform::OleStatus status);

// ---- Books ----

// Where the objects of a book lie, for the client library: it registers the book.
platform::OleHost oleHostOf(const BookFile &book, uint32_t number);
void tellOleSaved(const BookFile &book);
void releaseOleObjects(const BookFile &book); // which closes
// Closes what programs have open, when the book is about to close. `ask` tells once whether they shall bring
// it up to date before: a button of message boxes, where IDCANCEL keeps all as it is. Answers that button, or
// IDOK when nothing was open; 0 with status 136 when a program is busy.
int closeOpenOle(CallRecord &call, const BookFile &book, const std::function<int()> *ask);

} // namespace engine
