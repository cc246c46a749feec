// Pictures from files come onto the page: bitmaps, metafiles, and whatever a filter can read.
#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "app/runtime/script_errors.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/input/cursors.h"
#include "app/shell/program.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/editing/selection.h"
#include "engine/objects/pictures.h"
#include "engine/resources/bitmap_data.h"
#include "engine/status.h"
#include "engine/values/lists.h"
#include "graphics/import/graphic_filter.h"
#include "platform/contexts.h"
#include "platform/ini.h"
#include "platform/memory.h"
#include "platform/modules.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"

namespace app {
namespace {

using engine::ImportedPicture;
using graphics::FilteredPicture, graphics::GetFilterInfo, graphics::GetFilterPref, graphics::GraphicFile,
    graphics::ImportGr;
namespace graphicFilter = graphics::graphicFilter;

// These numbers travel in ImportFailure to refuse. noRoom and tooLarge come only from errorFor,
// when the engine turns down a picture that was read without trouble.
constexpr uint16_t cannotRead = 8055, noName = 8065, noFilterLibrary = 8203, noFilter = 8204,
                   notSupported = 8205, noFilterForFile = 8206, noPicture = 8208, noRoom = 8211,
                   tooLarge = 8212;

// Why a file gives no picture. 0: the user doesn't want it any more.
struct ImportFailure {
    uint16_t error;
    // What the message is about: the picture's file as a rule, but the filter's library when
    // Filter can't be built.
    std::string name;
};

// Keeps a file open for reading and closes it at the end of the scope, also when an ImportFailure
// passes through. A copy would close the same handle twice, hence none is allowed.
class OpenedFile {
public:
    explicit OpenedFile(const std::string &name)
        : file(platform::OpenFile(name, facts,
                                  platform::OF_READ | platform::OF_SHARE_DENY_WRITE | platform::OF_SEARCH)) {
        // A constructor that throws gets no destructor call, so _lclose never sees noFile.
        if (file == platform::noFile) throw ImportFailure{errorNumber::noSuchFile, name};
    }
    ~OpenedFile() { platform::_lclose(file); }
    OpenedFile(const OpenedFile &) = delete;
    OpenedFile &operator=(const OpenedFile &) = delete;

