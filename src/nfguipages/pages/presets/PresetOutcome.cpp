#include "nfguipages/pages/presets/PresetOutcome.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

constexpr int kAnswerLimitMs = 3000;
constexpr TextColour kUserColour = 0x80FFFF;
constexpr TextColour kProtectedColour = 0x6DFF70;
constexpr TextColour kDeniedColour = 0x4040FF;

bool IsSamePreset(const std::string& name, const std::string& other) {
    return EqualNoCase(MakeSafeFileName(name), MakeSafeFileName(other));
}

}  // namespace

std::string GetCurrentPresetName(const CNfCoreDescriptor& core) {
    std::string name = core.presetName->GetValueText();
    SetPresetNameModifiedMark(name, false);
    return name;
}

std::optional<CNfPresetEntry> FindPresetEntry(CNfCoreDescriptor& core, const std::string& name) {
    for (const CNfPresetEntry& entry : core.GetPresetList()) {
        if (IsSamePreset(entry.name, name)) return entry;
    }
    return std::nullopt;
}

TextColour GetUserPresetColour(const CNfPresetEntry& entry) {
    return entry.isProtected ? kProtectedColour : entry.accessDenied ? kDeniedColour : kUserColour;
}

CPresetOutcome::CPresetOutcome()
    : nameWatch_([this](CNfParameter& name, int kind) { OnNameNotice(name, kind); }, "CPresetOutcome"),
      coreWatch_([this](int) {
          if (isDone_()) Finish(Result::Done);
      }) {
    limit_.SetHandler(this);
}

void CPresetOutcome::AwaitSaved(CNfCoreDescriptor& core, const std::string& name, Handler handler) {
    const auto isSaved = [&core, name] {
        return FindPresetEntry(core, name) && IsSamePreset(core.presetName->GetValueText(), name);
    };
    Await(core, isSaved, std::move(handler));
}

void CPresetOutcome::AwaitDeleted(CNfCoreDescriptor& core, const std::string& name, Handler handler) {
    const auto isDeleted = [&core, name] {  // another one may differ only in case
        return std::ranges::count(core.GetPresetList(), name, &CNfPresetEntry::name) == 0;
    };
    Await(core, isDeleted, std::move(handler));
}

void CPresetOutcome::Await(CNfCoreDescriptor& core, std::function<bool()> isDone, Handler handler) {
    isDone_ = std::move(isDone);
    handler_ = std::move(handler);
    nameWatch_.Watch(core.presetName);
    coreWatch_.Watch(&core);
    limit_.Start(kAnswerLimitMs);
}

void CPresetOutcome::OnNameNotice(const CNfParameter& name, int kind) {
    if (!IsValueChange(kind)) return;
    if (name.GetValueText().starts_with(kNfPresetNotSaved)) return Finish(Result::Failed);
    if (isDone_()) Finish(Result::Done);
}

void CPresetOutcome::OnGuiTimer(CGuiTimer* /*timer*/) {
    Finish(isDone_() ? Result::Done : Result::NoAnswer);
}

void CPresetOutcome::Finish(Result result) {
    limit_.Stop();
    nameWatch_.Stop();
    coreWatch_.Watch(nullptr);
    std::exchange(handler_, nullptr)(result);
}

}  // namespace nfgui
