// The pages and backgrounds of a book: finding, making, moving and deleting them. These functions are what
// the Book class answers to messages; everybody else sends it those.
//
// Whatever changes the order tells the layers that the engine knows, and then the clients (events 47 and 40).
// Clients may do anything when they are told, so nothing about the book is taken for granted afterwards.
#pragma once

#include "data/records.h"
#include "engine/classes/class_procedures.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace engine {

struct BookFile;

using BookRequest = Request<data::Book>;

// By one of the kinds of pageKind that look in the book (navigation.h): 0 to 2, 7, 8, 11 to 14 and 19. Status
// 66: there is none.
ObjRef findPage(BookRequest book, uint16_t kind, MessageValue key);
// From a position on, past the pages that navigation skips; kinds 15 and 17 forward, 16 and 18 back.
ObjRef findUnskipped(BookRequest book, uint16_t position, uint16_t kind);
int64_t positionInBook(BookRequest book, bool isPage, ObjRef layer);
int setSkipFlag(BookRequest book, uint32_t id, bool isSkipped);

// On a background that exists, or on a new one. A position beyond the end is the end.
ObjRef newPage(BookRequest book, ObjRef background, uint16_t position);
// What has been written as a stream (copying/page_stream.h) becomes a page. 1 when it is there.
struct PageAdoption {
    uint16_t position = 0;
    ObjRef background{};      // of a page that comes alone
    ObjRef page{};            // the answer
    bool isOneOfMany = false; // clients are told when all have come
};
int adoptPage(BookRequest book, const std::vector<std::byte> *stream, PageAdoption *adoption);

// Copies pages of another book into this one. Two pages of one background still share it.
struct PageTransfer {
    enum Mode : uint16_t {
        all,
        range,            // with the backgrounds of these pages
        rangeOnBackground // on one that is here
    } mode = all;
    uint16_t position = 0;        // of the first one here
    uint16_t first = 0, last = 0; // of the range, counted from 1
    ObjRef background{};
};
// Status 56: there is no such range, 16: there are too many pages. On failure none has come.
int transferPages(BookRequest book, BookFile *source, const PageTransfer *transfer);

// A background goes with its last page; then the answer is 1. Status 83: a book needs a page.
int deletePage(BookRequest book, uint16_t position);
int movePage(BookRequest book, uint16_t from, uint16_t to);
// At the k-th position comes to stand what stood at the permutation[k]-th. Positions ascend.
struct PageRearrangement {
    std::vector<uint16_t> positions, permutation;
};
int reorderPages(BookRequest book, MessageValue, const PageRearrangement *order);
int setNextId(BookRequest book, bool ofPages, uint32_t id);

// Visiting: `a` is the address of a visitor, which stops it by answering false; `b` that of a
// PageEnumeration, or null.
struct MemberDetails {
    uint32_t id = 0;
    uint16_t classId = 0; // page, background or viewer
    std::string name;
};
using MemberVisitor = std::function<bool(const MemberDetails &)>;
struct PageEnumeration {
    bool withNames = false; // costs the loading of each page
    uint32_t background = 0;
};
int enumeratePages(BookRequest book, const MemberVisitor *visitor, const PageEnumeration *how);
int enumeratePagesOfBackground(BookRequest book, const MemberVisitor *visitor, const PageEnumeration *how);
int enumerateBackgrounds(BookRequest book, const MemberVisitor *visitor, const PageEnumeration *how);

} // namespace engine
