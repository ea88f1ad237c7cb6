#include "nfguilib/physical/PhysicalWindowState.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

using Bytes = PhysicalWindowState::Bytes;

// The record is a row of 32-bit words, little-endian; those after the last are 0.
enum Word : size_t { kSize, kTag, kLeft, kTop, kRight, kBottom, kDockedWidth, kDockedHeight, kFlags, kUser1, kUser2 };

constexpr int32_t kTagValue = 0x73747576;  // "vuts"
constexpr int kMaxSidePixels = 4096;
constexpr int kMaxCoordinate = 1 << 24;  // sums of coordinates stay far from overflowing
constexpr int kFirstDockedPlacement = 100;

// Above the placement, which is the low byte.
enum Flag : uint32_t {
    kHidden = 0x80000000,
    kMouseBlocked = 0x40000000,
    kMaximiseAfterMinimised = 0x20000000,
    kTopmostWhenDocked = 0x10000000,
    kTaskbarButton = 0x08000000,
    kTopmost = 0x04000000,
    kKeptOnTop = 0x02000000,
    kWholeMonitorAfterMinimised = 0x01000000,
    kWholeMonitor = 0x00800000,
};

void PutWord(Bytes& bytes, Word word, uint32_t value) {
    for (size_t i = 0; i < 4; ++i) bytes[word * 4 + i] = static_cast<uint8_t>(value >> 8 * i);
}

int32_t GetWord(const Bytes& bytes, Word word) {
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i) value |= uint32_t{bytes[word * 4 + i]} << 8 * i;
    return static_cast<int32_t>(value);
}

// In a profile file the record's bytes are followed by their sum.
std::string ToProfileText(const Bytes& bytes) {
    std::string text;
    for (const uint8_t byte : bytes) text += FormatString("%02X", byte);
    return text + FormatString("%02X", std::accumulate(bytes.begin(), bytes.end(), 0) & 0xFF);
}

bool FromProfileText(const std::string& text, Bytes& bytes) {
    if (text.size() != 2 * (bytes.size() + 1)) return false;
    if (std::ranges::any_of(text, [](char digit) { return HexDigit(digit) < 0; })) return false;
    const auto byteAt = [&](size_t index) { return static_cast<uint8_t>(HexToInt(text.substr(2 * index, 2))); };
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = byteAt(i);
    return static_cast<uint8_t>(std::accumulate(bytes.begin(), bytes.end(), 0)) == byteAt(bytes.size());
}

}  // namespace

bool PhysicalWindowState::IsValid() const {
    return !rect.IsEmpty() && rect.width <= kMaxSidePixels && rect.height <= kMaxSidePixels;
}

ScreenEdge PhysicalWindowState::GetDockEdge() const {
    if (placement < Placement::DockedLeft || placement > Placement::DockedBottom) return ScreenEdge::None;
    return static_cast<ScreenEdge>(static_cast<int>(placement) - kFirstDockedPlacement);
}

void PhysicalWindowState::SetDockEdge(ScreenEdge edge) {
    if (edge != ScreenEdge::None) placement = static_cast<Placement>(kFirstDockedPlacement + static_cast<int>(edge));
}

Bytes PhysicalWindowState::Encode() const {
    const auto flag = [](bool isSet, Flag bit) { return isSet ? bit : 0u; };
    const bool fillsMonitor = mode == MaximiseMode::WholeMonitor;
    const uint32_t flags =
        static_cast<uint32_t>(placement) | flag(isHidden, kHidden) | flag(isMouseBlocked, kMouseBlocked) |
        flag(topmostWhenDocked, kTopmostWhenDocked) | flag(wantsTaskbarButton, kTaskbarButton) |
        flag(placement == Placement::Maximised && fillsMonitor, kWholeMonitor) |
        flag(mode != MaximiseMode::None, kMaximiseAfterMinimised) | flag(fillsMonitor, kWholeMonitorAfterMinimised) |
        flag(topmostLevel != TopmostLevel::Normal, kTopmost) |
        flag(topmostLevel == TopmostLevel::KeptOnTop, kKeptOnTop);
    Bytes bytes{};
    PutWord(bytes, kSize, bytes.size());
    PutWord(bytes, kTag, kTagValue);
    PutWord(bytes, kLeft, rect.x);
    PutWord(bytes, kTop, rect.y);
    PutWord(bytes, kRight, rect.Right());
    PutWord(bytes, kBottom, rect.Bottom());
    PutWord(bytes, kDockedWidth, dockedSize.width);
    PutWord(bytes, kDockedHeight, dockedSize.height);
    PutWord(bytes, kFlags, flags);
    PutWord(bytes, kUser1, userValues[0]);
    PutWord(bytes, kUser2, userValues[1]);
    return bytes;
}

