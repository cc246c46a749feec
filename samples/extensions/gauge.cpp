// An extension to begin with: gauges, which show a level from 0 to 100 by a needle, and say below what they
// measure.
//
//     add extension "gauge.qvx"
//
// Other scripts then draw them:
//
//     draw gauge from 1000,1000 to 3000,2500
//     level of gauge "boiler" = 70; label of gauge "boiler" = "bar"
//     needleColor of gauge "boiler" = 240,50,100; marks of gauge "boiler" = "30,80"
//
// Where it is `adjustable` it is a slider: readers turn the needle by mouse or by keys, and the gauge tells
// its script:
//
//     to handle levelChanged newLevel
//       text of field "level" = newLevel
//     end
#include "engine/editing/focus.h"
#include "engine/extensions/extension.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/input.h"

#include <charconv>
#include <cmath>
#include <numbers>

namespace {

using namespace engine;

// Stored in books. Fields are never moved; new ones come at the end, with a higher version.
struct Gauge : data::ExtensionObject {
    data::Stored<uint16_t> level;
    Near<void> label; // a text of its own
    uint8_t adjustable;
    data::StoredColor needleColor; // from version 2 on
    Near<void> marks;              // the list as a text: "30,80"
};
constexpr uint16_t levelNumber = firstLibraryProperty, labelNumber = levelNumber + 1,
                   adjustableNumber = levelNumber + 2, needleColorNumber = levelNumber + 3,
                   marksNumber = levelNumber + 4;
constexpr int highestLevel = 100;

// Where the needle stands and how long it is, in pixels.
struct Scale {
    platform::Point foot;
    double radius;

    explicit Scale(const platform::Rect &box) {
        constexpr int margin = 6, textHeight = 20;
        foot = {(box.left + box.right) / 2, box.bottom - textHeight};
        radius = std::min(box.width() / 2 - margin, box.height() - textHeight - margin);
    }
    platform::Point at(int level, double part) const {
        const double angle = std::numbers::pi * (1 - static_cast<double>(level) / highestLevel);
        return {foot.x + static_cast<int>(std::lround(std::cos(angle) * radius * part)),
                foot.y - static_cast<int>(std::lround(std::sin(angle) * radius * part))};
    }
    int levelAt(platform::Point point) const {
        const double angle = std::atan2(std::max(foot.y - point.y, 0), point.x - foot.x);
        return static_cast<int>(std::lround((1 - angle / std::numbers::pi) * highestLevel));
    }
};

std::vector<int> levelsIn(std::string_view marks) {
    std::vector<int> levels;
    while (!marks.empty()) {
        const size_t end = std::min(marks.find(','), marks.size());
        int level = -1;
        std::from_chars(marks.data(), marks.data() + end, level);
        if (level >= 0 && level <= highestLevel) levels.push_back(level);
        marks.remove_prefix(std::min(end + 1, marks.size()));
    }
    return levels;
}

void draw(const Gauge &gauge, PaintRecord *paint) {
    // Pen, brush and colours are those of the object already.
    const platform::DeviceContext context = paint->hdc();
    const platform::Rect box = BoundsToPixels(onPage(gauge.bounds));
    platform::Rectangle(context, box.left, box.top, box.right, box.bottom);

    const Scale scale(box);
    if (scale.radius <= 0) return; // there is no room
    for (int level = 0; level <= highestLevel; level += highestLevel / 10)
        platform::Polyline(context, std::array{scale.at(level, 0.88), scale.at(level, 1)});
    const data::StoredColor color = gauge.needleColor;
    extensionInterface.QVXSELECTTEMPPEN(*paint, lineStyle::hairline + 1,
                                        platform::RGB(color.red, color.green, color.blue));
    for (const int level : levelsIn(nearText(&gauge, gauge.marks)))
        platform::Polyline(context, std::array{scale.at(level, 0.8), scale.at(level, 1)});
    platform::Polyline(context,
                       std::array{scale.foot, scale.at(std::min<int>(gauge.level, highestLevel), 0.75)});

    platform::Rect below{box.left, scale.foot.y, box.right, box.bottom};
    platform::SetBkMode(context, platform::TRANSPARENT);
    platform::DrawText(context, nearText(&gauge, gauge.label), below,
                       platform::DT_CENTER | platform::DT_VCENTER | platform::DT_SINGLELINE);
}

bool setLevel(Request<Gauge> gauge, int level) {
    if (level < 0 || level > highestLevel) return gauge.fail(status::numberOutOfRange);
    gauge->level = static_cast<uint16_t>(level);
    return true;
}
std::string_view label(const Gauge &gauge) {
    return nearText(&gauge, gauge.label);
}
bool setLabel(Request<Gauge> gauge, std::string_view text) {
    return setNearText(gauge.call, gauge.record, gauge->label, text);
}

void setNeedleColor(Request<Gauge> gauge, uint32_t color) {
    gauge->needleColor = {static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8),
                          static_cast<uint8_t>(color >> 16), 0};
}

