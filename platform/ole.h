// Objects of other programs: data that such a program has made, with a picture of it. They are kept, copied
// and drawn without that program, which is the object's server. Whatever needs the server fails here, since
// programs of others can't run: with `notLaunched`, or `unknownClass` when the registration database doesn't
// know the class either.
//
// A request may outlive its call: it then answers `waitForRelease`, the object is busy, and its client is
// told `release` in the end.
#pragma once

#include "platform/callback.h"
#include "platform/geometry.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

enum class OleStatus : uint16_t {
    ok = 0,
    waitForRelease = 1,
    busy = 2,
    isStatic = 6, // a picture alone, which no program can change
    blank = 7,
    notOnClipboard = 11,
    gone = 13,
    unknownClass = 20,
    damaged = 21,
    noDrive = 27,
    noNetwork = 28,
    notCreated = 31,
    notEdited = 32,
    notOpened = 33,
    notOpen = 34,
    notLaunched = 35,
    connectionLost = 36,
    terminated = 37,
    notShown = 39,
    verbFailed = 40,
    noPictureAdvice = 42,
    noRenameAdvice = 43,
    noPicture = 46,
    notUpdated = 53,
};

// ---- What an object is ----

enum class OleType : uint8_t { unknown, linked, embedded, picture };

// Texts and bytes lie in the stored form from which they were read.
struct OleContent {
    OleType type = OleType::unknown;
    std::string_view className, document, item; // a link names all three
    std::span<const std::byte> native;          // what the server knows to read
    bool updatesOnCall = false;                 // a link
    unsigned pictureFormat = 0;                 // CF_METAFILEPICT, CF_DIB or CF_BITMAP; 0: there is none
    Size pictureSize;                           // in hundredths of a millimetre
    std::span<const std::byte> picture;         // behind a METAFILEPICT or BITMAP, or a packed DIB
};
// The form in which objects are kept, in books and elsewhere. Nothing when it is not sound.
std::optional<OleContent> readOleContent(std::span<const std::byte> stored);
std::vector<std::byte> storedOleContent(const OleContent &content);

// ---- Documents ----

struct OleDocumentKind {};
using OleDocument = Handle<OleDocumentKind>;

// In which objects lie: servers learn its name.
OleDocument OleRegisterClientDoc(std::string_view name);
OleStatus OleSavedClientDoc(OleDocument document);
OleStatus OleRevokeClientDoc(OleDocument document); // all its objects are released

// ---- Objects ----

struct OleObjectKind {};
using OleObject = Handle<OleObjectKind>;

enum class OleNotice : uint8_t { changed, saved, closed, renamed, queryPaint, release, queryRetry };
// Its answer counts for `queryRetry`: false gives up a request for which the server is too busy.
using OleClient = Callback<bool(OleNotice, OleObject)>;

struct OleHost {
    OleDocument document;
    std::string name; // of the object
    OleClient client;
};
struct NewOleObject {
    OleObject object; // also while it is still being made, with `waitForRelease`
    OleStatus status = OleStatus::ok;
};
NewOleObject OleLoadFromStream(std::vector<std::byte> stored, const OleHost &host);
NewOleObject OleCreate(std::string_view className, const OleHost &host);
// Without a class, the database says which one the file's extension means.
NewOleObject OleCreateFromFile(std::string_view className, std::string_view file, const OleHost &host);
NewOleObject OleCreateLinkFromFile(std::string_view className, std::string_view file, std::string_view item,
                                   const OleHost &host);
OleStatus OleRelease(OleObject object);

// Empty for one that is gone, or still blank. Valid until the object changes.
std::span<const std::byte> OleSaveToStream(OleObject object);
std::optional<OleContent> contentOf(OleObject object);

OleStatus OleObjectConvert(OleObject object); // to its picture
OleStatus OleQueryOpen(OleObject object);     // ok, or `notOpen`
OleStatus OleActivate(OleObject object, int verb);
OleStatus OleUpdate(OleObject object);
OleStatus OleClose(OleObject object);
OleStatus OleSetLinkUpdateOptions(OleObject object, bool onCall);
// For its server, should it be open.
OleStatus OleSetHostNames(OleObject object, std::string_view name);
OleStatus OleSetBounds(OleObject object, Size size); // in hundredths of a millimetre

enum class OleMethod : uint8_t {
    none,
    create,
    activate,
    update,
    close,
    convert,
    setUpdateOptions,
    setHostNames,
    setBounds,
    saveDocument
};
// The last request: whether the object is still busy with it, and how it has ended.
OleStatus OleQueryReleaseStatus(OleObject object);
OleStatus OleQueryReleaseError(OleObject object);

// ---- The clipboard ----

struct OleFormats {
    unsigned native, ownerLink, objectLink;
};
OleFormats oleFormats();

struct OleLink {
    std::string className, document, item;
};
// OwnerLink and ObjectLink hold three texts. What they lack is empty.
OleLink readOleLink(std::span<const std::byte> data);
std::vector<std::byte> writeOleLink(const OleLink &link);

bool OleQueryCreateFromClip();
bool OleQueryLinkFromClip();
NewOleObject OleCreateFromClip(Window owner, const OleHost &host);
NewOleObject OleCreateLinkFromClip(Window owner, const OleHost &host);

} // namespace platform
