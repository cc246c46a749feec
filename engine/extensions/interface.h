// The services of the engine for extensions, in an order that never changes. A library gets this table when
// it starts. Most entries are the function of the engine that has the rest of the name, and do what its
// header says; those that nothing serves here say so, and answer 0, false or nothing.
#pragma once

#include "engine/classes/class_description.h"
#include "engine/clients/references.h"
#include "engine/copying/object_stream.h"
#include "engine/display/painting.h"
#include "engine/extensions/script_call.h"
#include "engine/resources/resource_types.h"
#include "engine/text/fonts.h"
#include "platform/help.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct ExtensionRegistration; // of the library, in the book that takes it

struct ExtensionInterface {
    using Bytes = std::span<const std::byte>;
    using Window = platform::Window;

    // ---- Classes ----

    // Brings a class into the book. False, with a status, when the book can't have it.
    bool (*REGISTEROBJECT)(CallRecord &, ExtensionRegistration &, const ClassDescription &);
    int64_t (*QVXSEND)(AnyRequest &); // these three let the base of the class answer
    int64_t (*QVXGET)(AnyRequest &);
    int64_t (*QVXSET)(AnyRequest &);
    std::byte *(*GETDATA)(void *object, uint16_t classId); // what one of its classes adds; 0: its own class
    platform::DeviceContext (*GETHDC)(const PaintRecord &);
    std::vector<std::byte> (*GETCLASSDATA)(const void *object, uint16_t classId); // as the book keeps it
    platform::Rect (*QVXFIXPENRECT)(platform::Rect, int penIndex); // so that a line on it stays within
    uint16_t (*CLASSTABLEGETCLASSID)(const void *object, std::string_view name); // in its book; 0: none

    // ---- Records beside an object ----

    // Of a class, or without a name plain bytes; size 0 is that of the class.
    Near<void> (*QVXNEARALLOC)(CallRecord &, const void *object, std::string_view name,
                               std::string_view library, uint32_t size);
    Near<void> (*QVXNEARREALLOC)(CallRecord &, const void *object, Near<void>, uint32_t size);
    bool (*QVXNEARFREE)(CallRecord &, const void *object, Near<void>);
    int64_t (*DATASEND)(AnyRequest &); // records that are no objects answer nothing
    int64_t (*DATAGET)(AnyRequest &);
    int64_t (*DATASET)(AnyRequest &);

    // ---- Clients and scripts ----

    bool (*QVXEXECSCRIPT)(CallRecord &, ScriptCall &); // true: a handler has answered something
    bool (*QVXVERIFYID)(CallRecord &, Client);
    int64_t (*QVXSENDINST)(Client, uint8_t event, MessageValue argument, MessageValue value);
    bool (*QVXAUTHORMODE)(CallRecord &, Client);
    bool (*QVXVALUETOC)(CallRecord &, TypeCode, Native &, Value);
    Value (*QVXCTOVALUE)(CallRecord &, const Native &);
    size_t (*QVXVALUESTRINGLENGTH)(const CallRecord &, Value);

    // ---- Fonts ----

    bool (*QVXBOOKLOCKFDESC)(CallRecord &, const void *object); // descriptions are always at hand
    void (*QVXBOOKUNLOCKFDESC)(const void *object);
    FontDescription (*QVXBOOKGETFDESC)(const void *object, uint16_t format);
    void (*QVXGETFONTFACEINFO)(FontDescription &, std::string_view face);
    uint16_t (*QVXBOOKGETFINDEX)(const void *object, uint16_t format);
    const FontTableEntry &(*QVXFONTINFO)(uint16_t font);

    // ---- Objects ----

