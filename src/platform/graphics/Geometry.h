#pragma once

#include <algorithm>

// Positions and areas in pixels; y grows downwards.
namespace platform {

struct Point {
    int x = 0;
    int y = 0;

    constexpr Point operator+(Point other) const { return {x + other.x, y + other.y}; }
    constexpr Point operator-(Point other) const { return {x - other.x, y - other.y}; }
    constexpr bool operator==(const Point&) const = default;
};

struct Size {
    int width = 0;
    int height = 0;

    constexpr bool IsEmpty() const { return width <= 0 || height <= 0; }
    constexpr bool operator==(const Size&) const = default;
};

// One distance for each side of a rectangle.
struct Insets {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    static constexpr Insets All(int n) { return {n, n, n, n}; }
    constexpr int Horizontal() const { return left + right; }
    constexpr int Vertical() const { return top + bottom; }
    constexpr bool operator==(const Insets&) const = default;
};

// Right() and Bottom() are the first column and row outside.
struct Rect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    static constexpr Rect FromEdges(int left, int top, int right, int bottom) {
        return {left, top, right - left, bottom - top};
    }
    static constexpr Rect At(Point origin, Size size) { return {origin.x, origin.y, size.width, size.height}; }
    static constexpr Rect Of(Size size) { return At({}, size); }

    constexpr int Right() const { return x + width; }
    constexpr int Bottom() const { return y + height; }
    constexpr Point Origin() const { return {x, y}; }
    constexpr Point Centre() const { return {x + width / 2, y + height / 2}; }
    constexpr Size GetSize() const { return {width, height}; }
    constexpr bool IsEmpty() const { return width <= 0 || height <= 0; }

    constexpr bool Contains(Point p) const { return p.x >= x && p.x < Right() && p.y >= y && p.y < Bottom(); }
    constexpr bool Contains(const Rect& r) const {
        return r.x >= x && r.y >= y && r.Right() <= Right() && r.Bottom() <= Bottom();
    }

    constexpr Rect Moved(Point by) const { return {x + by.x, y + by.y, width, height}; }
    constexpr Rect Shrunk(const Insets& by) const {
        return {x + by.left, y + by.top, width - by.Horizontal(), height - by.Vertical()};
    }
    constexpr Rect Grown(const Insets& by) const { return Shrunk({-by.left, -by.top, -by.right, -by.bottom}); }

    // All zero when the two do not meet.
    constexpr Rect Intersection(const Rect& other) const {
        const Rect common = FromEdges(std::max(x, other.x), std::max(y, other.y), std::min(Right(), other.Right()),
                                      std::min(Bottom(), other.Bottom()));
        return common.IsEmpty() ? Rect{} : common;
    }
    // The smallest rectangle around both; an empty one does not count.
    constexpr Rect Union(const Rect& other) const {
        if (IsEmpty()) return other;
        if (other.IsEmpty()) return *this;
        return FromEdges(std::min(x, other.x), std::min(y, other.y), std::max(Right(), other.Right()),
                         std::max(Bottom(), other.Bottom()));
    }

    constexpr bool operator==(const Rect&) const = default;
};

}  // namespace platform
