/*
 * Finds, adds, copies, moves, removes and visits the pages and backgrounds of a book. Apart from
 * the scratch page, a layer lives in three places that have to agree: its record in the store
 * file, its entry in the PageOrder of its kind, and its name in one of the book's two name
 * indexes. The Book record holds the counts and the next ids. newPage, adoptPage and transferPages
 * all go through enterPage to make those entries, and removeLayer takes them out. Changed
 * positions are reported through tellClients after the change, under a BookUse that keeps the book
 * open.
 */
#include "engine/books/book_pages.h"

#include "engine/books/book_file.h"
#include "engine/books/name_index.h"
#include "engine/books/navigation.h"
#include "engine/books/page_order.h"
#include "engine/books/pages.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/copying/page_stream.h"
#include "engine/editing/undo.h"
#include "engine/extensions/libraries.h"
#include "engine/text/text.h"
#include "platform/text.h"

#include <map>
#include <numeric>

namespace engine {

using data::Background;
using data::Book;
using data::Page;

namespace {

constexpr uint32_t noId = UINT32_MAX; // of pages that are in no order

// Event 47: what has happened to the positions.
enum class Renumbered { deleted, inserted, moved, all, severalInserted };

// What page and target mean depends on how: a move gives the old and new position, several
// inserted pages their first position and their number, a rearrangement 0 and the last position.
// For one page deleted or inserted, target stays 0. The positions are forgotten before the views
// hear of the change, because a view may ask for one while it handles the event.
void tellClients(BookFile &book, Renumbered how, int page, int target = 0) {
    forgetPositions();
    CdbNotifyBookViews(book, event::pageNumbers, pack(page, target), static_cast<int>(how));
    CdbNotifyBookViews(book, event::contentsChanged);
}

} // namespace

// ---- Finding ----

namespace {

// The page that holds what belongs to no page: texts of headers and footers. It has a background of its own,
// and neither is in the order.
ObjRef scratchPage(BookRequest book) {
    // Made on the first request and then kept in the Book record, so later calls return the same
    // page.
    if (book->scratchPage) return book->scratchPage;
    const StoreFile file = book.file();
    const ObjRef self = OBJOPTOOH(book.call, book.record);
    const ObjRef background =
        newLayerRecord(book.call, file, Background::classId, {.book = self, .id = noId});
    if (!background) return {};
    const ObjRef page =
        newLayerRecord(book.call, file, Page::classId, {.book = self, .background = background, .id = noId});
    if (!page) {
        // The background is freed under a call record of its own, so that book.call keeps the
        // status that tells why the page could not be made.
        CallRecord ignored;
        freeLayerRecord(ignored, file, background);
        return {};
    }
    // Stored only when both records exist; a failed attempt leaves the field empty and the next
    // request tries again.
    book->scratchPage = page;
    OBJTOUCH(book.record);
    return page;
}

// Goes through the pages in their order, so of several pages with the same name on this background
// the first one wins. Case does not matter, and the wanted name is cut to the size of the name
// field before it is compared.
ObjRef pageNamed(BookRequest book, PageOrder &pages, const BackgroundPage &wanted) {
    for (const OrderedLayer &layer : pages.all()) {
        if (layer.background != wanted.background) continue;
        const Locked<Page> page(book.call, book.file(), layer.layer);
        if (page && platform::lstrcmpi(page->name, wanted.name.substr(0, sizeof page->name)) == 0)
            return layer.layer;
    }
    // An earlier status, such as that of a record that could not be read, says more than "not
    // found" and is kept.
    if (!book.call.status) book.call.status = status::objectNotFound;
    return {};
}

} // namespace

// The key is unpacked in all three ways at once, but only the one that suits the kind is used. The
// caller must therefore pass a string with the kinds that take a name, and a BackgroundPage with
// nthOfBackground and namedOfBackground, as these are used without a test for null.
ObjRef findPage(BookRequest book, uint16_t kind, MessageValue key) {
    PageOrder pages(book.call, *book, LayerKind::page);
    const auto number = static_cast<uint32_t>(key);
    const std::string_view *const name = key.to<std::string_view>();
    const BackgroundPage *const wanted = key.to<BackgroundPage>();
    switch (kind) {
    case pageKind::position: return pages.at(number).layer;
    case pageKind::id: return pages.byId(number).layer;
    case pageKind::name: return NameIndexLookup(book.call, book.record, book->pageNames, *name);
    case pageKind::ofBackground: return pages.ofBackground(number).layer;
    // Takes two steps, since the name index yields the background's record while the page order
    // knows backgrounds by their ids.
    case pageKind::ofNamedBackground: {
        const ObjRef background = NameIndexLookup(book.call, book.record, book->backgroundNames, *name);
        if (!background) return {};
        const Locked<Background> record(book.call, book.file(), background);
        return record ? pages.ofBackground(record->id).layer : ObjRef{};
    }
    case pageKind::scratch: return scratchPage(book);
    case pageKind::nextOfBackground: return pages.besideOnBackground(number, true).layer;
    case pageKind::previousOfBackground: return pages.besideOnBackground(number, false).layer;
    case pageKind::nthOfBackground: return pages.ofBackground(wanted->background, wanted->count).layer;
    case pageKind::namedOfBackground: return pageNamed(book, pages, *wanted);
    }
    // Kinds the switch doesn't list end here, among them the unskipped ones, which belong to
    // findUnskipped.
    book.fail(status::valueNotAllowed);
    return {};
}

// The first and the next unskipped page are searched for forwards; every other kind is taken as a
// search backwards.
ObjRef findUnskipped(BookRequest book, uint16_t position, uint16_t kind) {
    const bool forward = kind == pageKind::firstUnskipped || kind == pageKind::nextUnskipped;
    return PageOrder(book.call, *book, LayerKind::page).unskipped(position, forward).layer;
}

int64_t positionInBook(BookRequest book, bool isPage, ObjRef layer) {
    return PageOrder(book.call, *book, isPage ? LayerKind::page : LayerKind::background).of(layer).position;
}

int setSkipFlag(BookRequest book, uint32_t id, bool isSkipped) {
    return PageOrder(book.call, *book, LayerKind::page).setSkipped(id, isSkipped);
}

// ---- Changing ----

namespace {

// Takes a page or background out of the order, the names and the file.
bool removeLayer(BookRequest book, LayerKind kind, const OrderedLayer &layer) {
    BookFile &file = *bookOfObject(book.record);
    const Near<NameIndex> names = kind == LayerKind::page ? book->pageNames : book->backgroundNames;
    const std::string name = [&] {
        // The record may be a background's as well: reading it as a Page relies on both types
        // having their name in the same place. enterLayer relies on this too, and on the same for
        // the id.
        const Locked<Page> record(book.call, file.file, layer.layer);
        return record ? std::string(record->name) : std::string();
    }();
    // The name goes first, so a failure here stops the removal before the order or the record is
    // touched.
    if (book.call.status || !removeName(book.call, book.record, names, name, layer.layer)) return false;
    if (!PageOrder(book.call, *book, kind).remove(layer.position)) return false;
    LayerReset(file, layer.layer);
    TextDropLines(file.file, layer.layer);
    return freeLayerRecord(book.call, file.file, layer.layer);
}

// Gives one its place and its name.
bool enterLayer(BookRequest book, LayerKind kind, size_t position, ObjRef layer, uint32_t background = 0) {
    const Locked<Page> record(book.call, book.file(), layer);
    if (!record) return false;
    const bool isPage = kind == LayerKind::page;
    // The order keeps a copy of the skip flag beside each page, taken from the page's property on
    // entry. Backgrounds are entered as not skipped.
    const bool isSkipped = isPage && DispatchGet(book.call, record.get(), property::skipnavigation);
    PageOrder order(book.call, *book, kind);
    if (!order.insert(position,
                      {.layer = layer, .id = record->id, .background = background, .isSkipped = isSkipped}))
        return false;
    Near<NameIndex> &names = isPage ? book->pageNames : book->backgroundNames;
    if (addName(book.call, book.record, names, std::string(record->name), layer)) return true;
    // Taking the entry out again may change the status, so the one from addName is kept and set
    // once more.
    const uint8_t status = book.call.status;
    // A position of SIZE_MAX stands for the end, so it can't be used as it is to find the entry
    // again. With 3 backgrounds before, the order now has 4 entries, and the smaller of SIZE_MAX
    // and 3 is the new one.
    order.remove(std::min(position, order.size() - 1));
    return book.fail(status);
}

// A background that was in the book before must survive, as other pages may use it; only one made
// together with the page is freed. The status that led here is kept.
void freeLayers(BookRequest book, const NewLayers &made) {
    const uint8_t status = book.call.status;
    if (made.page) freeLayerRecord(book.call, book.file(), made.page);
    if (made.isNewBackground && made.background) freeLayerRecord(book.call, book.file(), made.background);
    book.call.status = status;
}

// Makes layers a part of the book whose records lie in its file already. On failure these go.
ObjRef enterPage(BookRequest book, uint16_t position, NewLayers made, bool tells = true) {
    BookFile &file = *bookOfObject(book.record);
    CallRecord &call = book.call;
    // A position past the end means the end: in a book of 5 pages, 9 becomes 5.
    position = std::min(position, uint16_t{book->pageCount});
    // The page's entry in the order names its background by id, so the id is read before anything
    // is entered.
    uint32_t id = 0;
    if (const Locked<Background> background(call, file.file, made.background); background)
        id = background->id;
    if (call.status ||
        (made.isNewBackground && !enterLayer(book, LayerKind::background, SIZE_MAX, made.background))) {
        freeLayers(book, made);
        return {};
    }
    if (!enterLayer(book, LayerKind::page, position, made.page, id)) {
        const uint8_t status = call.status;
        if (std::exchange(made.isNewBackground, false))
            removeLayer(book, LayerKind::background, PageOrder(call, *book, LayerKind::background).byId(id));
        freeLayers(book, made);
        call.status = status;
        return {};
    }
    DispatchSend(call, file.file, made.background, objectMessage::addPageUse);
    // The counts and next ids move on only when both layers are entered, so a failed attempt uses
    // up no id. Deleting a page lowers the count but not the next id, so the ids of deleted pages
    // don't come back by that way.
    ++book->pageCount;
    ++book->nextPageId;
    if (made.isNewBackground) {
        ++book->backgroundCount;
        ++book->nextBackgroundId;
    }
    OBJTOUCH(book.record);

    CallRecord own; // the page is there, whatever those who learn of it do
    DispatchSend(own, file.file, made.page, objectMessage::membership, 1, book.record);
    if (tells) tellClients(file, Renumbered::inserted, position);
    return made.page;
}

} // namespace

// Without a background the page gets a new one; otherwise it joins the given one. The new records
// take the book's next ids, but it is enterPage that advances these.
ObjRef newPage(BookRequest book, ObjRef background, uint16_t position) {
    BookFile &file = *bookOfObject(book.record);
    const BookUse use(file);
    if (book->pageCount == UINT16_MAX) return book.fail(status::noNumberLeft), ObjRef{};
    const ObjRef self = OBJOPTOOH(book.call, book.record);
    NewLayers made{.background = background, .isNewBackground = !background};
    if (background) {
        const Locked<> record(book.call, file.file, background);
        if (!record) return {};
        // The reference could lead to a record of another class, which must not be used as a
        // background.
        if (classOf(record.get()) != Background::classId) return book.fail(status::notFound), ObjRef{};
    } else {
        made.background = newLayerRecord(book.call, file.file, Background::classId,
                                         {.book = self, .id = book->nextBackgroundId});
        if (!made.background) return {};
    }
    made.page = newLayerRecord(book.call, file.file, Page::classId,
                               {.book = self, .background = made.background, .id = book->nextPageId});
    if (made.page) return enterPage(book, position, made);
    freeLayers(book, made);
    return {};
}

// The adoption carries data both ways: position and background go in, the page comes out. Its page
// should be empty on entry, because it is left alone when nothing could be read from the stream,
// and the result is taken from it.
int adoptPage(BookRequest book, const ObjectStream *stream, PageAdoption *adoption) {
    if (!stream || !adoption) return book.fail(status::valueNotAllowed);
    BookFile &file = *bookOfObject(book.record);
    const BookUse use(file);
    if (book->pageCount == UINT16_MAX) return book.fail(status::noNumberLeft);
    const NewLayers made = SerialReadPage(book.call, file, *stream, adoption->background);
    if (made.page) adoption->page = enterPage(book, adoption->position, made, !adoption->isOneOfMany);
    return static_cast<bool>(adoption->page);
}

// ---- From another book ----

namespace {

// The number of pages, or 0 with a status.
size_t pagesToTransfer(BookRequest book, const Book &source, const PageTransfer &transfer) {
    // The sums are made as int, so the 16-bit page counts can't wrap: 65000 pages and 1000 more
    // give 66000, which is refused. The ids are tested by subtracting from the maximum, because
    // adding could overflow.
    constexpr int mostPages = 0xFFFE, mostBackgrounds = 32766;
    if (transfer.mode > PageTransfer::rangeOnBackground) return book.fail(status::valueNotAllowed);
    const bool isRange = transfer.mode != PageTransfer::all;
    // Ranges count from 1 and include both ends, so first 3 and last 5 are three pages.
    if (isRange && (transfer.first < 1 || transfer.last > source.pageCount || transfer.last < transfer.first))
        return book.fail(status::numberOutOfRange);
    const int count = isRange ? transfer.last - transfer.first + 1 : int{source.pageCount};
    // An upper bound: a range from a book with 40 backgrounds needs room for 40, even if its pages
    // use only two. On a given background no new ones are made.
    const int backgrounds =
        transfer.mode == PageTransfer::rangeOnBackground ? 0 : int{source.backgroundCount};
    const bool hasRoom = book->pageCount + count <= mostPages &&
                         book->backgroundCount + backgrounds <= mostBackgrounds &&
                         book->nextPageId <= UINT32_MAX - static_cast<uint32_t>(count) &&
                         book->nextBackgroundId <= UINT32_MAX - static_cast<uint32_t>(backgrounds);
    return hasRoom ? static_cast<size_t>(count) : book.fail(status::recordTooLarge);
}

} // namespace

int transferPages(BookRequest book, BookFile *source, const PageTransfer *transfer) {
    if (!source || !transfer) return book.fail(status::valueNotAllowed);
    CallRecord &call = book.call;
    BookFile &file = *bookOfObject(book.record);
    // Both books have to stay open until the last page is across.
    const BookUse use(file), sourceUse(*source);
    const size_t count = pagesToTransfer(book, *source->record, *transfer);
    if (!count) return 0;
    if (!bringLibraries(call, *source, file)) return 0;
    const UndoSuspended building;
    // Limited here and not only in enterPage, since the place of each page and the position told
    // to the views are counted from it. The sum with done fits 16 bits, as pagesToTransfer has
    // limited the total.
    const auto position = std::min(transfer->position, uint16_t{book->pageCount});
    const size_t first = transfer->mode == PageTransfer::all ? 0 : transfer->first - size_t{1};
    // A copy of the order as it is now. If the source is the same book, the pages inserted below
    // would otherwise shift the ones still to be read.
    const std::vector<OrderedLayer> pages = PageOrder(call, *source->record, LayerKind::page).all();
    std::map<uint32_t, ObjRef> backgrounds; // by their ids there
    size_t done = 0;
    for (; done < count && !call.status && first + done < pages.size(); ++done) {
        const OrderedLayer &from = pages[first + done];
        const LayerPointer page = layerOf(call, *source, from.layer);
        if (!page || !(page->isPage() || fail(call, status::damaged))) break;
        // Empty for the first page of each source background, which makes the stream carry the
        // background too. The one made from it is noted below, and later pages join it. For pages
        // on backgrounds 7, 7 and 9, the first brings 7, the second reuses it and the third brings
        // 9.
        ObjRef &background = backgrounds[from.background];
        if (transfer->mode == PageTransfer::rangeOnBackground) background = transfer->background;
        const ObjectStream stream = SerialWritePage(call, *page, !background);
        PageAdoption adoption{.position = static_cast<uint16_t>(position + done),
                              .background = background,
                              .isOneOfMany = true};
        if (call.status || !adoptPage(book, &stream, &adoption)) break;
        if (const Locked<Page> made(call, file.file, adoption.page); made) background = made->background;
    }
    const uint8_t status = call.status;
    if (done < count)
        for (; done > 0; --done)
            deletePage(BookRequest({call, book.record, book.mode, book.number, {}, {}}), position);
    else
        tellClients(file, Renumbered::severalInserted, position, static_cast<int>(count));
    call.status = status;
    return done > 0;
}

namespace {

// Whether a page is the last one of its background, which may count too few of them in a damaged book.
bool isLastOf(const Background &background, CallRecord &call, PageOrder &pages, const OrderedLayer &page) {
    // The count is believed only when it is above 1; otherwise the order decides. Places on a
    // background count from 0, so place 1 is a second page. If a background counts 1 but has two
    // pages, place 1 is found and the answer is no. If the order lists the page under another
    // background, even a page at place 0 is a different one.
    if (background.pageCount > 1) return false;
    pages.ofBackground(background.id, page.background == background.id ? 1 : 0);
    // Finding no other page is the expected outcome here, so the status is cleared and doesn't
    // stop the deletion.
    return std::exchange(call.status, uint8_t{0}) == status::objectNotFound;
}

} // namespace

int deletePage(BookRequest book, uint16_t position) {
    BookFile &file = *bookOfObject(book.record);
    const BookUse use(file);
    // A book keeps at least one page.
    if (book->pageCount == 1) return book.fail(status::onlyPage);
    PageOrder pages(book.call, *book, LayerKind::page);
    const OrderedLayer page = pages.at(position);
    if (!page) return 0;

    // Everything is looked up before anything changes.
    OrderedLayer lastUsed;
    {
        const Locked<Page> record(book.call, file.file, page.layer);
        const Locked<Background> background(book.call, file.file, record ? record->background : ObjRef{});
        if (!background) return 0;
        if (isLastOf(*background, book.call, pages, page)) {
            // removeLayer needs the background's position, and it is looked up while the page is
            // still there, so a failure leaves the book as it was.
            lastUsed = PageOrder(book.call, *book, LayerKind::background).of(record->background);
            if (!lastUsed) return 0;
        }
        if (!removeLayer(book, LayerKind::page, page)) return 0;
        // Never lowered below 1, so a count that is too small in a damaged book can't wrap around.
        // A background that goes with its last page needs no lower count.
        if (background->pageCount > 1) --background->pageCount;
        OBJTOUCH(background.get());
    }
    --book->pageCount;
    if (lastUsed && removeLayer(book, LayerKind::background, lastUsed)) --book->backgroundCount;
    OBJTOUCH(book.record);
    tellClients(file, Renumbered::deleted, position);
    CdbNotifyBookViews(file, event::pageRemoved, page.id, position);
    // Tells whether the page was the last of its background, not whether the deletion worked: 0 is
    // also the result of an ordinary success. Callers learn of a failure from the status.
    return static_cast<bool>(lastUsed);
}

namespace {

// Brings a page back to its old place, whatever has become of the other pages meanwhile.
class PageMove : public Change {
public:
    // Keeps the page's id, as its position may change before the undo. Only the place to return to
    // is a position.
    PageMove(Reference book, uint32_t page, uint16_t position)
        : Change(58), book_(std::move(book)), page_(page), position_(position) {}
    void undo(CallRecord &call) override {
        const Target book(call, book_);
        if (!book) return;
        auto &record = *reinterpret_cast<Book *>(book.record());
        // A page deleted meanwhile isn't found, and the undo then moves nothing. The move goes out
        // as a message to the book, with the page's present position as its start.
        if (const OrderedLayer page = PageOrder(call, record, LayerKind::page).byId(page_))
            DispatchSend(call, &record, objectMessage::movePage, page.position, position_);
    }

private:
    Reference book_;
    uint32_t page_;
    uint16_t position_;
};

} // namespace

int movePage(BookRequest book, uint16_t from, uint16_t to) {
    BookFile &file = *bookOfObject(book.record);
    const BookUse use(file);
    const uint16_t last = book->pageCount - 1;
    from = std::min(from, last);
    to = std::min(to, last);
    if (from == to) return 0;
    PageOrder pages(book.call, *book, LayerKind::page);
    const OrderedLayer page = pages.at(from);
    // The page is entered at its new place before the old entry goes, so each step allows for the
    // extra entry. Moving 1 to 3 in A B C D inserts at 4, giving A B C D B, and removing 1 leaves
    // A C D B. Moving 3 to 1 inserts at 1, giving A D B C D, and removing 4 leaves A D B C.
    if (!page || !pages.insert(from < to ? to + 1u : to, page)) return 0;
    if (!pages.remove(from < to ? from : from + 1u)) return 0;
    if (isRecorded())
        RecordChange(std::make_unique<PageMove>(Reference(ReferenceFromObject(book.call, book.record)),
                                                page.id, from));
    tellClients(file, Renumbered::moved, from, to);
    return 0;
}

int reorderPages(BookRequest book, MessageValue, const PageRearrangement *order) {
    BookFile &file = *bookOfObject(book.record);
    const BookUse use(file);
    if (!order) return book.fail(status::valueNotAllowed);
    // The permutation that changes nothing, such as 0, 1, 2 for three entries. When it is asked
    // for, the order stays untouched and no view is told.
    std::vector<uint16_t> same(order->permutation.size());
    std::iota(same.begin(), same.end(), uint16_t{0});
    if (book->pageCount < 2 || order->permutation == same) return 0;
    if (PageOrder(book.call, *book, LayerKind::page).rearrange(order->positions, order->permutation))
        tellClients(file, Renumbered::all, 0, book->pageCount - 1);
    return 0;
}

// The id is taken as it is, and newPage hands it out next. The caller must see to it that no page
// or background of the book has it already.
int setNextId(BookRequest book, bool ofPages, uint32_t id) {
    (ofPages ? book->nextPageId : book->nextBackgroundId) = id;
    OBJTOUCH(book.record);
    return 0;
}

// ---- Visiting ----

namespace {

int visit(BookRequest book, LayerKind kind, const MemberVisitor *visitor, const PageEnumeration *how,
          bool ofBackground) {
    // The background to filter by is in how, so a visit to the pages of one background can't do
    // without it.
    if (!visitor || (ofBackground && !how)) return 0;
    BookFile &file = *bookOfObject(book.record);
    const BookUse use(file);
    for (const OrderedLayer &layer : PageOrder(book.call, *book, kind).all()) {
        if (ofBackground && layer.background != how->background) continue;
        MemberDetails details{layer.id, kind == LayerKind::page ? Page::classId : Background::classId, {}};
        // Records are opened only when names are wanted; otherwise the order alone supplies the
        // details and the name stays empty.
        if (how && how->withNames) {
            CallRecord own; // a page that has gone meanwhile is no failure
            const Locked<Page> record(own, file.file, layer.layer);
            if (!record) continue;
            details.name = std::string_view(record->name);
        }
        // The visitor ends the visit by returning false. The result is 0 either way, so a visitor
        // has to keep what it found itself.
        if (!(*visitor)(details)) break;
    }
    return 0;
}

} // namespace

int enumeratePages(BookRequest book, const MemberVisitor *visitor, const PageEnumeration *how) {
    return visit(book, LayerKind::page, visitor, how, false);
}
int enumeratePagesOfBackground(BookRequest book, const MemberVisitor *visitor, const PageEnumeration *how) {
    return visit(book, LayerKind::page, visitor, how, true);
}
int enumerateBackgrounds(BookRequest book, const MemberVisitor *visitor, const PageEnumeration *how) {
    return visit(book, LayerKind::background, visitor, how, false);
}

} // namespace engine
