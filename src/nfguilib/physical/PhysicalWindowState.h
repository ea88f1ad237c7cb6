#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "nfguilib/physical/PhysicalWindowParams.h"

namespace nfgui {

// What a window remembers from one run to the next.
struct PhysicalWindowState {
    using Bytes = std::array<uint8_t, 108>;

    // As it is stored; a record of a later version may hold any other number.
    enum class Placement : uint8_t {
        Normal = 0,
        Minimised = 1,
        Maximised = 2,
        DockedLeft = 101,
        DockedTop = 102,
        DockedRight = 103,
        DockedBottom = 104,
    };

    Rect rect;  // where it is, or goes back to
    Size dockedSize;
    Placement placement = Placement::Normal;
    bool isHidden = false;
    bool isMouseBlocked = false;
    bool topmostWhenDocked = false;
    bool wantsTaskbarButton = false;
    MaximiseMode mode = MaximiseMode::None;  // how it is maximised, or will be after it was minimised
    TopmostLevel topmostLevel = TopmostLevel::Normal;
    std::array<int32_t, 2> userValues{};

    bool IsValid() const;  // has a size that a window can have
    ScreenEdge GetDockEdge() const;
    void SetDockEdge(ScreenEdge edge);

    Bytes Encode() const;
    static std::optional<PhysicalWindowState> Decode(const Bytes& bytes);

    // In the settings or the file that the parameters name. None when there is none or it is damaged.
    static std::optional<PhysicalWindowState> Load(const CPhysicalWindowParams& params);
    void Store(const CPhysicalWindowParams& params) const;

    bool operator==(const PhysicalWindowState&) const = default;
};

}  // namespace nfgui
