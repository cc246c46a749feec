/*
 * Gathers the engine functions that extension libraries may call into one constant table, and
 * holds the small adapters for entries that no engine function fits directly. An adapter typically
 * starts from a bare object pointer, finds the object's book with bookOfObject, and works on that
 * book's classes, fonts, resources or instances. A few take the book or instance at work from
 * context() instead, so their answer depends on what the engine is doing at the moment of the
 * call. When the book, instance or class isn't found, the adapters answer with zero, false, null
 * or an empty value. Those that take a CallRecord can also leave a status there, but not every
 * empty answer comes with one.
 */
#include "engine/extensions/interface.h"

#include "engine/books/book_file.h"
#include "engine/books/books.h"
#include "engine/classes/class_registry.h"
#include "engine/classes/id_table.h"
#include "engine/clients/object_texts.h"
#include "engine/clients/target.h"
#include "engine/display/damage.h"
#include "engine/display/print_mode.h"
#include "engine/display/view_palette.h"
#include "engine/editing/focus.h"
#include "engine/engine_start.h"
#include "engine/extensions/registration.h"
#include "engine/resources/resources.h"
#include "engine/text/formats.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/modules.h"
#include "utilities/fatal.h"
#include "utilities/units.h"

#include <cstring>

namespace engine {
namespace {

// Fills the send, get and set entries alike, because the request itself carries what is asked and
// passOn() needs nothing more.
int64_t letBaseAnswer(AnyRequest &request) {
    return request.passOn();
}

// ---- Classes ----

const ClassRow *rowOf(const void *object, uint16_t classId) {
    // Class id 0 can stand for the object's own class because no class found in this code is
    // reported as 0. The result is null when the object has no book, and the caller has to test
    // for that.
    const BookFile *const book = bookOfObject(object);
    return book ? book->classes->row(classId ? classId : classOf(object)) : nullptr;
}

// Finds the part of the object's record that one extension class adds. That part begins where the
// record of the base class ends, so with a base of 60 bytes the result is object + 60. The pointer
// leads into the object itself, not to a copy. It is null when the object has no book, the class
// has no row there, or the row belongs to no extension.
std::byte *GETDATA(void *object, uint16_t classId) {
    const ClassRow *const row = rowOf(object, classId);
    if (!row || !row->extension) return nullptr;
    const LibraryClass *const base = row->extension->base.get();
    // A class without a library class as its base still has the common ExtensionObject header in
    // front of its bytes, so that size is the offset then.
    return static_cast<std::byte *>(object) + (base ? base->size : sizeof(data::ExtensionObject));
}

std::vector<std::byte> GETCLASSDATA(const void *object, uint16_t classId) {
    const BookFile *const book = bookOfObject(object);
    // The entry has no CallRecord parameter, so the registry gets this local one. A status set in
    // it is lost on return, and the caller sees only an empty vector.
    CallRecord own;
    if (!book) return {};
    ClassRegistry registry(own, *book);
    return registry ? registry.dataOf(classId ? classId : classOf(object)) : std::vector<std::byte>();
}

// Moves each side in by half the width of the pen, since a line drawn on the edge spreads to both
// sides of it. With a pen 4 wide, a rectangle from 10 to 50 becomes 12 to 48. The division drops
// the remainder, so a pen 5 wide also moves the sides by 2, and a pen 1 wide leaves them where
// they are.
platform::Rect QVXFIXPENRECT(platform::Rect rect, int penIndex) {
    const int inside = PenWidthOfIndex(penIndex) / 2;
    platform::InflateRect(rect, -inside, -inside);
    return rect;
}

// Looks by name alone, without the library that QVXNEARALLOC adds to its search. An object without
// a book and a name without a class both give 0.
uint16_t CLASSTABLEGETCLASSID(const void *object, std::string_view name) {
    const BookFile *const book = bookOfObject(object);
    const ClassRow *const row = book ? book->classes->find(name) : nullptr;
    return row ? row->id : uint16_t{0};
}

// An empty name asks for plain bytes, which get class id 0; a name has to be found in the object's
// book. A size that isn't 0 wins over the size of the class: for a class of 24 bytes, size 0
// allocates 24 and size 40 allocates 40. Without a class the size is passed on as it is, even 0.
Near<void> QVXNEARALLOC(CallRecord &call, const void *object, std::string_view name, std::string_view library,
                        uint32_t size) {
    const BookFile *const book = bookOfObject(object);
    const ClassRow *const row = book && !name.empty() ? book->classes->find(name, library) : nullptr;
    // An empty row alone is no failure, as plain bytes have none either. The comma drops what fail
    // returns, so the status is set and the caller gets an empty Near.
    if (!row && !name.empty()) return fail(call, status::noClass), Near<void>();
    return OBJNEWNEAR(call, object, size || !row ? size : row->size, row ? row->id : uint16_t{0});
}

// The two objects may lie in different segments, so the offset of the copy holds only together
// with `other`. No class id is handed on, so the new block doesn't take over a class from the
// source.
Near<void> XCOPYNEAROBJECT(CallRecord &call, const void *object, Near<void> block, const void *other) {
    const auto bytes = nearBytes(object, block.offset);
    // A block of length zero ends here as well, so the allocation below never gets size 0.
    if (bytes.empty()) return fail(call, status::damaged), Near<void>();
    const Near<void> copy = OBJNEWNEAR(call, other, static_cast<uint32_t>(bytes.size()));
    // When the allocation fails, nothing is copied and the empty Near goes back to the caller.
    if (copy) std::memcpy(nearRecord(other, copy.offset, 1), bytes.data(), bytes.size());
    return copy;
}

// ---- Clients ----

// The instance at work; or else one that shows the book of the object.
Client instanceFor(CallRecord &call, Value object) {
    // The instance at work is taken without asking whether it shows the object's book. Only when
    // there is none does the object decide.
    if (const Instance *const now = context().instance) return now->number;
    const Target target(call, object);
    // The first instance of the book is used when several show it. A reference that leads to no
    // target, or a book that no instance shows, gives an empty Client.
    const std::vector<Client> working = target ? instancesOfBook(target.book()) : std::vector<Client>();
    return working.empty() ? Client() : working.front();
}

// Runs a script by sending the runScript event to one instance, with the ScriptCall itself as its
// value, so the handler can write its answer there. Serves both QVXEXECSCRIPT and
// QVXEXECSCRIPTDYNAMIC.
bool QVXEXECSCRIPT(CallRecord &call, ScriptCall &script) {
    // Status and answer are cleared before the first test, so that a call that fails early doesn't
    // leave the results of an earlier one behind.
    call.status = 0;
    script.answer = {};
    if (!script.object.isEngineReference()) return fail(call, status::noClass);
    const Client instance = instanceFor(call, script.object);
    // Without an instance the result is false, but no status is set on this line. A caller can't
    // count on a status each time it gets false.
    return instance && CdbNotifyInstance(instance, event::runScript, {}, &script) != 0;
}

// Writes the status in both cases, so a valid client also wipes out an earlier error in the call
// record. The test is whether the client has a thread, while the functions below look for its
// instance.
bool QVXVERIFYID(CallRecord &call, Client client) {
    call.status = threadOf(client) ? 0 : status::wrongClientHandle;
    return !call.status;
}
// An answer of 0 can come from the handler or mean that the client has no instance; the caller
// can't tell them apart.
int64_t QVXSENDINST(Client instance, uint8_t event, MessageValue argument, MessageValue value) {
    return instanceOf(instance) ? CdbNotifyInstance(instance, event, argument, value) : 0;
}
// Also fills the QVXGETREADERRIGHTCLICK entry, so a change here alters both. A client without an
// instance counts as no author.
bool QVXAUTHORMODE(CallRecord &, Client client) {
    const Instance *const instance = instanceOf(client);
    return instance && instance->isAuthor;
}
std::vector<Client> QVXENUMCDBIDINSTANCES(const void *object) {
    const BookFile *const book = bookOfObject(object);
    return book ? instancesOfBook(*book) : std::vector<Client>();
}
Client QVXCURRENTCDBID() {
    const Instance *const instance = context().instance;
    return instance ? instance->number : Client();
}
// Sends the text as a viewer setting. The event carries the address of the string_view parameter,
// which is gone once this function returns, so a handler mustn't keep that pointer.
bool QVXSETSTATUSTEXT(CallRecord &call, Client client, std::string_view text) {
    constexpr uint16_t statusBarText = 16;
    if (!instanceOf(client)) return fail(call, status::wrongClientHandle);
    return CdbNotifyInstance(client, event::viewerSetting, statusBarText, &text) != 0;
}
void QVXNOTIFYFILEVIEWERS(const void *object, uint8_t event, MessageValue argument, MessageValue value) {
    if (const BookFile *const book = bookOfObject(object)) CdbNotifyBookViews(*book, event, argument, value);
}

// Two arrows that step a value, from the library of pictures and controls.
uint16_t QVXREGISTERSPINCLASS(platform::Module module, std::string_view className) {
    const platform::Module library = platform::LoadLibrary("QV40BMP");
    // LoadLibrary reports failure as a small number in place of a handle, so anything below
    // lowestModule is an error code.
    if (library.number() < platform::lowestModule) return 0;
    const auto make =
        platform::procedure<uint16_t(platform::Module, std::string_view)>(library, "MSFREGISTERMSCROLL");
    // The result is 0 too when the library lacks the procedure, so 0 doesn't always mean that the
    // class name was refused.
    return make ? make(module, className) : uint16_t{0};
}

// ---- Values ----

Value QVXCTOVALUE(CallRecord &call, const Native &native) {
    // The branch is chosen at compile time for each form that Native can hold, and the first match
    // counts. The uint32_t test has to stand before the one for integers, which would pass a large
    // number on as a signed long: 3000000000 is above INT32_MAX (2147483647) and becomes a double,
    // while 7 becomes a long. A form that no branch names gives nullValue.
    return std::visit(
        [&](const auto &form) -> Value {
            using Form = std::remove_cvref_t<decltype(form)>;
            if constexpr (std::is_same_v<Form, Value>)
                return form;
            else if constexpr (std::is_floating_point_v<Form>)
                return VALUENEWFROMDOUBLE(call, form);
            else if constexpr (std::is_same_v<Form, uint32_t>)
                return form > INT32_MAX ? VALUENEWFROMDOUBLE(call, form)
                                        : VALUENEWFROMLONG(call, static_cast<int32_t>(form));
            else if constexpr (std::is_integral_v<Form>)
                return VALUENEWFROMLONG(call, form);
            else if constexpr (std::is_same_v<Form, std::string_view>)
                return VALUENEWSTRING(call, form);
            else if constexpr (std::is_same_v<Form, Point>)
                return VALUENEWPOINT(call, form);
            else if constexpr (std::is_same_v<Form, Rect>)
                return VALUENEWRECT(call, form);
            else
                return nullValue;
        },
        native);
}

// ---- The book ----

data::Book *bookRecordOf(const void *object) {
    // The pointer is borrowed from the BookFile, which goes on owning the record.
    const BookFile *const book = bookOfObject(object);
    return book ? book->record.get() : nullptr;
}
FontDescription QVXBOOKGETFDESC(const void *object, uint16_t format) {
    const data::Book *const book = bookRecordOf(object);
    return book ? FormatDescribe(*book, format) : FontDescription();
}
uint16_t QVXBOOKGETFINDEX(const void *object, uint16_t format) {
    data::Book *const book = bookRecordOf(object);
    return book ? FormatFontIndex(*book, format) : uint16_t{0};
}

// The reference is first resolved to a target, and the address of its record is then turned into
// an ObjRef. If it doesn't resolve, the ObjRef is empty.
ObjRef QVXVALUETOOO(CallRecord &call, Value reference) {
    const Target target(call, reference);
    return target ? OBJOPTOOH(call, target.record()) : ObjRef();
}
// Answers for the book in context(), not for one that the caller names. QVXGETCURRENTBOOKID below
// reads the same field, so the two agree as long as the context stays the same.
std::string QVXGETBOOKPATH(CallRecord &) {
    const BookFile *const book = context().book;
    return book ? book->path : std::string();
}
uint16_t QVXGETCURRENTBOOKID() {
    const BookFile *const book = context().book;
    return book ? book->number : uint16_t{0};
}
uint16_t QVXGETBOOKIDFROMOFILE(StoreFile file) {
    const BookFile *const book = FindBookByFile(file);
    return book ? book->number : uint16_t{0};
}

// Nobody uses it yet.
ResourceReference QVXRESMGRADD(CallRecord &call, const void *object, uint16_t type, std::string_view name,
                               std::span<const std::byte> data) {
    // Takes the resource into the book through useResource, then gives that use back and returns a
    // reference. An extension that wants to keep the resource for an object calls QVXRESMGRREF
    // with the result.
    BookFile *const book = bookOfObject(object);
    const uint16_t kept = book ? useResource(call, *book, type, name, data) : uint16_t{0};
    // An object without a book also ends here, because kept is 0 then. The lines below can
    // therefore use the book without a test.
    if (!kept) return {};
    releaseResource(*book, type, kept);
    // Kept numbers start at 1 so that 0 can mean none, while a reference counts from 0: kept 5
    // becomes 4 here. As 0 was turned away above, the subtraction can't wrap round to 65535.
    return {type, static_cast<uint16_t>(kept - 1), book->number};
}
// Returns the kept number, not the number inside the reference. QVXRESMGRDEREF expects this value
// back, with the same type and an object of the same book. 0 means that nothing is kept.
uint16_t QVXRESMGRREF(CallRecord &call, const void *object, ResourceReference resource) {
    BookFile *const book = bookOfObject(object);
    return book ? useResource(call, *book, resource) : uint16_t{0};
}
void QVXRESMGRDEREF(const void *object, uint16_t type, uint16_t kept) {
    if (BookFile *const book = bookOfObject(object)) releaseResource(*book, type, kept);
}

} // namespace

// The designated initializers have to follow the order of the declaration, so a swapped pair
// doesn't compile. An entry left out does compile and is a null pointer, which a library would
// meet only when it calls it. constinit makes sure that the table is filled before any dynamic
// initialization runs. The lambdas capture nothing, which lets them turn into plain function
// pointers.
constinit const ExtensionInterface extensionInterface{
    .REGISTEROBJECT = REGISTEROBJECT,
    .QVXSEND = letBaseAnswer,
    .QVXGET = letBaseAnswer,
    .QVXSET = letBaseAnswer,
    .GETDATA = GETDATA,
    .GETHDC = [](const PaintRecord &paint) { return paint.hdc(); },
    .GETCLASSDATA = GETCLASSDATA,
    .QVXFIXPENRECT = QVXFIXPENRECT,
    .CLASSTABLEGETCLASSID = CLASSTABLEGETCLASSID,
    .QVXNEARALLOC = QVXNEARALLOC,
    .QVXNEARREALLOC = OBJREALLOCNEAR,
    .QVXNEARFREE = OBJFREENEAR,
    .DATASEND = [](AnyRequest &) { return int64_t{0}; },
    .DATAGET = [](AnyRequest &) { return int64_t{0}; },
    .DATASET = [](AnyRequest &) { return int64_t{0}; },
    .QVXEXECSCRIPT = QVXEXECSCRIPT,
    .QVXVERIFYID = QVXVERIFYID,
    .QVXSENDINST = QVXSENDINST,
    .QVXAUTHORMODE = QVXAUTHORMODE,
    .QVXVALUETOC = VALUEASC,
    .QVXCTOVALUE = QVXCTOVALUE,
    .QVXVALUESTRINGLENGTH = VALUESTRINGLENGTH,
    .QVXBOOKLOCKFDESC = [](CallRecord &, const void *object) { return bookRecordOf(object) != nullptr; },
    .QVXBOOKUNLOCKFDESC = [](const void *) {},
    .QVXBOOKGETFDESC = QVXBOOKGETFDESC,
    .QVXGETFONTFACEINFO = FontFillFromDisplay,
    .QVXBOOKGETFINDEX = QVXBOOKGETFINDEX,
    .QVXFONTINFO = FontEntry,
    .QVXDAMAGEDOBJECT = DamageChangedObject,
    .CDBSETFOCUS = CDBSETFOCUS,
    .QVXSENDPOINTER = DispatchSend,
    .QVXGETPOINTER = DispatchGet,
    .QVXSETPOINTER = DispatchSet,
    .XCOPYNEAROBJECT = XCOPYNEAROBJECT,
    .QVXSTREAMOUT = SerialWriteObject,
    .QVXSTREAMIN = SerialReadObject,
    .QVXWRSTREAMBUFF = [](WriteBuffer &to, std::span<const std::byte> bytes) { to.putBytes(bytes); },
    .QVXRDSTREAMBUFF =
        [](ReadBuffer &from, std::span<std::byte> into) {
            std::ranges::copy(from.bytes(into.size()), into.begin());
            // Asked after the read, since it is bytes() that may find too little left in the
            // buffer.
            return from.isGood();
        },
    .QVXSTACKPOP = STACKPOP,
    .QVXSTACKFREE = VALUEFREE,
    .QVXHUGEALLOC = HugeBlockNew,
    .QVXHUGEFREE = HugeBlockFree,
    .QVXHUGESETDATA = HugeBlockWrite,
    .QVXHUGEGETDATA = HUGEGETDATA,
    .QVXTYTTOCYT = utilities::TYTTOCYT,
    .QVXFMCYTTOPYT = utilities::FMCYTTOPYT,
    .QVXCLIENTTOPAGE = utilities::CLIENTTOPAGE,
    .QVXPAGETOCLIENT = utilities::PAGETOCLIENT,
    .QVXIMAGINGTOPRINTER = [] { return printMode().printing; },
    .QVXGETSTACKSIZE = STACKGETSIZE,
    .QVXGETSTACKELEMENT = STACKELEMENT,
    .QVXSETSTACKELEMENT = STACKSETELEMENT,
    .QVXVALUETOOO = QVXVALUETOOO,
    .QVXENUMCDBIDINSTANCES = QVXENUMCDBIDINSTANCES,
    .QVXGETHWNDINSERTAFTER = [](platform::Window, const void *, Client) { return platform::Window(); },
    .GETCDBID = [](const Client &held) { return held; },
    .QVXOBJPRINCIPALOO = OBJPRINCIPALOO,
    .QVXOBJTOUCH = OBJTOUCH,
    .QVXINDEXOBJ = [](CallRecord &call, data::Page &layer, uint32_t id,
                      Near<void> object) { return IdTableAdd(call, &layer, layer.ids, id, object); },
    .QVXUNINDEXOBJ = [](CallRecord &call, data::Page &layer,
                        uint32_t id) { return IdTableRemove(call, &layer, layer.ids, id); },
    .QVXCURRENTCDBID = QVXCURRENTCDBID,
    .QVXSETSTATUSTEXT = QVXSETSTATUSTEXT,
    .QVXSTACKPUSH = STACKPUSH,
    .QVXVALUENEWSTACK = VALUENEWSTACK,
    .QVXVALUENEWINTEGER = VALUENEWFROMLONG,
    .QVXCDBSETPLERR = CDBSETPLERR,
    .QVXCDBSENDVALUE = CDBSENDVALUE,
    .QVXCDBVALUEGRAPHICFROMSTRING = CDBVALUEGRAPHICFROMSTRING,
    .QVXVALUETOSTRING = VALUETOSTRING,
    .QVXCDBGETVALUE = CDBGETVALUE,
    .QVXVALUENEWSTRING = VALUENEWSTRING,
    .QVXVALUESTRINGPOINTER = VALUESTRINGPOINTER,
    .QVXVALUENEWLONG = VALUENEWFROMLONG,
    .QVXGETBOOKPATH = QVXGETBOOKPATH,
    .QVXGETUNSELECTEDOSBITMAP = [](Client) { return platform::Bitmap(); },
    .QVXRESELECTOSBITMAP = [](Client) { return false; },
    .QVXRESMGREXTRACT = RESMGREXTRACT,
    .QVXOBJSENDNEAR = DispatchSend,
    .QVXGETCURRENTBOOKID = QVXGETCURRENTBOOKID,
    .QVXRESMGRADD = QVXRESMGRADD,
    .QVXRESMGRDELETE = RESMGRDELETE,
    .QVXGETSTANDARDQVPALETTE =
        [](CallRecord &, const void *object) {
            const BookFile *const book = bookOfObject(object);
            // An object without a book gets an empty Palette, so the caller should test for one
            // before using it.
            return book ? standardPalette(*book) : platform::Palette();
        },
    .QVXNOTIFYFILEVIEWERS = QVXNOTIFYFILEVIEWERS,
    .QVXGETDATAOBJECTFROMDATAPROXY = [](CallRecord &, uint32_t) -> std::byte * { return nullptr; },
    .QVXEXECSCRIPTDYNAMIC = QVXEXECSCRIPT,
    .QVXRESMGRSENDMESSAGE = queryResource,
    .QVXRESMGRGETREFCNT = RESMGRGETREFCNT,
    .QVXRESMGRREF = QVXRESMGRREF,
    .QVXRESMGRDEREF = QVXRESMGRDEREF,
    .QVXRESMGRENUM = RESMGRENUM,
    .QVXRESMGRSETNAME = RESMGRSETNAME,
    .QVXFATALEXIT = utilities::QUORVANEFATAL,
    .QVXGETXYPIXEL =
        [] {
            return platform::Size{displayMetrics().pixelWidth, displayMetrics().pixelHeight};
        },
    .QVXSELECTTEMPPEN = [](PaintRecord &paint, uint8_t penIndex,
                           ColorRef color) { return paint.dcState.SelectTablePen(penIndex, color); },
    .QVXGETHELPSUPPORT = platform::WinHelp,
    .QVXRESMGRGETNAME = RESMGRGETNAME,
    .QVXREGISTERSPINCLASS = QVXREGISTERSPINCLASS,
    .REGISTERSYSBOOK = REGISTERSYSBOOK,
    .QVXVALUEFREE = VALUEFREE,
    .QVXRESMGRMERGE = RESMGRCOPY,
    .QVXGETBOOKIDFROMOFILE = QVXGETBOOKIDFROMOFILE,
    .QVXCYTTOTYT = utilities::CYTTOTYT,
    .QVXPYTTOCYT = utilities::PYTTOCYT,
    .QVXCYTTOPYT = utilities::CYTTOPYT,
    .QVXGETREADERRIGHTCLICK = QVXAUTHORMODE,
    .QVXVALUECOPY = VALUECOPY,
    .QVXSENDINSTFROMENVP = [](platform::Window, uint8_t, MessageValue, MessageValue) { return int64_t{0}; },
    .QVXOBJOPTOOH = OBJOPTOOH,
    .QVXENUMALLCDBIDINSTANCES = allInstances,
};

} // namespace engine
