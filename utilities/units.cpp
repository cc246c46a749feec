/*
 * Converts coordinates in 64-bit integer arithmetic, clamped to 16 bits at the end, and below that
 * computes angles, ellipse points, polygon corners and line hits without shared state. The
 * conversions read one shared Metrics, so a device's resolution must be in it first. With its
 * printing flag set, the plain calls pass on to the PP ones, which use the same scaling helpers as
 * the FM calls and add or take off the offset.
 */
#include "utilities/units.h"

#include "platform/machine.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace utilities {
namespace {

using platform::Point, platform::Rect, platform::shared;

constexpr int64_t pageUnits = 1440; // in an inch
constexpr int64_t points = 72;
constexpr int64_t percent = 100;

int limited(int64_t coordinate) {
    return static_cast<int>(std::clamp<int64_t>(coordinate, INT16_MIN, INT16_MAX));
}

// The quotient after half the divisor was added with a given sign. Nothing can be converted without a device
// or at a scale of 0: that gives 0.
int64_t quotient(int64_t number, int64_t half, int64_t divisor, int sign) {
    // Division cuts towards zero, so half must carry the number's sign for negative lengths to
    // round like positive ones: -8 units at 96 per inch give (-768 - 720) / 1440 = -1.
    return divisor ? (number + (sign < 0 ? -half : half)) / divisor : 0;
}

int plainToPixels(int length, int resolution) {
    return limited(quotient(int64_t{length} * resolution, pageUnits / 2, pageUnits, length));
}
int plainToPage(int length, int resolution) {
    return limited(quotient(length * pageUnits, 0, resolution, length));
}
int scaledToPixels(int length, int resolution, int64_t units = pageUnits) {
    const int64_t scaled = int64_t{length} * resolution * shared<Metrics>().scale / percent;
    return limited(quotient(scaled, units / 2, units, length));
}
// The sign of the rounding is that of the coordinate before the offset was taken off.
int scaledToPage(int64_t length, int resolution, int sign, int64_t units = pageUnits) {
    // A scale of 0 ends in this division and a resolution of 0 in the next, so both give 0.
    const int64_t scaled = quotient(length * units * percent, 0, shared<Metrics>().scale, sign);
    return limited(quotient(scaled, resolution / 2, resolution, sign));
}

} // namespace

platform::DeviceContext SETCONVERSIONDC(platform::DeviceContext device) {
    Metrics &metrics = shared<Metrics>();
    const platform::DeviceContext before = metrics.device;
    if (device) {
        metrics.device = device;
        metrics.pixelsPerInch = {platform::GetDeviceCaps(device, platform::LOGPIXELSX),
                                 platform::GetDeviceCaps(device, platform::LOGPIXELSY)};
    }
    return before;
}

// Without a device the former one and its resolution stay, but offset, scale and printing are
// replaced all the same.
void INITMETRICS(platform::DeviceContext device, Point offset, int scale, bool printing) {
    SETCONVERSIONDC(device);
    Metrics &metrics = shared<Metrics>();
    metrics.offset = offset;
    metrics.scale = scale;
    metrics.printing = printing;
}

Metrics GETGDIMETRICS() {
    return shared<Metrics>();
}
void RESTOREGDIMETRICS(const Metrics &metrics) {
    shared<Metrics>() = metrics;
}
platform::Size GETPPIXY() {
    return shared<Metrics>().pixelsPerInch;
}
int GETGDISCALE() {
    return shared<Metrics>().scale;
}

int PXTTOCXT(int x) {
    const Metrics &metrics = shared<Metrics>();
    return metrics.printing ? PXTTOPPXT(x) : plainToPixels(x, metrics.pixelsPerInch.width);
}
int PYTTOCYT(int y) {
    const Metrics &metrics = shared<Metrics>();
    return metrics.printing ? PYTTOPPYT(y) : plainToPixels(y, metrics.pixelsPerInch.height);
}
int CXTTOPXT(int x) {
    const Metrics &metrics = shared<Metrics>();
    return metrics.printing ? PPXTTOPXT(x) : plainToPage(x, metrics.pixelsPerInch.width);
}
int CYTTOPYT(int y) {
    const Metrics &metrics = shared<Metrics>();
    return metrics.printing ? PPYTTOPYT(y) : plainToPage(y, metrics.pixelsPerInch.height);
}

// The offset is in pixels and comes after scaling: 1440 units at 300 per inch, 50 percent and
// offset 10 give 150 + 10 = 160.
int PXTTOPPXT(int x) {
    return limited(FMPXTTOCXT(x) + shared<Metrics>().offset.x);
}
int PYTTOPPYT(int y) {
    return limited(FMPYTTOCYT(y) + shared<Metrics>().offset.y);
}
int PPXTTOPXT(int x) {
    const Metrics &metrics = shared<Metrics>();
    // Pixel 5 under an offset of 10 is -5 but rounds with the sign of 5: at 300 per inch and 50
    // percent, (-14400 + 150) / 300 is -47, not -48.
    return scaledToPage(int64_t{x} - metrics.offset.x, metrics.pixelsPerInch.width, x);
}
int PPYTTOPYT(int y) {
    const Metrics &metrics = shared<Metrics>();
    return scaledToPage(int64_t{y} - metrics.offset.y, metrics.pixelsPerInch.height, y);
}