    void (*QVXDAMAGEDOBJECT)(data::PageObject &, uint8_t changes);
    bool (*CDBSETFOCUS)(CallRecord &, Client, uint16_t kind, MessageValue key, uint16_t mode);
    int64_t (*QVXSENDPOINTER)(CallRecord &, void *object, uint16_t message, MessageValue a, MessageValue b);
    int64_t (*QVXGETPOINTER)(CallRecord &, void *object, uint16_t property, MessageValue a, MessageValue b);
    int64_t (*QVXSETPOINTER)(CallRecord &, void *object, uint16_t property, MessageValue a, MessageValue b);
    // Plain bytes to the segment of another object.
    Near<void> (*XCOPYNEAROBJECT)(CallRecord &, const void *object, Near<void>, const void *other);
    bool (*QVXSTREAMOUT)(CallRecord &, const void *object, WriteBuffer &);
    std::byte *(*QVXSTREAMIN)(CallRecord &, void *layer, ReadBuffer &);
    void (*QVXWRSTREAMBUFF)(WriteBuffer &, Bytes);
    bool (*QVXRDSTREAMBUFF)(ReadBuffer &, std::span<std::byte>); // false: there is not as much left

    Value (*QVXSTACKPOP)(CallRecord &, Value list);
    void (*QVXSTACKFREE)(CallRecord &, Value list);
    uint16_t (*QVXHUGEALLOC)(CallRecord &, StoreFile, uint32_t size);
    bool (*QVXHUGEFREE)(CallRecord &, StoreFile, uint16_t id);
    uint32_t (*QVXHUGESETDATA)(CallRecord &, StoreFile, uint16_t id, Bytes);
    uint32_t (*QVXHUGEGETDATA)(CallRecord &, StoreFile, uint16_t id, std::span<std::byte>);

    // ---- Measures ----

    int (*QVXTYTTOCYT)(int points);
    int (*QVXFMCYTTOPYT)(int height);
    platform::Point (*QVXCLIENTTOPAGE)(platform::Point, platform::Point origin, int factor);
    platform::Point (*QVXPAGETOCLIENT)(platform::Point, platform::Point origin, int factor);
    bool (*QVXIMAGINGTOPRINTER)();

    uint32_t (*QVXGETSTACKSIZE)(const CallRecord &, Value list);
    Value (*QVXGETSTACKELEMENT)(CallRecord &, Value list, uint32_t index);
    bool (*QVXSETSTACKELEMENT)(CallRecord &, Value list, uint32_t index, Value);

    ObjRef (*QVXVALUETOOO)(CallRecord &, Value reference);               // where its record stands
    std::vector<Client> (*QVXENUMCDBIDINSTANCES)(const void *object);    // that work in its book
    Window (*QVXGETHWNDINSERTAFTER)(Window, const void *object, Client); // `restack` tells: none
    Client (*GETCDBID)(const Client &held);
    std::byte *(*QVXOBJPRINCIPALOO)(CallRecord &, const void *object);
    void (*QVXOBJTOUCH)(const void *object);
    bool (*QVXINDEXOBJ)(CallRecord &, data::Page &layer, uint32_t id, Near<void> object);
    Near<void> (*QVXUNINDEXOBJ)(CallRecord &, data::Page &layer, uint32_t id);
    Client (*QVXCURRENTCDBID)();
    bool (*QVXSETSTATUSTEXT)(CallRecord &, Client, std::string_view);

    // ---- Values ----

    bool (*QVXSTACKPUSH)(CallRecord &, Value list, Value);
    Value (*QVXVALUENEWSTACK)(CallRecord &, size_t count);
    Value (*QVXVALUENEWINTEGER)(CallRecord &, int32_t);
    void (*QVXCDBSETPLERR)(CallRecord &, uint16_t number, std::string_view argument);
    int64_t (*QVXCDBSENDVALUE)(CallRecord &, Value object, uint16_t message, MessageValue a, MessageValue b);
    Value (*QVXCDBVALUEGRAPHICFROMSTRING)(CallRecord &, std::string_view);
    Value (*QVXVALUETOSTRING)(CallRecord &, Value);
    int64_t (*QVXCDBGETVALUE)(CallRecord &, Value object, uint16_t property, MessageValue a, MessageValue b);
    Value (*QVXVALUENEWSTRING)(CallRecord &, std::string_view);
    char *(*QVXVALUESTRINGPOINTER)(const CallRecord &, Value);
    Value (*QVXVALUENEWLONG)(CallRecord &, int32_t);

