/*
 * Gathers once what the engine needs to know of the display, its drawing objects and the clipboard
 * formats, and lends it out by reference. CDBINIT runs the steps in a fixed order: the classes,
 * then the display, whose colour depth decides about system colours, then the lengths and drawing
 * objects that build on both. The accessors read the same shared data without checking whether the
 * start has happened, so before it they show default values. CDBMETRICS stands apart: it reads the
 * counters of the caches at the moment of the call.
 */
#include "engine/engine_start.h"

#include "data/classes.h"
#include "data/lookup.h"
#include "engine/books/layers.h"
#include "engine/clients/object_texts.h"
#include "engine/clients/reference_table.h"
#include "engine/copying/packing.h"
#include "engine/scripts/handler_cache.h"
#include "engine/status.h"
#include "engine/store/store.h"
#include "platform/bitmaps.h"
#include "platform/clipboard.h"
#include "platform/contexts.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/metrics.h"
#include "platform/text.h"
#include "utilities/units.h"

namespace engine {
namespace {

struct EngineData {
    bool started = false;
    DisplayMetrics display;
    ClipboardFormats formats;
};
EngineData &engineData() {
    return platform::shared<EngineData>();
}

// The display's information context. It also sets the measure for all conversions between units and pixels.
bool readDisplay(DisplayMetrics &display) {
    using namespace platform;
    // An information context answers questions about a device but can't be drawn on, which is
    // enough here.
    const DeviceContext context = CreateIC("DISPLAY");
    if (!context) return false;
    const int planes = GetDeviceCaps(context, PLANES), bits = GetDeviceCaps(context, BITSPIXEL);
    // Some displays spread a pixel over planes, others keep its bits together, so only the product
    // is the depth: 4 planes of 1 bit give 4, 1 plane of 24 bits gives 24.
    display.colorBits = bits * planes;
    display.pixelsPerInchX = GetDeviceCaps(context, LOGPIXELSX);
    display.pixelsPerInchY = GetDeviceCaps(context, LOGPIXELSY);
    display.hasPalette = GetDeviceCaps(context, RASTERCAPS) & RC_PALETTE;
    display.colors = GetDeviceCaps(context, NUMCOLORS);
    display.paletteSize = GetDeviceCaps(context, SIZEPALETTE);
    if (display.colorBits > 1) display.pattern = CreateCompatibleBitmap(context, 8, 8);
    utilities::INITMETRICS(context, {}, 100, false);
    DeleteDC(context);
    return true;
}

// Needs the measure that readDisplay has set, so it can't run before it. The system gives its
// sizes in pixels; they are converted once here and kept in page units.
void measure(DisplayMetrics &display) {
    using namespace platform;
    using utilities::CXTTOPXT, utilities::CYTTOPYT;
    display.pixelWidth = CXTTOPXT(1);
    display.pixelHeight = CYTTOPYT(1);
    display.scrollBarWidth = CXTTOPXT(GetSystemMetrics(SM_CXVSCROLL));
    display.scrollArrowHeight = CYTTOPYT(GetSystemMetrics(SM_CYVSCROLL));
    display.scrollThumbHeight = CYTTOPYT(GetSystemMetrics(SM_CYVTHUMB));
    // Converted as a whole, while pixelsAcross(2) multiplies pixelWidth. The two can differ where
    // the conversion rounds.
    display.twoPixelsX = CXTTOPXT(2);
    display.twoPixelsY = CYTTOPYT(2);
    display.threePixelsX = CXTTOPXT(3);
    display.threePixelsY = CYTTOPYT(3);
}

// Reads useSystemColors, which must be decided by then. The stock objects belong to the system;
// grayPen is the one object that is created here.
void makeDrawingObjects(DisplayMetrics &display) {
    using namespace platform;
    constexpr uint32_t gray = 0x808080, otherGray = 0x7F7F7F;
    display.noBrush = GetStockObject(NULL_BRUSH);
    display.whiteBrush = GetStockObject(WHITE_BRUSH);
    display.blackBrush = GetStockObject(BLACK_BRUSH);
    display.grayBrush = GetStockObject(GRAY_BRUSH);
    display.blackPen = GetStockObject(BLACK_PEN);
    display.noPen = GetStockObject(NULL_PEN);
    display.whitePen = GetStockObject(WHITE_PEN);
    display.defaultFont = GetStockObject(DEVICE_DEFAULT_FONT);
    display.shadowColor = display.useSystemColors ? GetSysColor(COLOR_BTNSHADOW) : otherGray;
    display.grayTextColor = display.useSystemColors ? GetSysColor(COLOR_GRAYTEXT) : gray;
    // Without this, disabled text would be as black as any other. The fixed gray of the other
    // branch is never 0, so only the system's answer can lead here.
    if (display.grayTextColor == 0) display.grayTextColor = otherGray; // the system has none
    // A pen of width 0 is one pixel wide whatever the mapping of the context.
    display.grayPen = CreatePen(PS_SOLID, 0, otherGray);
}

// Case doesn't matter, and any value but FALSE counts as yes, so "no" or "0" doesn't turn the
// system colours off.
bool wantsSystemColors() {
    const std::string setting = platform::GetPrivateProfileString(
        platform::settingsSection, "startupSysColors", "", platform::settingsFile);
    return platform::lstrcmpi(setting, "FALSE") != 0;
}

// A format registered under the same name has the same number in all running programs, so these
// texts are what lets programs exchange data. Each number used here must have its text among the
// notices, since the result of the search is dereferenced at once.
void registerFormats(ClipboardFormats &formats) {
    const auto format = [](uint16_t text) {
        return platform::RegisterClipboardFormat(*data::findText(data::TextBlock::notices, text));
    };
    formats = {.objects = format(5001),
               .pageAndBackground = format(5002),
               .page = format(5003),
               .viewer = format(5004),
               .text = format(5005),
               .richText = format(5009),
               .chromaKey = format(5015)};
}

// The segments that everybody needs all the time: books, orders of pages, names, backgrounds, viewers.
constexpr uint16_t keptClasses[] = {
    data::objectClass::PTABLE,     data::objectClass::NAMETAB, data::objectClass::Background,
    data::objectClass::WINDOWSEG,  data::objectClass::Book,    data::objectClass::ICONRESSEG,
    data::objectClass::ICONRESTAB,
};

} // namespace

bool CDBINIT(CallRecord &call) {
    call.status = 0;
    EngineData &data = engineData();
    // The status is already 0 here, so a repeated call reports success and leaves the drawing
    // objects alone.
    if (data.started) return true;
    OBJINIT(call, keptClasses);
    // OBJINIT tells of failure through the status alone. As started is still false, a later call
    // tries everything again.
    if (call.status) return false;
    if (!readDisplay(data.display)) return fail(call, status::graphicsFailure);
    // Must come between readDisplay, which finds the depth, and makeDrawingObjects, which chooses
    // colours by the answer. On a monochrome display the setting isn't even read.
    data.display.useSystemColors = data.display.colorBits > 1 && wantsSystemColors();
    measure(data.display);
    makeDrawingObjects(data.display);
    registerFormats(data.formats);
    supplyReferences();
    setCompactor(makePacker());
    // Set last, so that engineStarted answers true only after all steps are done.
    return data.started = true;
}

bool engineStarted() {
    return engineData().started;
}
const DisplayMetrics &displayMetrics() {
    return engineData().display;
}
const ClipboardFormats &clipboardFormats() {
    return engineData().formats;
}

// The numbers are the interface: callers know a figure by its number alone, so a case must keep
// its meaning. Some figures have two numbers, as 16 and 17, which both give the known pages, and 6
// is a constant without a counter behind it.
uint32_t CDBMETRICS(uint16_t number) {
    const HandlerCounters &handlers = handlerCounters();
    const ReferenceCounters &references = referenceCounters();
    const LayerCounters pages = layerCounters(true), backgrounds = layerCounters(false);
    const StoreCounters store = storeCounters();
    switch (number) {
    case 1: return handlers.found;
    case 2: return handlers.foundNone;
    case 3: return handlers.kept;
    case 4: return handlers.keptNone;
    case 5: return handlers.purges;
    case 6: return 100;
    case 7: return handlers.known;
    case 8: return references.found;
    case 9: return references.made;
    case 10: return references.dead;
    case 11:
    case 12: return references.known; // room and count are the same
    case 13: return pages.found;
    case 14: return pages.notFound;
    case 15: return pages.reset;
    case 16:
    case 17: return pages.known;
    case 18: return backgrounds.found;
    case 19: return backgrounds.notFound;
    case 20: return backgrounds.reset;
    case 21:
    case 22: return backgrounds.known;
    case 23: return store.found;
    case 24: return store.loaded;
    case 25: return store.spilled;
    default: return 0;
    }
}

} // namespace engine