int FMPXTTOCXT(int width) {
    return scaledToPixels(width, GETPPIXY().width);
}
int FMPYTTOCYT(int height) {
    return scaledToPixels(height, GETPPIXY().height);
}
int FMCXTTOPXT(int width) {
    return scaledToPage(width, GETPPIXY().width, width);
}
int FMCYTTOPYT(int height) {
    return scaledToPage(height, GETPPIXY().height, height);
}
int TYTTOCYT(int height) {
    return scaledToPixels(height, GETPPIXY().height, points);
}
int CYTTOTYT(int pixels) {
    return scaledToPage(pixels, GETPPIXY().height, pixels, points);
}

Point PAGETOCLIENT(Point page, Point origin, int factor) {
    return {(PXTTOCXT(page.x) - origin.x) * factor, (PYTTOCYT(page.y) - origin.y) * factor};
}
Point CLIENTTOPAGE(Point client, Point origin, int factor) {
    // A factor of 0 would divide by zero below; PAGETOCLIENT only multiplies and takes it as it
    // is.
    factor = std::max(factor, 1);
    return {CXTTOPXT(client.x / factor + origin.x), CYTTOPYT(client.y / factor + origin.y)};
}

// ---- Geometry ----

namespace {

constexpr int quarterTurn = fullTurn / 4;

} // namespace

void ORIENTRECT(Rect &rect) {
    if (rect.right < rect.left) std::swap(rect.left, rect.right);
    if (rect.bottom < rect.top) std::swap(rect.top, rect.bottom);
}

// atan2 answers negative angles for the lower half; a full turn is added, so (-1, 0) gives 34559.
// y counts upwards, so device coordinates need it negated.
int GDIATAN2(int y, int x) {
    // These constants lie a little below the exact ones: a quarter turn comes out as 11,519.
    double angle = std::atan2(y, x);
    if (angle < 0) angle += 6.283185307;
    return static_cast<int>(angle * 57.29577950560105 * 128.0);
}

Point GDIELLIPSEPOINTFROMANGLE(Point centre, int xRadius, int yRadius, int angle) {
    // A remainder keeps its sign in C++, hence the full turn in between: -11520 becomes 34560.
    angle = (angle % fullTurn + fullTurn) % fullTurn;
    const bool above = angle < 2 * quarterTurn, right = angle < quarterTurn || angle >= 3 * quarterTurn;
    if (xRadius == 0) return {centre.x, centre.y + (above ? -yRadius : yRadius)};
    if (yRadius == 0) return {centre.x + (right ? xRadius : -xRadius), centre.y};

    const double a = xRadius - 0.5, b = yRadius - 0.5;
    const double radians = angle * 0.017453292522222223 * 0.0078125;
    // Near the right end the tangent is small and x is found first, elsewhere y.
    if (angle <= 1 || angle >= 7 * fullTurn / 8) {
        const double slope = std::tan(radians);
        const double x = std::sqrt(a * a * (b * b / (slope * slope * a * a + b * b)));
        return {centre.x + static_cast<int>(x), centre.y + static_cast<int>(x * -slope)};
    }
    // With the quarter turn added this is the cotangent, x per y, which stays small where the
    // tangent grows without bound.
    const double slope = -std::tan(radians + 1.570796327);
    const double y = std::sqrt(a * a * (b * b / (slope * slope * b * b + a * a)));
    return {centre.x + static_cast<int>(above ? slope * y : -slope * y),
            centre.y + static_cast<int>(above ? -y : y)};
}

std::vector<Point> COMPUTEPOLYPOINTS(Point centre, Point first, int count) {
    // A count below 1 still gives one corner, and corner 0 stays exactly the given point, as the
    // loop starts at 1.
    std::vector<Point> corners(static_cast<size_t>(std::max(count, 1)), first);
    if (first == centre) return corners;
    const double dx = first.x - centre.x, dy = first.y - centre.y;
    // The angle counts from the y axis, dx being the first argument, so x takes the sine below and
    // y the cosine.
    const double radius = std::sqrt(dx * dx + dy * dy), start = std::atan2(dx, dy);
    for (int i = 1; i < count; ++i) {
        const double angle = i * 6.2831853072 / count + start;
        corners[static_cast<size_t>(i)] = {centre.x + static_cast<int>(std::sin(angle) * radius),
                                           centre.y + static_cast<int>(radius * std::cos(angle))};
    }
    return corners;
}

bool PTONLINE(Point end1, Point end2, Point point, int width) {
    const int reach = width / 2;
    const auto within = [reach](int64_t value, int64_t a, int64_t b) {
        return value >= std::min(a, b) - reach && value <= std::max(a, b) + reach;
    };
    if (!within(point.x, end1.x, end2.x) || !within(point.y, end1.y, end2.y)) return false;
    // For level and upright lines the widened box is the whole answer, and leaving here keeps 0
    // out of the divisors below.
    if (end1.x == end2.x || end1.y == end2.y) return true;
    const int64_t dx = end1.x - end2.x, dy = end1.y - end2.y;
    // Nearness is measured across or down, and one suffices: for (50, 27) and a line from (0, 0)
    // to (100, 50), x would be 54, beyond a reach of 3, but y 25 is near.
    const int64_t lineX = end1.x + dx * (point.y - end1.y) / dy;
    const int64_t lineY = end1.y + dy * (point.x - end1.x) / dx;
    return within(point.x, lineX, lineX) || within(point.y, lineY, lineY);
}

} // namespace utilities
