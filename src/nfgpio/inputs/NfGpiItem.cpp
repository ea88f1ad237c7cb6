#include "nfgpio/inputs/NfGpiItem.h"

#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfgpio/base/GpioWorker.h"
#include "nfgpio/base/NamedRows.h"

namespace nfgpio {
namespace {

constexpr NfRow kTitle =
    TextRow("gpi_{name}_title", "GPI Function {name}|GPI Func {name}|GPI {name}", nfint, "gpi_title");
constexpr NfRow kFunction = SelectorRow("gpi_{name}_action_sel", "Function|Func", "gpio_function");
constexpr NfRow kStates[] = {SelectorRow("gpi_{name}_state0", "LO|L", "gpi_state", INT32_MAX),
                             SelectorRow("gpi_{name}_state1", "HI|H", "gpi_state", INT32_MAX)};
constexpr const char* kLatchedStateTitles[] = {"A", "B"};
constexpr NfRow kLatch = {.key = "gpi_{name}_latch", .title = "Latch", .control = nftoggle, .helpId = "gpi_latch"};
constexpr NfRow kInvert = {.key = "gpi_{name}_trig", .title = "Invert", .control = nftoggle, .helpId = "gpi_invert"};
constexpr NfRow kStatus = TextRow("gpi_{name}_status", "", nfint, "gpi_status", NfFlag::BreakAfter);

}  // namespace

// --- Tree ---

void CNfGpiItem::SetDefaultTitles(int index) {
    if (name.empty()) name = static_cast<char>('A' + index);
    if (title.IsEmpty()) title = MakeTitle(("GPI " + name + "|G" + name).c_str());
}

void CNfGpiItem::CreateParameters(CNfBuilder& builder, CGpioWorker& worker, CNfParameter& gpiEnable) {
    const auto add = [&](const NfRow& row) {
        auto parameter = MakeNamed(row, name, this);
        parameter->Set(NfFlag::Visible, isVisible);
        return builder.AddParameter(std::move(parameter));
    };
    const auto grayWhileEnabled = [&gpiEnable](CNfParameter* parameter) -> CNfParameter& {
        parameter->AddAutoGrayCondition(NfGray::NotEqual, &gpiEnable, 0);
        return *parameter;
    };
    worker_ = &worker;
    for (CNfParameter* const extra : extraBefore) builder.AddParameter(*extra);
    add(kTitle)->title.first.CopyIfNotEmpty(functionTitle);
    selectors.SetFunctionSelector(grayWhileEnabled(add(kFunction)));
    for (const NfRow& row : kStates) selectors.AddStateSelector(grayWhileEnabled(add(row)));
    if (isLatchAvailable) latch_ = &grayWhileEnabled(CreateLatch(builder));
    invert_ = add(kInvert);
    status_ = add(kStatus);
    for (CNfParameter* const extra : extraAfter) builder.AddParameter(*extra);
}

CNfParameter* CNfGpiItem::CreateLatch(CNfBuilder& builder) {
    auto latch = MakeNamed(kLatch, name, this);
    latch->SetQuiet(latchDefault || isLatchForced);
    latch->Set(NfFlag::NoSave | NfFlag::NoLoad, isLatchForced);
    latch->Set(NfFlag::Visible, !isLatchForced);
    return builder.AddParameter(std::move(latch));
}

void CNfGpiItem::Start(bool isEnabled) {
    TakeAsItIs();
    SetEnabled(isEnabled);
    if (isEnabled) UpdateLogicalState();
    UpdateStateTitles();
    UpdateStatus();
}

void CNfGpiItem::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || (!IsValueChange(kind) && kind != NfKind::ListChanged)) return;
    isStatusStale_ = true;
    worker_->Wake();
    if (parameter != invert_ && parameter != latch_) return;
    worker_->Post([this] {
        physical_ = ReadPhysicalState();  // a change of these settings is no released button
        EvaluateInput();
        UpdateStateTitles();
    });
}

// --- States ---

