// Handles: typed numbers from 1 to 65,535 that name things of the machine. 0 is "none".
//
// A handle owns nothing and may be stale: every call looks it up in its table and fails politely when nothing
// is there. Scripts and stored records see the plain number.
#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>

namespace platform {

template<class Kind>
class Handle {
public:
    constexpr Handle() = default;
    constexpr explicit Handle(uint16_t number) : number_(number) {}
    // A pen is a drawing object: handles convert the way their kinds derive.
    template<class Other>
    requires(!std::is_same_v<Other, Kind> &&
             std::is_base_of_v<Kind, Other>) constexpr Handle(Handle<Other> other)
        : number_(other.number()) {}

    constexpr uint16_t number() const { return number_; }
    constexpr explicit operator bool() const { return number_ != 0; }
    friend constexpr auto operator<=>(Handle, Handle) = default;

private:
    uint16_t number_ = 0;
};

struct WindowKind {};
struct MenuKind {};
struct ContextKind {};
struct DrawingObjectKind {};
struct PenKind : DrawingObjectKind {};
struct BrushKind : DrawingObjectKind {};
struct FontKind : DrawingObjectKind {};
struct BitmapKind : DrawingObjectKind {};
struct RegionKind : DrawingObjectKind {};
struct PaletteKind : DrawingObjectKind {};
struct MetafileKind {};
struct ImageKind {};
struct CursorKind : ImageKind {};
struct IconKind : ImageKind {};
struct BlockKind {};
struct ModuleKind {};
struct TaskKind {};
struct HookKind {};

using Window = Handle<WindowKind>;
using Menu = Handle<MenuKind>;
using DeviceContext = Handle<ContextKind>;
using DrawingObject = Handle<DrawingObjectKind>;
using Pen = Handle<PenKind>;
using Brush = Handle<BrushKind>;
using Font = Handle<FontKind>;
using Bitmap = Handle<BitmapKind>;
using Region = Handle<RegionKind>;
using Palette = Handle<PaletteKind>;
using Metafile = Handle<MetafileKind>;
using Cursor = Handle<CursorKind>;
using Icon = Handle<IconKind>;
using Block = Handle<BlockKind>;   // a global memory block
using Module = Handle<ModuleKind>; // a library, or the instance of a program
using Task = Handle<TaskKind>;
using Hook = Handle<HookKind>;

} // namespace platform

template<class Kind>
struct std::hash<platform::Handle<Kind>> {
    size_t operator()(platform::Handle<Kind> handle) const noexcept { return handle.number(); }
};
