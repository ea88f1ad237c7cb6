#include "nfgpio/outputs/NfGpoDest.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfgpio/base/NamedRows.h"
#include "nfgpio/inputs/NfGpiItem.h"

namespace nfgpio {
namespace {

// From 0 on they are alarms.
enum Source : int { kHoldLow = -1, kHalfHz = -3, kQuarterHz = -4, kLogicalEcho = -10, kPhysicalEcho = -11 };

constexpr NfChoiceRow kFixedSources[] = {
    {"Hold Low", kHoldLow, "hold_low"},
    {"Logical GPI Echo|Logical GPI|Log GPI", kLogicalEcho, "echo_gpi_logic"},
    {"Physical GPI Echo|Physical GPI|Phys GPI|Phy GPI", kPhysicalEcho, "echo_gpi_phys"},
    {"Half Hz", kHalfHz, "flash_half_hz"},
    {"Quarter Hz|0.25 Hz", kQuarterHz, "flash_quarter_hz"}};

// The names count edges, not periods: "Half Hz" changes its level every two seconds.
constexpr uint32_t kHalfHzPhaseMs = 2000, kQuarterHzPhaseMs = 4000;

constexpr NfRow kLabel = TextRow("{name}_title", "", nfstring, "gpo_title", NfFlag::BreakBefore);
constexpr NfRow kSource = SelectorRow("{name}_src", "", "gpo_src");
constexpr NfRow kInvert = {.key = "{name}_invert", .title = "Invert", .control = nftoggle, .helpId = "gpo_invert"};

}  // namespace

void CNfGpoDest::CreateParameters(CNfBuilder& builder, const CNfGpiItem* echo, CNfParameterCallback* owner) {
    const auto add = [&](const NfRow& row) {
        return builder.AddParameter(MakeNamed(row, title.GetIdentifier(), owner));
    };
    echo_ = echo;
    label_ = add(kLabel);
    label_->title = title;
    label_->SetQuiet("OK");

    source_ = add(kSource);
    source_->minValue = -100;
    for (const NfChoiceRow& row : kFixedSources) {
        const bool isEcho = row.value == kLogicalEcho || row.value == kPhysicalEcho;
        if (echo || !isEcho) source_->AddMultistringItem(MakeTitle(row.titles), row.value, row.identifier);
    }
    source_->SetQuiet(kHoldLow);
    invert_ = add(kInvert);
}

void CNfGpoDest::OfferSources(std::span<const CNfGpoSrc> sources) {
    for (const CNfGpoSrc& source : sources) source_->AddMultistringItem(source.item);
    source_->RefreshAfterListChange(nullptr);
}

bool CNfGpoDest::UpdateOutput(std::span<const CNfGpoSrc> sources, platform::TickMs now) {
    const int level = GetSourceState(sources, now) != (invert_->GetValue() != 0);
    if (level_.exchange(level) == level) return false;
    label_->SetText(level ? "HI" : "LO");
    return true;
}

bool CNfGpoDest::GetSourceState(std::span<const CNfGpoSrc> sources, platform::TickMs now) const {
    switch (const int source = source_->GetValue()) {
        case kHalfHz:
            return now / kHalfHzPhaseMs % 2 == 0;
        case kQuarterHz:
            return now / kQuarterHzPhaseMs % 2 == 0;
        case kLogicalEcho:
            return echo_ && echo_->GetLogicalState();
        case kPhysicalEcho:
            return echo_ && echo_->GetPhysicalState();
        default:
            return source >= 0 && source < std::ssize(sources) && sources[source].alarm->GetValue() != 0;
    }
}

}  // namespace nfgpio