void CNfGpiItem::SetLevel(bool level) {
    const bool hasMoved = std::exchange(level_, level) != level;
    const bool isFirst = !std::exchange(isRead_, true);
    if (isFirst) physical_ = ReadPhysicalState();  // the first reading is no released button
    if (!isFirst || (isVirtual_ && hasMoved)) return EvaluateInput();
    TakeAsItIs();
    Apply(false);
}

bool CNfGpiItem::ReadPhysicalState() const {
    return level_ != (invert_->GetValue() != 0);
}

void CNfGpiItem::EvaluateInput() {
    if (!isRead_) return TakeAsItIs();
    const bool input = ReadPhysicalState();
    const bool output = DoLatch(input);
    physical_ = input;
    if (std::exchange(output_, output) != output) Apply(true);
}

void CNfGpiItem::TakeAsItIs() {
    physical_ = ReadPhysicalState();
    output_ = IsLatchActive() ? latched_ : physical_;
}

// The latch turns over when the button is let go. Switched on again, it begins anew.
bool CNfGpiItem::DoLatch(bool input) {
    const bool isReleased = physical_ && !input;
    if (!IsLatchActive()) {
        latched_ = false;
        return input;
    }
    if (isReleased) {
        latched_ = !latched_;
        DebugPrintf("DoLatch: %s. New State: %i\n", title.GetLongestText().c_str(), latched_);
    }
    return latched_;
}

bool CNfGpiItem::IsLatchActive() const {
    return latch_ && latch_->GetValue() != 0;
}

void CNfGpiItem::Apply(bool isChange) {
    isRead_ |= isVirtual_;  // who switches GPI on means it as it stands
    if (isEnabled_) {
        logical_ = output_;
        const ExecuteFlags flags{.force = !isChange, .latched = IsLatchActive()};
        if (!isRead_ || selectors.Execute(output_, flags)) UpdateLogicalState();
    }
    UpdateStatus();
}

void CNfGpiItem::UpdateLogicalState() {
    const CNfGpiAction* const action = GetSelectedAction();
    logical_ = action && action->FollowsToggle() ? action->IsToggleOn() : output_;
}

void CNfGpiItem::SetEnabled(bool isEnabled) {
    isEnabled_ = isEnabled;
    isStatusStale_ = true;
    FollowSelectedAction();
}

// Grey does not stop a web client from changing the function while the input is enabled.
void CNfGpiItem::FollowSelectedAction() {
    CNfGpiAction* const action = isEnabled_ ? GetSelectedAction() : nullptr;
    if (activeAction_ && activeAction_ != action) activeAction_->SetActive(false);
    if (action) action->SetActive(true);
    activeAction_ = action;
}

void CNfGpiItem::OnTimer() {
    selectors.CheckActionChanged();
    FollowSelectedAction();
    if (isStatusStale_.exchange(false)) UpdateStatus();
}

// --- Texts ---

CStringAbbr CNfGpiItem::GetStateTitle(bool state) const {
    return MakeTitle(IsLatchActive() ? kLatchedStateTitles[state] : kStates[state].title);
}

void CNfGpiItem::UpdateStateTitles() {
    for (const bool state : {false, true}) {
        selectors.GetStateSelector(state).SetTitle(this, GetStateTitle(state));
        selectors.GetStateSelector(state).RefreshAfterListChange(this);
    }
}

void CNfGpiItem::UpdateStatus() {
    const std::string stateName = GetStateTitle(output_).GetLongestText();
    CStringAbbr text = MakeTitle(stateName.c_str());
    if (isEnabled_) {
        const CNfMultistringItemPtr choice = selectors.GetStateSelector(output_).GetCurrentMultistringItem();
        text.Variants = choice ? choice->Variants : MakeTitle("Invalid State|Invalid|INV").Variants;
        text.SearchReplace("%", "%%");  // in a title it would stand for the value
        text.PrependToAll(stateName + ": ");
    }
    status_->SetTitle(nullptr, text);
}

}  // namespace nfgpio
