// An extension to begin with: gauges, which show a level from 0 to 100 by a needle, and say below what they
// measure.
//
//     add extension "gauge.qvx"
//     draw gauge from 1000,1000 to 3000,2500
//     level of gauge "boiler" = 70; label of gauge "boiler" = "bar"
//
// Where readers may turn the needle, by `adjustable`, the gauge tells its script:
//
//     to handle levelChanged newLevel
//       text of field "level" = newLevel
//     end
#include "engine/extensions/extension.h"
#include "platform/drawing.h"
#include "platform/fonts.h"

#include <cmath>
#include <numbers>

namespace {

using namespace engine;

// Stored in books. Fields are never moved; new ones come at the end, with a higher version.
struct Gauge : data::ExtensionObject {
    data::Stored<uint16_t> level;
    Near<void> label; // a text of its own
    uint8_t adjustable;
};
constexpr uint16_t levelNumber = firstLibraryProperty, labelNumber = levelNumber + 1,
                   adjustableNumber = levelNumber + 2;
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

void draw(const Gauge &gauge, PaintRecord *paint) {
    // Pen, brush and colours are those of the object already.
    const platform::DeviceContext context = paint->hdc();
    const platform::Rect box = BoundsToPixels(onPage(gauge.bounds));
    platform::Rectangle(context, box.left, box.top, box.right, box.bottom);

    const Scale scale(box);
    for (int level = 0; level <= highestLevel; level += highestLevel / 10)
        platform::Polyline(context, std::array{scale.at(level, 0.88), scale.at(level, 1)});
    platform::Polyline(context,
                       std::array{scale.foot, scale.at(std::min<int>(gauge.level, highestLevel), 0.8)});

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

// The needle follows the mouse. True: scripts need not hear of the press.
bool followMouse(Request<Gauge> gauge, const platform::Message *mouse) {
    const bool isPressed = mouse->number == platform::WM_LBUTTONDOWN || mouse->wParam & platform::MK_LBUTTON;
    if (!gauge->adjustable || !isPressed) return false;
    platform::Point point = mouse->lParam.point(); // on the page
    PageToDevicePoints({&point, 1});
    const int level = Scale(BoundsToPixels(onPage(gauge->bounds))).levelAt(point);
    if (gauge->level == level) return true;
    DispatchSet(gauge.call, gauge.record, levelNumber, level);
    const Reference self(ReferenceFromObject(gauge.call, gauge.record));
    ScriptCall script{.object = self, .message = "levelChanged", .arguments = {level}};
    extensionInterface.QVXEXECSCRIPT(gauge.call, script); // the gauge may be gone now
    return true;
}

// ---- The label belongs to the gauge, and only the gauge knows it ----

int64_t destroy(Request<Gauge> gauge) {
    CallRecord own;
    setNearText(own, gauge.record, gauge->label, {});
    return gauge.passOn();
}
// Into another segment, where the copy still names the old place.
bool copyBlocks(Request<Gauge> gauge, Gauge *copy) {
    copy->label = {};
    return setNearText(gauge.call, copy, copy->label, label(*gauge));
}
int64_t writeStream(Request<Gauge> gauge, WriteBuffer *to) {
    to->putText(label(*gauge));
    return gauge.passOn();
}
int64_t readStream(Request<Gauge> gauge, ReadBuffer *from) {
    gauge->label = {}; // that of the gauge from which it was copied
    setNearText(gauge.call, gauge.record, gauge->label, from->text());
    return gauge.passOn();
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::draw, draw>,
    answer<objectMessage::windowMessage, followMouse>,
    answer<objectMessage::destroy, destroy>,
    answer<objectMessage::copyBlocks, copyBlocks>,
    answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
};
constexpr PropertyAccess properties[] = {
    shows<levelNumber, &Gauge::level, setLevel>,
    shows<labelNumber, label, setLabel>,
    field<adjustableNumber, &Gauge::adjustable>,
    has<property::takesFocus, &Gauge::adjustable>,
};
constexpr PropertyDescription descriptions[] = {
    {levelNumber, "level", data::PropertyType::integer},
    {labelNumber, "label", data::PropertyType::string},
    {adjustableNumber, "adjustable", data::PropertyType::logical},
};
constexpr ClassDescription gauge{.name = "gauge",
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
