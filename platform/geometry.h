// Points and rectangles in whole units. Rectangles are half-open: left and top belong to them, right and
// bottom do not. Coordinates are 32 bits wide here; scripts and stored records hold 16.
#pragma once

#include <algorithm>
#include <climits>

namespace platform {

// Scripts may give any numbers: what would lie beyond 32 bits stays at their border.
constexpr int sumOf(int a, int b) {
    int sum = 0;
    return !__builtin_add_overflow(a, b, &sum) ? sum : a < 0 ? INT_MIN : INT_MAX;
}
constexpr int differenceOf(int a, int b) {
    int difference = 0;
    return !__builtin_sub_overflow(a, b, &difference) ? difference : a < 0 ? INT_MIN : INT_MAX;
}

struct Point {
    int x = 0, y = 0;
    friend constexpr bool operator==(const Point &, const Point &) = default;
    friend constexpr Point operator+(Point a, Point b) { return {sumOf(a.x, b.x), sumOf(a.y, b.y)}; }
    friend constexpr Point operator-(Point a, Point b) {
        return {differenceOf(a.x, b.x), differenceOf(a.y, b.y)};
    }
};

struct Size {
    int width = 0, height = 0;
    friend constexpr bool operator==(const Size &, const Size &) = default;
};

struct Rect {
    int left = 0, top = 0, right = 0, bottom = 0;
    constexpr int width() const { return differenceOf(right, left); }
    constexpr int height() const { return differenceOf(bottom, top); }
    constexpr Point topLeft() const { return {left, top}; }
    constexpr Size size() const { return {width(), height()}; }
    friend constexpr bool operator==(const Rect &, const Rect &) = default;
};

constexpr void SetRect(Rect &out, int left, int top, int right, int bottom) {
    out = {left, top, right, bottom};
}
constexpr void SetRectEmpty(Rect &out) {
    out = {};
}
constexpr bool EqualRect(const Rect &a, const Rect &b) {
    return a == b;
}
constexpr bool IsRectEmpty(const Rect &r) {
    return r.right <= r.left || r.bottom <= r.top;
}
constexpr bool PtInRect(const Rect &r, Point p) {
    return p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}
constexpr void OffsetRect(Rect &r, int dx, int dy) {
    r = {sumOf(r.left, dx), sumOf(r.top, dy), sumOf(r.right, dx), sumOf(r.bottom, dy)};
}
// Negative values may turn a rectangle inside out; it is left so.
constexpr void InflateRect(Rect &r, int dx, int dy) {
    r = {differenceOf(r.left, dx), differenceOf(r.top, dy), sumOf(r.right, dx), sumOf(r.bottom, dy)};
}

// In these three, out may be a or b. False: nothing is left, and out is all 0.
constexpr bool IntersectRect(Rect &out, const Rect &a, const Rect &b) {
    const Rect common{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                      std::min(a.bottom, b.bottom)};
    out = IsRectEmpty(common) || IsRectEmpty(a) || IsRectEmpty(b) ? Rect{} : common;
    return !IsRectEmpty(out);
}
// An empty rectangle is ignored.
constexpr bool UnionRect(Rect &out, const Rect &a, const Rect &b) {
    if (IsRectEmpty(a) && IsRectEmpty(b))
        out = {};
    else if (IsRectEmpty(a))
        out = Rect(b);
    else if (IsRectEmpty(b))
        out = Rect(a);
    else
        out = {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
               std::max(a.bottom, b.bottom)};
    return !IsRectEmpty(out);
}
// Cuts b off a only where b covers a fully in one direction, so that a rectangle is left; else out = a.
bool SubtractRect(Rect &out, const Rect &a, const Rect &b);

} // namespace platform
