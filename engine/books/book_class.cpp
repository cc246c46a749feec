/*
 * Answers the messages and properties of a book record: its size, colours, passwords, caption,
 * viewers, extensions and file state. Requests arrive through the two tables near the end, which
 * bind numbers to the functions above them. What the main viewer keeps, such as caption and icon,
 * is passed on to it. Setters that affect the display change the record first and then have the
 * views resized, redrawn or notified. For a new book, initialiseBook sends the initialise message,
 * fills in the defaults and only then asks for the first page.
 */
#include "engine/books/book_class.h"

#include "engine/books/book_file.h"
#include "engine/books/book_pages.h"
#include "engine/books/name_index.h"
#include "engine/books/own_path.h"
#include "engine/books/page_order.h"
#include "engine/books/viewers.h"
#include "engine/classes/class_registry.h"
#include "engine/classes/near_arrays.h"
#include "engine/clients/clients.h"
#include "engine/display/view.h"
#include "engine/editing/undo.h"
#include "engine/extensions/libraries.h"
#include "engine/objects/sheet_texts.h"
#include "engine/ole/live_objects.h"
#include "engine/resources/resource_fields.h"
#include "engine/text/text.h"
#include "engine/values/lists.h"
#include "platform/system.h"

#include <cstring>

namespace engine {

using data::Book;

namespace {

constexpr size_t customColors = 64;
constexpr uint8_t captionShown = 4, bookDefault = 3; // hotwordstyle 0 means 3 in a book

BookFile &fileOf(const AnyRequest &book) {
    return *bookOfObject(book.record);
}

// ---- Life ----

bool initialise(BookRequest book) {
    // Each step runs only if those before it succeeded, except that both name indexes are tried
    // before either is checked. What was made before a failure isn't undone here; newBookFile
    // abandons the whole file in that case.
    CallRecord &call = book.call;
    book->pageNames = newNameIndex(call, book.record, 32);
    book->backgroundNames = newNameIndex(call, book.record, 16);
    return book->pageNames && book->backgroundNames && PageOrder::create(call, *book, LayerKind::page) &&
           PageOrder::create(call, *book, LayerKind::background) &&
           resizeArray<data::StoredColor>(call, book.record, book->customColors, customColors) &&
           createViewers(call, *book);
}

// ---- Blocks: a length and as many bytes ----

std::string_view blockAt(const Book &book, Near<void> place) {
    // The length word is asked for alone, as the size of the whole block is known only from it.
    // With a length of 5 the second check covers 7 bytes. A place that fails either check gives an
    // empty text. The view returned is no copy; it points into the segment of the book.
    const auto *const length =
        reinterpret_cast<const data::Stored<uint16_t> *>(nearRecord(&book, place.offset, sizeof(uint16_t)));
    if (!length || !nearRecord(&book, place.offset, sizeof(uint16_t) + uint32_t{*length})) return {};
    return {reinterpret_cast<const char *>(length + 1), *length};
}

// Makes the new block before it lets go of the old one, so that a failed allocation leaves the
// place as it was. Empty bytes get no block: the place becomes 0, which blockAt reads as empty
// again. The length must fit the 16-bit word, so 65536 bytes are refused.
bool setBlock(BookRequest book, Near<void> &place, std::string_view bytes) {
    Near<void> made(0);
    if (!bytes.empty()) {
        if (bytes.size() > UINT16_MAX) return book.fail(status::recordTooLarge);
        made = OBJNEWNEAR(book.call, book.record, static_cast<uint32_t>(sizeof(uint16_t) + bytes.size()));
        if (!made) return false;
        std::byte *const block = nearRecord(book.record, made.offset, 1);
        *reinterpret_cast<data::Stored<uint16_t> *>(block) = static_cast<uint16_t>(bytes.size());
        std::ranges::copy(std::as_bytes(std::span(bytes)), block + sizeof(uint16_t));
    }
    // The place already leads to the new block when the old one is freed. If there was none,
    // nothing is left to do, and that counts as success.
    const Near<void> old = std::exchange(place, made);
    return !old || OBJFREENEAR(book.call, book.record, old);
}

// The field is a template argument, so that each use in the table of properties is a function of
// its own without a field to pass.
template<Near<void> Book::*block>
std::string_view bytesOf(const Book &book) {
    return blockAt(book, book.*block);
}
template<Near<void> Book::*block>
bool setBytes(BookRequest book, std::string_view bytes) {
    return setBlock(book, (*book).*block, bytes);
}

// Passwords come and go in the form in which they are stored, which nobody can read.
Near<void> *passwordOf(BookRequest book, int number) {
    // Numbers run from 1 to 3. For others the callers get null and the reason is in the status.
    Near<void> *const places[] = {&book->password1, &book->password2, &book->password3};
    if (number >= 1 && number <= 3) return places[number - 1];
    return book.fail(status::valueNotAllowed), nullptr;
}
// An empty answer can mean that no password is set or that the number was wrong; only the status
// tells these apart.
std::string_view password(BookRequest book, MessageValue, int number) {
    const Near<void> *const place = passwordOf(book, number);
    return place ? blockAt(*book, *place) : std::string_view();
}
bool setPassword(BookRequest book, std::string_view password, int number) {
    Near<void> *const place = passwordOf(book, number);
    return place && setBlock(book, *place, password);
}

// ---- What the main window shows ----

int64_t toMainViewer(AnyRequest &request) {
    // The request goes on with its number, arguments and mode unchanged, which lets one function
    // stand in the tables as message, getter and setter. Without a main viewer the answer is 0.
    // The viewer stays locked until the inner call has returned.
    const auto &book = *reinterpret_cast<const Book *>(request.record);
    const LockedViewer viewer(request.call, book, book.mainViewer);
    if (!viewer) return 0;
    switch (request.mode) {
    case DispatchMode::send:
        return DispatchSend(request.call, viewer.get(), request.number, request.a, request.b);
    case DispatchMode::get:
        return DispatchGet(request.call, viewer.get(), request.number, request.a, request.b);
    case DispatchMode::set:
        return DispatchSet(request.call, viewer.get(), request.number, request.a, request.b);
    }
    return 0;
}

void tellCaption(const AnyRequest &book, bool isShown) {
    CdbNotifyBookViews(fileOf(book), event::captionShown, isShown, 1);
}
// The views are told only if the viewer took the new caption without an error and the book shows
// its caption at all.
int64_t setCaption(AnyRequest &request) {
    const int64_t done = toMainViewer(request);
    if (!request.call.status && reinterpret_cast<const Book *>(request.record)->flags & captionShown)
        tellCaption(request, true);
    return done;
}
bool isCaptionShown(const Book &book) {
    return book.flags & captionShown;
}
// Unlike the setters of size and colours, this one doesn't compare first: the views are told even
// if the setting stays as it was.
bool setCaptionShown(BookRequest book, bool shown) {
    book->flags = static_cast<uint8_t>((book->flags & ~captionShown) | (shown ? captionShown : 0));
    tellCaption(book, shown);
    return true;
}

// ---- Size and looks ----

Point point(int x, int y) {
    return {static_cast<int16_t>(x), static_cast<int16_t>(y)};
}
Point size(const Book &book) {
    return point(book.pageWidth, book.pageHeight);
}
Rect bounds(const Book &book) {
    return {0, 0, size(book).x, size(book).y};
}
// In the order left, top, right, bottom, with the origin at 0: a book 9000 wide and 7000 high
// gives 0, 0, 9000, 7000.
Value corners(BookRequest book) {
    const Point corner = size(*book);
    return ValuesToList(book.call, std::array{Value::integer(0), Value::integer(0), Value::integer(corner.x),
                                              Value::integer(corner.y)});
}
// False without a status means that the size was already so. The views aren't bothered then.
// Otherwise both sides are stored before the views are resized, so that they find the new size in
// the record.
bool setSize(BookRequest book, uint16_t width, uint16_t height) {
    if (book->pageWidth == width && book->pageHeight == height) return false;
    book->pageWidth = width;
    book->pageHeight = height;
    ResizeViewsOfBook(book.call, fileOf(book));
    return true;
}

// The style takes the five low bits of flags2. Bit 5 above them is keepMenuBar, which
// setHotwordStyle must preserve.
int hotwordStyle(const Book &book) {
    return book.flags2 & 0x1F;
}
// Style 0 is turned into 3 before the comparison, so asking for the default in a book that has 3
// changes nothing. With flags2 at 0x23, style 5 gives 0x20 | 5 = 0x25, and the menu bar bit
// survives.
bool setHotwordStyle(BookRequest book, uint8_t style) {
    if (style == 0) style = bookDefault;
    if (hotwordStyle(*book) == style) return false;
    book->flags2 = static_cast<uint8_t>((book->flags2 & ~0x1F) | (style & 0x1F));
    RedrawViewsOfBook(book.call, fileOf(book));
    return true;
}
// Red is in the lowest byte of the number: 0x000000FF becomes {255, 0, 0, 0}. The top byte is
// dropped and the fourth byte is stored as 0, which lets memcmp compare the colours as a whole.
bool setHotwordColor(BookRequest book, uint32_t color) {
    const data::StoredColor stored{static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8),
                                   static_cast<uint8_t>(color >> 16), 0};
    if (!std::memcmp(&stored, &book->hotwordColor, sizeof stored)) return false;
    book->hotwordColor = stored;
    RedrawViewsOfBook(book.call, fileOf(book));
    return true;
}

CustomColors colors(BookRequest book) {
    const auto stored = itemsOf<data::StoredColor>(book.call, book.record, book->customColors, customColors);
    return {stored.begin(), stored.end()};
}
// The list must have exactly 64 entries, as many as initialise has made room for, since the copy
// relies on the two sizes being equal. The palette is rebuilt before the views hear of the change,
// so that they don't draw with the former one.
bool setColors(BookRequest book, const CustomColors *colors) {
    if (!colors || colors->size() != customColors) return book.fail(status::valueNotAllowed);
    const auto stored = itemsOf<data::StoredColor>(book.call, book.record, book->customColors, customColors);
    if (stored.empty()) return false;
    std::ranges::copy(*colors, stored.begin());
    // The fourth byte is no part of the colour, and callers may have left something in it.
    for (data::StoredColor &color : stored) color.zero = 0;
    RebuildBookPalette(book.call, fileOf(book));
    CdbNotifyBookViews(fileOf(book), event::coloursChanged);
    return true;
}
// Gives the two top bits as a number from 0 to 3, while setSolidColors writes only 0 or 1 there. A
// stored 2 or 3 equals neither, so the next setting replaces it: 0x85 switched on becomes 0x05 |
// 0x40 = 0x45.
int solidColors(const Book &book) {
    return book.flags >> 6;
}
bool setSolidColors(BookRequest book, bool on) {
    if (solidColors(*book) == on) return false;
    book->flags = static_cast<uint8_t>((book->flags & 0x3F) | (on ? 0x40 : 0));
    RebuildBookPalette(book.call, fileOf(book));
    CdbNotifyBookViews(fileOf(book), event::solidColours);
    return true;
}
Value palette(BookRequest book) {
    return ResourceRefValue(book, resourceType::palette, book->palette);
}
bool setPalette(BookRequest book, Value value) {
    return ResolveResourceReference(book, resourceType::palette, book->palette, value);
}

Point wordWrapUnits(const Book &book) {
    return point(book.wordWrapX, book.wordWrapY);
}
// The text is wrapped anew before the redraw; the other way round the views would show the former
// line breaks.
bool setWordWrapUnits(BookRequest book, Point units) {
    if (units == wordWrapUnits(*book)) return false;
    book->wordWrapX = static_cast<uint16_t>(units.x);
    book->wordWrapY = static_cast<uint16_t>(units.y);
    RewrapBookText(*book);
    RedrawViewsOfBook(book.call, fileOf(book));
    return true;
}

// ---- The extension of the record ----
//
// Books got it later than the rest. Making it does not count as a change of the book.

data::BookExtension *extensionOf(BookRequest book) {
    // Getters come here too, so merely reading a style or stamp can make or enlarge the extension.
    // Callers must be ready for null, which means that there was no room for it or that it
    // couldn't be found.
    constexpr uint16_t presentVersion = 2, firstSize = 4;
    data::BookExtension *found = nearRecord(book.record, book->extension);
    if (found && found->version == presentVersion) return found;

    // Has to be asked before the record is touched, because afterwards the answer would include
    // the work done here.
    const bool wasChanged = ObjFileInfo(book.call, book.file()).changed;
    // The lookup above asks for the full present size and may miss a shorter, older extension.
    // Four bytes are enough to read its version.
    const auto *const older = reinterpret_cast<const data::BookExtension *>(
        nearRecord(book.record, book->extension.offset, firstSize));
    // Version 1 is enlarged, so that what it holds is kept. Where there is no extension, or one of
    // another version, a new block is made.
    const bool canGrow = older && older->version == 1;
    book->extension.offset = (canGrow ? OBJREALLOCNEAR(book.call, book.record, book->extension, sizeof *found)
                                      : OBJNEWNEAR(book.call, book.record, sizeof *found))
                                 .offset;
    // Looked up again through the new offset: the block may have moved, and a failed allocation
    // shows here as null.
    found = nearRecord(book.record, book->extension);
    if (!found) return book.fail(status::damaged), nullptr;
    found->version = presentVersion;
    // Only a book that was unchanged before gets its mark cleared. Clearing it in other cases
    // would make unsaved work look saved.
    if (!wasChanged) ObjFileClearChanged(book.call, book.file());
    return found;
}

// 0 is both the answer for a book that has made no choice and the one for a missing extension;
// controlLook then decides by the system.
int controlStyle(BookRequest book) {
    const data::BookExtension *const extension = extensionOf(book);
    return extension ? int{extension->controlStyle} : 0;
}
// Styles are 0, 1 and 2. Larger ones are an error with a status, whereas setting the present style
// again just gives false.
bool setControlStyle(BookRequest book, uint16_t style) {
    if (style > 2) return book.fail(status::wrongControlStyle);
    data::BookExtension *const extension = extensionOf(book);
    if (!extension || extension->controlStyle == style) return false;
    extension->controlStyle = style;
    return true;
}
// What the setting comes to: 1 flat, 2 three-dimensional.
int controlLook(BookRequest book) {
    if (const int style = controlStyle(book)) return style;
    // The low byte of the version is the major number and the next byte the minor one. Windows
    // 3.10 reports 0x0A03, so 3 and 10, which comes to flat. 0x5F03 is 3.95 and comes to
    // three-dimensional, like version 4 and later.
    const auto version = static_cast<uint16_t>(platform::GetVersion());
    const int major = version & 0xFF, minor = version >> 8;
    return major < 4 && minor < 12 ? 1 : 2;
}
uint32_t stamp(BookRequest book) {
    const data::BookExtension *const extension = extensionOf(book);
    return extension ? uint32_t{extension->stamp} : 0;
}
bool setStamp(BookRequest book, uint32_t stamp) {
    data::BookExtension *const extension = extensionOf(book);
    if (!extension || extension->stamp == stamp) return false;
    extension->stamp = stamp;
    return true;
}

// ---- Its file and its classes ----

bool isChanged(const Book &book) {
    // The mark belongs to the open file, not to the record, so the way leads from the record to
    // its BookFile.
    return bookOfObject(&book)->isChanged();
}
int64_t clearChanged(AnyRequest &book) {
    ObjFileClearChanged(book.call, book.file());
    return 0;
}
bool hasScratchPage(const Book &book) {
    return static_cast<bool>(book.scratchPage);
}
int windowCount(BookRequest book) {
    return static_cast<int>(viewerIds(book.call, *book).size());
}
int64_t notAvailable(AnyRequest &book) {
    return book.fail(status::notAvailable);
}

// ---- Messages ----

int64_t newViewer(BookRequest book) {
    return addViewer(book.call, *book);
}
// Its near handle in the segment of the list.
uint16_t findViewer(BookRequest book, uint32_t id) {
    // The low 16 bits of the locked address are the handle. An id without a viewer gives a null
    // pointer and thus 0.
    const LockedViewer viewer(book.call, *book, id);
    return static_cast<uint16_t>(reinterpret_cast<uintptr_t>(viewer.get()));
}
// The visitor ends the walk by returning false. Ids whose viewer can't be locked are passed over,
// and the answer is 0 however the walk ends.
int enumerateViewers(BookRequest book, const MemberVisitor *visitor) {
    if (!visitor) return 0;
    for (const uint32_t id : viewerIds(book.call, *book)) {
        const LockedViewer viewer(book.call, *book, id);
        if (viewer && !(*visitor)({id, objectClass::Viewer, std::string(viewer->name)})) break;
    }
    return 0;
}

// All programs are asked to take its system books.
AddedLibrary addExtension(BookRequest book, std::string_view name) {
    BookFile &file = fileOf(book);
    // Other programs are called below, and one of them may ask to close the book. While this use
    // lasts, closeBookFile only notes the wish and the BookFile stays.
    const BookUse use(file);
    const size_t before = file.classes->systemBooks.size();
    const AddedLibrary added = addLibrary(book.call, file, name);
    // The programs have a say only if the library was really added and brought system books with
    // it, which shows in the longer list.
    if (added != AddedLibrary::added || file.classes->systemBooks.size() == before) return added;
    // No short cut here: &= evaluates its right side each time, so the remaining programs are told
    // even after one has refused.
    bool isTaken = true;
    for (const Client instance : allInstances())
        isTaken &= CdbNotifyInstance(instance, event::systemBooks, 1, book.record) != 0;
    if (isTaken) return added;
    // A single refusal takes the library out again. The status is set after that call, so that it
    // tells of the refusal whatever removing left there.
    removeLibrary(book.call, file, name);
    book.call.status = status::extensionUnusable;
    return AddedLibrary::failed;
}

RemovedLibrary removeExtension(BookRequest book, std::string_view name) {
    return removeLibrary(book.call, fileOf(book), name);
}
// The details are optional; the answer itself is whether the library may be removed.
int extensionInfo(BookRequest book, std::string_view name, LibraryDetails *into) {
    const LibraryDetails details = libraryDetails(book.call, fileOf(book), name);
    if (into) *into = details;
    return details.mayBeRemoved;
}
bool hasExtension(BookRequest book, std::string_view name) {
    // A record of its own, because an unknown library is an answer here and mustn't become an
    // error in the call of the asker.
    CallRecord own;
    libraryDetails(own, fileOf(book), name);
    return !own.status;
}
std::vector<std::string> extensions(BookRequest book) {
    return librariesOf(book.call, fileOf(book));
}
int extensionCount(BookRequest book) {
    return static_cast<int>(extensions(book).size());
}

// How many objects have a class of a library.
uint32_t extensionUses(BookRequest book, std::string_view name) {
    // A library that can't be looked up gives 0xFFFF, which keeps it apart from one without
    // objects, which gives 0. Two classes with 3 and 4 objects give 7.
    constexpr uint32_t unknown = 0xFFFF;
    CallRecord own;
    const LibraryDetails details = libraryDetails(own, fileOf(book), name);
    uint32_t uses = 0;
    for (const LibraryDetails::Class &one : details.classes) uses += one.objects;
    return own.status ? unknown : uses;
}

// This is the highest id plus one, not the number of classes, and relies on the last row having
// the highest id. With ids 0, 1 and 5 it is 6, and a loop over classNameAt gets empty names for 2
// to 4.
int classCount(BookRequest book) {
    return fileOf(book).classes->all().back()->id + 1;
}
std::string_view classNameAt(BookRequest book, MessageValue, uint16_t classId) {
    const ClassRow *const row = fileOf(book).classes->row(classId);
    return row ? row->name : std::string_view();
}

// The counter goes up in either case, so a quiet caller gets a fresh number too; only the touch of
// the record is left out.
uint32_t nextNumber(BookRequest book, bool quietly) {
    ++book->changeCounter;
    if (!quietly) OBJTOUCH(book.record);
    return book->changeCounter;
}

int closeOle(BookRequest book, uint16_t, const std::function<int()> *ask) {
    return closeOpenOle(book.call, fileOf(book), ask);
}

// There is nothing to ask, so all is well.
int closeUndo(AnyRequest &book) {
    forgetUndo(fileOf(book));
    return 1;
}
int saving(BookRequest book) {
    ForgetOwnPath(fileOf(book));
    return 1;
}

// Rows with answer call functions that take typed arguments. iconHandle is written out because
// toMainViewer needs the raw request, with its number and mode.
constexpr MessageAnswer messages[] = {
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::newPage, newPage>,
    answer<objectMessage::adoptPage, adoptPage>,
    answer<objectMessage::find, findPage>,
    answer<objectMessage::newViewer, newViewer>,
    answer<objectMessage::findViewer, findViewer>,
    answer<objectMessage::positionOf, positionInBook>,
    answer<objectMessage::movePage, movePage>,
    answer<objectMessage::deletePage, deletePage>,
    answer<objectMessage::reorderPages, reorderPages>,
    answer<objectMessage::transferPages, transferPages>,
    answer<objectMessage::addExtension, addExtension>,
    answer<objectMessage::removeExtension, removeExtension>,
    answer<objectMessage::extensionInfo, extensionInfo>,
    answer<objectMessage::hasExtension, hasExtension>,
    answer<objectMessage::extensionCount, extensionCount>,
    {objectMessage::iconHandle, toMainViewer},
    answer<objectMessage::enumerateViewers, enumerateViewers>,
    answer<objectMessage::nextNumber, nextNumber>,
    answer<objectMessage::setNextId, setNextId>,
    answer<objectMessage::closeOle, closeOle>,
    answer<objectMessage::findUnskipped, findUnskipped>,
    answer<objectMessage::setSkipFlag, setSkipFlag>,
    answer<objectMessage::saving, saving>,
    answer<objectMessage::enumeratePages, enumeratePages>,
    answer<objectMessage::enumeratePagesOfBackground, enumeratePagesOfBackground>,
    answer<objectMessage::enumerateBackgrounds, enumerateBackgrounds>,
    answer<objectMessage::closeUndo, closeUndo>,
};

// Header and footer share this code, yet each needs a function of its own in the table, hence the
// template argument.
template<uint32_t which>
std::string textOnSheets(BookRequest book) {
    return sheetTextOf(book, which);
}
template<uint32_t which>
bool setTextOnSheets(BookRequest book, std::string_view text) {
    return setSheetText(book, which, text);
}

// In the rows in braces the getter stands before the setter, and nullptr means that there is none:
// captionText can't be set and clearChanged can't be read. Rows with notAvailable know their
// property but refuse it with a status. A new property needs a row here to be reached at all.
constexpr PropertyAccess properties[] = {
    has<property::header, textOnSheets<sheetText::header>, setTextOnSheets<sheetText::header>>,
    has<property::footer, textOnSheets<sheetText::footer>, setTextOnSheets<sheetText::footer>>,
    has<property::backgroundcount, &Book::backgroundCount>,
    has<property::bounds, bounds>,
    has<property::vertices, corners>,
    {property::caption, toMainViewer, setCaption},
    {property::captionText, toMainViewer, nullptr},
    {property::icon, toMainViewer, toMainViewer},
    has<property::captionshown, isCaptionShown, setCaptionShown>,
    has<property::customcolors, colors, setColors>,
    has<property::pageCount, &Book::pageCount>,
    has<property::size, size, setSize>,
    has<property::password, password, setPassword>,
    {property::clearChanged, nullptr, clearChanged},
    has<property::hotwordstyle, hotwordStyle, setHotwordStyle>,
    has<property::hotwordcolor, &Book::hotwordColor, setHotwordColor>,
    bits<property::saveonclose, &Book::flags, 4, 2>,
    has<property::mainViewer, &Book::mainViewer>,
    has<property::palette, palette, setPalette>,
    has<property::printSettings, bytesOf<&Book::printSettings>, setBytes<&Book::printSettings>>,
    has<property::printConditions, bytesOf<&Book::printConditions>, setBytes<&Book::printConditions>>,
    has<property::printFields, bytesOf<&Book::printFields>, setBytes<&Book::printFields>>,
    has<property::solidcolorsenabled, solidColors, setSolidColors>,
    bits<property::keepMenuBar, &Book::flags2, 5>,
    has<property::windowCount, windowCount>,
    has<property::wordWrapUnits, wordWrapUnits, setWordWrapUnits>,
    {property::buildcachefile, notAvailable, notAvailable},
    {property::cachefiletype, notAvailable, notAvailable},
    {property::activecachefile, notAvailable, nullptr},
    {property::HDMediaPath, notAvailable, notAvailable},
    {property::CDMediaPath, notAvailable, notAvailable},
    {property::mediaCache1, notAvailable, nullptr},
    {property::mediaCache2, notAvailable, nullptr},
    {property::mediaCache3, notAvailable, nullptr},
    {property::mediaCache4, notAvailable, nullptr},
    has<property::extensionList, extensions>,
    has<property::extensionProperty, extensionUses>,
    has<property::classCount, classCount>,
    has<property::classNameAt, classNameAt>,
    has<property::isChanged, isChanged>,
    has<property::controlStyle, controlStyle, setControlStyle>,
    has<property::controlLook, controlLook>,
    has<property::hasScratchPage, hasScratchPage>,
    has<property::stamp, stamp, setStamp>,
};

} // namespace

// constinit has the object built at compile time, so it can be used from static initialisers in
// other sources, whatever their order.
constinit const ClassProcedures bookClass{&userClass, messages, properties};

// The size is in the record before the first page is asked for. Fields are written directly, past
// the setters, so no view is resized or redrawn. Setting flags2 to 3 chooses the default hotword
// style and leaves keepMenuBar off; hotwords begin red. After false the book is half made, and the
// caller has to abandon it.
bool initialiseBook(CallRecord &call, BookFile &book, platform::Size pageSize) {
    if (!DispatchSend(call, book.record.get(), objectMessage::initialise)) return false;
    book.record->pageWidth = static_cast<uint16_t>(pageSize.width);
    book.record->pageHeight = static_cast<uint16_t>(pageSize.height);
    book.record->flags2 = bookDefault;
    book.record->hotwordColor = {255, 0, 0, 0};
    return DispatchSend(call, book.record.get(), objectMessage::newPage) != 0;
}

} // namespace engine