    // Must stay declared before file: members are built in this order, and the initializer of file
    // already hands facts to OpenFile.
    platform::OpenFileRecord facts;
    const platform::File file;
};

std::vector<std::byte> readAll(const std::string &name) {
    // 128 << 20 is 134,217,728 bytes. A file of exactly that length still passes, and the test
    // comes before any memory is taken.
    constexpr int64_t longest = 128 << 20;
    const OpenedFile opened(name);
    const int64_t length = platform::FileLength(opened.file);
    if (length > longest) throw ImportFailure{engine::errorNumber::noMemory, name};
    // A negative length would turn into an enormous size_t; the clamp makes it an empty vector
    // instead.
    std::vector<std::byte> bytes(static_cast<size_t>(std::max<int64_t>(length, 0)));
    // A short read is a failure too: 900 bytes out of 1000 give cannotRead, never a picture cut
    // off in the middle.
    if (platform::_lread(opened.file, bytes.data(), bytes.size()) != length)
        throw ImportFailure{cannotRead, name};
    return bytes;
}

// ---- Metafiles ----

ImportedPicture readMetafile(const std::string &name) {
    const std::vector<std::byte> file = readAll(name);
    const auto header = platform::placeableHeader(file);
    // The length decides before the missing header does: an empty file is reported as cannotRead,
    // a long one without a placeable header as noPicture.
    if (file.size() < sizeof(platform::PlaceableHeader)) throw ImportFailure{cannotRead, name};
    if (!header) throw ImportFailure{noPicture, name};
    // Only the records behind the header are kept. The box and the units per inch would be lost
    // with the header, so they move into the picture's own fields.
    return {.kind = ImportedPicture::metafile,
            .data = {file.begin() + sizeof *header, file.end()},
            .frame = {platform::MM_ANISOTROPIC, {header->left, header->top, header->right, header->bottom}},
            .unitsPerInch = header->unitsPerInch};
}

// ---- Bitmaps ----

ImportedPicture readBitmap(const std::string &name) {
    ImportedPicture picture{.kind = ImportedPicture::bitmap, .data = readAll(name)};
    // bitmapParts serves only as a test here; the picture keeps the bytes just as they stood in
    // the file.
    if (!engine::bitmapParts(picture.data)) throw ImportFailure{cannotRead, name};
    return picture;
}

// ---- Filters ----

// The library of the filter for an extension with its point; it may be empty.
std::optional<std::string> filterFor(std::string_view extension) {
    constexpr uint16_t settings = 5094;
    constexpr std::string_view section = "Graphic Import Filters";
    const std::string file(*data::findText(data::TextBlock::notices, settings));
    // The first entry that fits wins. For ".tif" the value "tiff.flt, TIF" is cut at its last
    // comma, " TIF" loses its blank and matches without regard to case, and "tiff.flt" is
    // returned.
    for (const std::string &key : platform::profileKeys(section, file)) {
        const std::string value = platform::GetPrivateProfileString(section, key, "", file);
        const size_t comma = value.rfind(','); // a path may have others
        if (comma == value.npos) continue;
        std::string_view known = std::string_view(value).substr(comma + 1);
        // With nothing but blanks after the comma find_first_not_of gives npos; the minimum then
        // removes just what is there, since remove_prefix must not go past the end.
        known.remove_prefix(std::min(known.find_first_not_of(' '), known.size()));
        // The extension needs at least its point, as substr(1) throws on an empty view.
        // readPicture turns such names away earlier.
        if (platform::lstrcmpi(known, extension.substr(1)) == 0) return value.substr(0, comma);
    }
    return std::nullopt;
}

// Owns the loaded library and the preferences handed to its procedures. Both pointers lead into
// the library, so they are good only as long as this object lives.
class Filter {
public:
    explicit Filter(const std::string &library) : module_(platform::LoadLibrary(library)) {
        // A number below lowestModule is an error code and no module, so there is nothing to free.
        if (module_.number() < platform::lowestModule) throw ImportFailure{noFilterLibrary, library};
        info_ = platform::procedure<GetFilterInfo>(module_, "GetFilterInfo");
        import_ = platform::procedure<ImportGr>(module_, "ImportGr");
        // GetFilterPref is never called; a library without it just doesn't count as a filter.
        if (info_ && import_ && platform::procedure<GetFilterPref>(module_, "GetFilterPref")) return;
        // The destructor doesn't run after a throw from here, so the library has to be let go by
        // hand.
        platform::FreeLibrary(module_);
        throw ImportFailure{noFilter, library};
    }
    ~Filter() {
        if (preferences_) platform::GlobalFree(preferences_);
        platform::FreeLibrary(module_);
    }
    Filter(const Filter &) = delete;
    Filter &operator=(const Filter &) = delete;

    // info_ goes first because import_ receives the same preferences_. The outcome is passed on as
    // the filter gave it; readByFilter sorts it into errors.
    uint16_t read(const GraphicFile &file, FilteredPicture &picture) {
        constexpr uint16_t imports = 2;
        info_(imports, preferences_);
        const platform::DeviceContext printer = usualPrinter();
        const uint16_t outcome = import_(printer, file, picture, preferences_);
        platform::DeleteDC(printer);
        return outcome;
    }

private:
    static platform::DeviceContext usualPrinter() {
        // The entry reads device, driver, port. "Laser,PSCRIPT,LPT1:" has commas at 5 and 13, and
        // CreateIC gets "PSCRIPT", "Laser" and "LPT1:", the driver first.
        const std::string entry = platform::GetProfileString("windows", "device", "");
        const size_t first = entry.find(','), second = entry.find(',', first + 1);
        // Without two commas the filter is still called, with an empty device context.
        if (first == entry.npos || second == entry.npos) return {};
        return platform::CreateIC(std::string_view(entry).substr(first + 1, second - first - 1),
                                  std::string_view(entry).substr(0, first),
                                  std::string_view(entry).substr(second + 1));
    }

