#pragma once

#include <array>
#include <optional>

#include "nfguilib/physical/PhysicalWindowState.h"

namespace nfgui {

class CWindowCore;

// Saves a window's state and puts it back, if its parameters ask for that.
class CStateKeeper {
public:
    explicit CStateKeeper(CWindowCore& core) : core_(core) {}

    std::optional<PhysicalWindowState> Read();
    void ReadOnce();
    std::optional<Rect> GetSavedRect() const;  // where a window that was in its normal state is to open
    void ApplyAtOpening();
    bool Apply(const PhysicalWindowState& state);

    PhysicalWindowState Build() const;
    void Save();
    void SaveWhenSettled();
    void SetDirty();

    void SetUserValue(size_t index, int32_t value);
    int32_t GetUserValue(size_t index) const { return userValues_[index]; }

private:
    bool IsOn() const;
    Rect WithAllowedSize(const Rect& saved) const;
    void ApplyPlacement(const PhysicalWindowState& state);

    CWindowCore& core_;
    bool wasRead_ = false;
    std::optional<PhysicalWindowState> saved_;
    std::optional<platform::TickMs> changeTick_;  // of the last change that is not saved
    std::array<int32_t, 2> userValues_{};
};

}  // namespace nfgui