std::optional<PhysicalWindowState> PhysicalWindowState::Decode(const Bytes& bytes) {
    if (GetWord(bytes, kTag) != kTagValue) return {};
    const auto coordinate = [&](Word word) {
        return std::clamp(GetWord(bytes, word), -kMaxCoordinate, kMaxCoordinate);
    };
    const auto side = [&](Word word) { return std::clamp(GetWord(bytes, word), 1, kMaxSidePixels); };
    const auto flags = static_cast<uint32_t>(GetWord(bytes, kFlags));
    const auto state = static_cast<Placement>(flags & 0xFF);
    const bool isMaximised = state == Placement::Maximised;
    const bool fillsMonitor = flags & (isMaximised ? kWholeMonitor : kWholeMonitorAfterMinimised);
    return PhysicalWindowState{
        .rect = Rect::FromEdges(coordinate(kLeft), coordinate(kTop), coordinate(kRight), coordinate(kBottom)),
        .dockedSize = {side(kDockedWidth), side(kDockedHeight)},
        .placement = state,
        .isHidden = (flags & kHidden) != 0,
        .isMouseBlocked = (flags & kMouseBlocked) != 0,
        .topmostWhenDocked = (flags & kTopmostWhenDocked) != 0,
        .wantsTaskbarButton = (flags & kTaskbarButton) != 0,
        .mode = !isMaximised && !(flags & kMaximiseAfterMinimised) ? MaximiseMode::None
                : fillsMonitor                                     ? MaximiseMode::WholeMonitor
                                                                   : MaximiseMode::WorkArea,
        .topmostLevel = flags & kKeptOnTop ? TopmostLevel::KeptOnTop
                        : flags & kTopmost ? TopmostLevel::Topmost
                                           : TopmostLevel::Normal,
        .userValues = {GetWord(bytes, kUser1), GetWord(bytes, kUser2)},
    };
}

std::optional<PhysicalWindowState> PhysicalWindowState::Load(const CPhysicalWindowParams& params) {
    Bytes bytes;
    if (params.stateStore) {
        auto* section = params.stateStore->FindSection(params.stateSection.c_str());
        const auto* item = section ? section->FindItem(params.stateKey.c_str()) : nullptr;
        if (!CVirtualPreset_item::GetBinary(item, bytes.data(), bytes.size())) return {};
    } else if (!FromProfileText(ReadProfileString(params.stateFile, params.stateSection, params.stateKey, ""), bytes)) {
        return {};
    }
    return Decode(bytes);
}

void PhysicalWindowState::Store(const CPhysicalWindowParams& params) const {
    const Bytes bytes = Encode();
    if (params.stateStore) {
        auto* section = params.stateStore->FindOrAddSection(params.stateSection.c_str());
        auto* item = section->FindOrAddItem(params.stateKey.c_str());
        CVirtualPreset_item::SetBinary(item, bytes.data(), bytes.size());
    } else if (!WriteProfileString(params.stateFile, params.stateSection, params.stateKey,
                                   ToProfileText(bytes).c_str())) {
        DebugPrintf("Cannot save the window's place in \"%s\"\n", params.stateFile.c_str());
    }
}

}  // namespace nfgui