// Lists travel as values.
Value marks(Request<Gauge> gauge) {
    const Value text = VALUENEWSTRING(gauge.call, nearText(gauge.record, gauge->marks));
    return VALUEAS(gauge.call, valueType::stack, text);
}
bool setMarks(Request<Gauge> gauge, Value list) {
    const Value text = VALUETOSTRING(gauge.call, list);
    return text && setNearText(gauge.call, gauge.record, gauge->marks, textOf(gauge.call, text));
}

// ---- Readers ----

void turnTo(Request<Gauge> gauge, int level) {
    level = std::clamp(level, 0, highestLevel);
    if (gauge->level == level) return;
    DispatchSet(gauge.call, gauge.record, levelNumber, level);
    const Reference self(ReferenceFromObject(gauge.call, gauge.record));
    ScriptCall script{.object = self, .message = "levelChanged", .arguments = {level}};
    extensionInterface.QVXEXECSCRIPT(gauge.call, script); // the gauge may be gone now
}

// The needle follows the mouse, and a press brings the focus. True: scripts need not hear of the press.
bool followMouse(Request<Gauge> gauge, const platform::Message *mouse) {
    const bool isPressed = mouse->number == platform::WM_LBUTTONDOWN || mouse->wParam & platform::MK_LBUTTON;
    if (!gauge->adjustable || !isPressed) return false;
    constexpr uint16_t withKeyboard = 2;
    if (mouse->number == platform::WM_LBUTTONDOWN)
        extensionInterface.CDBSETFOCUS(gauge.call, {}, focusKind::ofRecord, gauge.record, withKeyboard);
    platform::Point point = mouse->lParam.point(); // on the page
    PageToDevicePoints({&point, 1});
    turnTo(gauge, Scale(BoundsToPixels(onPage(gauge->bounds))).levelAt(point));
    return true;
}

// It gets them while it has the focus.
void followKeys(Request<Gauge> gauge, int key) {
    const int level = gauge->level;
    switch (key) {
    case platform::VK_LEFT:
    case platform::VK_DOWN: return turnTo(gauge, level - 1);
    case platform::VK_RIGHT:
    case platform::VK_UP: return turnTo(gauge, level + 1);
    case platform::VK_NEXT: return turnTo(gauge, level - 10);
    case platform::VK_PRIOR: return turnTo(gauge, level + 10);
    case platform::VK_HOME: return turnTo(gauge, 0);
    case platform::VK_END: return turnTo(gauge, highestLevel);
    default: break;
    }
}

// ---- The texts belong to the gauge, and only the gauge knows them ----

constexpr Near<void> Gauge::*texts[] = {&Gauge::label, &Gauge::marks};

int64_t destroy(Request<Gauge> gauge) {
    CallRecord own;
    for (const auto text : texts) setNearText(own, gauge.record, (*gauge).*text, {});
    return gauge.passOn();
}
// Into another segment, where the copy still names the old places.
bool copyBlocks(Request<Gauge> gauge, Gauge *copy) {
    for (const auto text : texts) copy->*text = {};
    return std::ranges::all_of(texts, [&](const auto text) {
        return setNearText(gauge.call, copy, copy->*text, nearText(gauge.record, (*gauge).*text));
    });
}
int64_t writeStream(Request<Gauge> gauge, WriteBuffer *to) {
    for (const auto text : texts) to->putText(nearText(gauge.record, (*gauge).*text));
    return gauge.passOn();
}
int64_t readStream(Request<Gauge> gauge, ReadBuffer *from) {
    for (const auto text : texts) (*gauge).*text = {}; // those of the gauge from which it was copied
    for (const auto text : texts) setNearText(gauge.call, gauge.record, (*gauge).*text, from->text());
    return gauge.passOn();
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::draw, draw>,
    answer<objectMessage::windowMessage, followMouse>,
    answer<objectMessage::keyDown, followKeys>,
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::copyBlocks, copyBlocks>,
    answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
};
constexpr PropertyAccess properties[] = {
    shows<levelNumber, &Gauge::level, setLevel>,
    shows<labelNumber, label, setLabel>,
    shows<needleColorNumber, &Gauge::needleColor, setNeedleColor>,
    shows<marksNumber, marks, setMarks>,
    field<adjustableNumber, &Gauge::adjustable>,
    has<property::takesFocus, &Gauge::adjustable>,
};
constexpr PropertyDescription descriptions[] = {
    {levelNumber, "level", data::PropertyType::integer},
    {labelNumber, "label", data::PropertyType::string},
    {adjustableNumber, "adjustable", data::PropertyType::logical},
    {needleColorNumber, "needleColor", data::PropertyType::color},
    {marksNumber, "marks", data::PropertyType::list},
};
constexpr ClassDescription gauge{.name = "gauge",
                                 .version = 2,
                                 .size = ownSize<Gauge>,
                                 .marks = classMark::focusable,
                                 .messages = messages,
                                 .properties = properties,
                                 .descriptions = descriptions};

bool QVXInit(CallRecord &call, const ExtensionInterface &engine, ExtensionRegistration &registration) {
    return engine.REGISTEROBJECT(call, registration, gauge);
}

const platform::ModuleRegistration library{
    {.name = "GAUGE", .fileName = "GAUGE.QVX", .entries = {{"QVXInit", QVXInit}}}};

} // namespace