    // ---- The book, its pictures and resources ----

    std::string (*QVXGETBOOKPATH)(CallRecord &);
    platform::Bitmap (*QVXGETUNSELECTEDOSBITMAP)(Client); // views keep theirs to themselves: none
    bool (*QVXRESELECTOSBITMAP)(Client);
    ResourceBytes (*QVXRESMGREXTRACT)(CallRecord &, ResourceReference);
    int64_t (*QVXOBJSENDNEAR)(CallRecord &, void *object, uint16_t message, MessageValue a, MessageValue b);
    uint16_t (*QVXGETCURRENTBOOKID)(); // BookFile::number; 0: there is none
    ResourceReference (*QVXRESMGRADD)(CallRecord &, const void *object, uint16_t type, std::string_view name,
                                      Bytes);
    bool (*QVXRESMGRDELETE)(CallRecord &, ResourceReference);
    platform::Palette (*QVXGETSTANDARDQVPALETTE)(CallRecord &, const void *object); // to be deleted
    void (*QVXNOTIFYFILEVIEWERS)(const void *object, uint8_t event, MessageValue argument,
                                 MessageValue value);
    std::byte *(*QVXGETDATAOBJECTFROMDATAPROXY)(CallRecord &, uint32_t proxy); // there are none
    bool (*QVXEXECSCRIPTDYNAMIC)(CallRecord &, ScriptCall &);
    int64_t (*QVXRESMGRSENDMESSAGE)(CallRecord &, ResourceReference, uint16_t query);
    uint16_t (*QVXRESMGRGETREFCNT)(CallRecord &, ResourceReference);
    uint16_t (*QVXRESMGRREF)(CallRecord &, const void *object, ResourceReference); // what the object keeps
    void (*QVXRESMGRDEREF)(const void *object, uint16_t type, uint16_t kept);
    std::vector<ResourceReference> (*QVXRESMGRENUM)(CallRecord &, Value book, uint16_t type);
    bool (*QVXRESMGRSETNAME)(CallRecord &, ResourceReference, std::string_view);

    void (*QVXFATALEXIT)(const char *where, int line, bool mayContinue);
    platform::Size (*QVXGETXYPIXEL)(); // of the display, in page units
    bool (*QVXSELECTTEMPPEN)(PaintRecord &, uint8_t penIndex, ColorRef);
    bool (*QVXGETHELPSUPPORT)(const platform::HelpCall &);
    std::string (*QVXRESMGRGETNAME)(CallRecord &, ResourceReference);
    uint16_t (*QVXREGISTERSPINCLASS)(platform::Module, std::string_view className); // 0: the name is taken
    // Lets the book have a system book for as long as it has the library.
    bool (*REGISTERSYSBOOK)(CallRecord &, ExtensionRegistration &, std::string_view path);
    void (*QVXVALUEFREE)(CallRecord &, Value);
    ResourceReference (*QVXRESMGRMERGE)(CallRecord &, Value book, ResourceReference);
    uint16_t (*QVXGETBOOKIDFROMOFILE)(StoreFile);
    int (*QVXCYTTOTYT)(int pixels);
    int (*QVXPYTTOCYT)(int y);
    int (*QVXCYTTOPYT)(int y);
    bool (*QVXGETREADERRIGHTCLICK)(CallRecord &, Client);
    Value (*QVXVALUECOPY)(CallRecord &, uint16_t frame, Value);
    int64_t (*QVXSENDINSTFROMENVP)(Window, uint8_t event, MessageValue argument, MessageValue value);
    ObjRef (*QVXOBJOPTOOH)(CallRecord &, const void *object);
    std::vector<Client> (*QVXENUMALLCDBIDINSTANCES)();
};
static_assert(sizeof(ExtensionInterface) == 109 * sizeof(void (*)()));

extern const ExtensionInterface extensionInterface;

} // namespace engine