    platform::Module module_;
    GetFilterInfo *info_ = nullptr;
    ImportGr *import_ = nullptr;
    platform::Block preferences_;
};

ImportedPicture readByFilter(const std::string &name) {
    const auto library = filterFor(utilities::extensionOf(name));
    if (!library) throw ImportFailure{noFilterForFile, name};
    Filter filter(*library);
    // Declared after the filter and therefore closed before the library is freed. The filter gets
    // both the full path and the open handle.
    const OpenedFile opened(name);
    FilteredPicture found;
    const uint16_t outcome = filter.read({opened.facts.path, opened.file}, found);
    // The user's own cancelling is no error: with 0 importPicture shows nothing and returns true.
    if (outcome == graphicFilter::cancelled) throw ImportFailure{0, name};
    if (outcome != graphicFilter::done)
        throw ImportFailure{outcome == graphicFilter::noPicture ? noPicture : notSupported, name};
    const platform::Block records = platform::GetMetaFileBits(found.metafile);
    const auto bytes = platform::blockBytes(records);
    // The records are copied into the picture here, so the block can be freed right after.
    ImportedPicture picture{.kind = ImportedPicture::metafile,
                            .data = {bytes.begin(), bytes.end()},
                            .frame = {platform::MM_ANISOTROPIC, found.box},
                            .unitsPerInch = found.unitsPerInch};
    platform::GlobalFree(records);
    return picture;
}

// ---- The import ----

ImportedPicture readPicture(const std::string &name) {
    const std::string_view extension = utilities::extensionOf(name);
    const auto isOneOf = [&](std::initializer_list<std::string_view> known) {
        return std::ranges::any_of(
            known, [&](std::string_view one) { return platform::lstrcmpi(one, extension) == 0; });
    };
    // Comes before the choice by extension, so that a missing file is reported as missing and not
    // as one without a filter.
    if (utilities::FILEINWINPATH(name).empty()) throw ImportFailure{errorNumber::noSuchFile, name};
    // The extension alone decides, in capitals or not; the contents are checked by the reader it
    // leads to.
    if (isOneOf({".bmp", ".dib"})) return readBitmap(name);
    if (isOneOf({".wmf"})) return readMetafile(name);
    // Has to stand before readByFilter, because filterFor cuts off the point without looking
    // whether there is one.
    if (extension.empty()) throw ImportFailure{noFilterForFile, name};
    return readByFilter(name);
}

// Two engine statuses have numbers of their own here; the others go through unchanged.
uint16_t errorFor(uint8_t status) {
    switch (status) {
    case engine::status::noLargeBlockNumber: return noRoom;
    case engine::status::pictureTooLarge: return tooLarge;
    default: return status;
    }
}

bool importPicture(Program &program, const std::string &name) {
    engine::CallRecord &call = program.runtime.call;
    try {
        if (name.empty()) throw ImportFailure{noName, {}};
        const WaitCursor waiting(program);
        // Both guards end with the try block. On a failure they are undone before the handler
        // runs, so refuse finds the frame enabled and the usual cursor back.
        const DisabledWindows disabled({program.viewers.current().frame}); // nobody works in it meanwhile
        const ImportedPicture picture = readPicture(name);
        const engine::DrawingStyle style = styleOfNewObjects(program.runtime);
        // The engine gets picture and style by address, so both have to outlive this call.
        callWithRetry(program.runtime, call, CallKind::toSelection, [&] {
            return CDBSENDSELECT(call, call.client, data::command::createFromDescription, &picture, &style);
        });
        if (call.status) throw ImportFailure{errorFor(call.status), name};
    } catch (const ImportFailure &failure) {
        return failure.error ? refuse(program, failure.error, failure.name) : true;
    }
    // Reached only when the object exists; the flag is set before the Make message, whose handlers
    // may already ask for the selection.
    program.runtime.hasSelectedObjects = true;
    tellSelection(program.runtime, message::Make);
    return true;
}

// The result is dropped: a script learns of a failure only through what refuse does.
void ImportGraphicFile(Runtime &runtime, std::string_view name) {
    importPicture(programOf(runtime), std::string(name));
}

// The selected drawing becomes a bitmap.
bool convertPicture(Program &program) {
    constexpr uint16_t notOnePicture = 8362;
    engine::CallRecord &call = program.runtime.call;
    const auto kindAt = [&](int place) {
        return CDBSENDSELECT(call, call.client, data::command::kindAt, place);
    };
    // Place 0 must hold a picture and place 1 nothing, which together mean exactly one selected
    // object.
    if (kindAt(0) != engine::objectClass::Picture || kindAt(1) != 0) return refuse(program, notOnePicture);
    const engine::Value picture = STACKELEMENT(call, getSelection(program.runtime), 0);
    // No result from the object counts as false, as if the conversion hadn't been done.
    return SendObjectMessage(program.runtime, picture, engine::objectMessage::convertToBitmap, call.client)
        .value_or(0);
}

constexpr Binding routines[] = {{"importGraphic", bind<ImportGraphicFile>}};
constexpr Command commands[] = {{data::DefaultRoutine::ConvertPicture, doing<convertPicture>}};

} // namespace

extern constinit const Feature graphicImportFeature{routines, commands};

} // namespace app
