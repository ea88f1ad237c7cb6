#include "nfmenuguilib/menus/NfSubMenuSxChPicker.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {

class CNfSubMenuSxChPicker::CSxChPickerSubItem : public CNfMenuBase {
public:
    CSxChPickerSubItem(CNfSubMenuSxChPicker& picker, int line) : picker_(picker), line_(line) {}

    bool IsSelectable() const override { return line_ < picker_.sourceCount_; }
    void Paint() override { PaintLine(picker_.DescribeLine(line_)); }

    bool MenuHandlesKey(MenuKey key) override {
        if (key == MenuKey::Up) return line_ > 0;
        return key != MenuKey::Down || line_ + 1 < std::min(picker_.GetChildCount(), picker_.sourceCount_);
    }
    void OnUp() override { picker_.Scroll(-1); }
    void OnDown() override { picker_.Scroll(1); }
    void Turn(int steps, bool /*geared*/) override { picker_.Page(steps); }
    void OnRight() override { picker_.Take(line_, picker_.take_->confirmMode == 0); }
    void OnPress() override { picker_.Take(line_, false); }

private:
    CNfSubMenuSxChPicker& picker_;
    const int line_;
};

CNfSubMenuSxChPicker::CNfSubMenuSxChPicker(CNfObjectServer& tree, const CNfParameter& placeholder)
    : CNfMenuFolder(MakeTitle("Channel List|Ch List")),
      receiver_(tree, placeholder),
      receivedGroup_(receiver_.FindParameter("_cur_recv_ip")),
      channel_(receiver_.FindParameter("_channel")),
      take_(receiver_.FindParameter("_take")),
      watch_([this](CNfParameter& parameter, int) { FollowParameter(parameter); }, "CNfSubMenuSxChPicker") {}

// --- Entering and leaving --------------------------------------------------------------------------------------------

void CNfSubMenuSxChPicker::OnEnter() {
    if (!IsValid()) return;
    receiver_.GetSources()->AddClient(this);
    watch_.Watch(channel_);
    watch_.Watch(receivedGroup_);
    const int lineCount = GetOwnerMenu()->GetListLineCount();
    for (int line = 0; line < lineCount; ++line) Add<CSxChPickerSubItem>(*this, line);

    currentChannel_ = 0;
    CopySources();
    const int current = sources_.FindIndexByChannel(currentChannel_, false);
    firstSource_ = current < 0 || FitsOnScreen() ? 0 : current - lineCount / 2;
    SetFocusIndex(std::max(current, 0) - firstSource_);
}

void CNfSubMenuSxChPicker::OnLeave() {
    StopListening();
    CNfMenuFolder::OnLeave();
}

void CNfSubMenuSxChPicker::StopListening() {
    if (IsValid()) receiver_.GetSources()->RemoveClient(this);
    relay_.DropPending();
    watch_.Stop();
}

// --- Lines -----------------------------------------------------------------------------------------------------------

int CNfSubMenuSxChPicker::WrapIndex(int index) const {
    return sourceCount_ > 0 ? (index % sourceCount_ + sourceCount_) % sourceCount_ : 0;
}

const CNfSxSrcItem* CNfSubMenuSxChPicker::GetSourceOnLine(int line) const {
    return line < sourceCount_ ? sources_.GetSource(WrapIndex(firstSource_ + line)) : nullptr;
}

bool CNfSubMenuSxChPicker::GetScrollRange(int& first, int& total) const {
    first = WrapIndex(firstSource_);
    total = std::max(sourceCount_, GetChildCount());
    return true;
}

CNfMenuLineContent CNfSubMenuSxChPicker::DescribeLine(int line) const {
    const CNfSxSrcItem* const source = GetSourceOnLine(line);
    if (!source) return {.text = MakeTitle(line == 0 ? "No sources found|No sources" : "")};
    const std::string name = source->numberText + " - " + source->name;
    CNfMenuLineContent content = {
        .text = SingleText(name + " @ " + source->device), .kind = MenuLineKind::Bar, .hintLevel = 0};
    content.text.Add(name);
    if (source->channel == currentChannel_) {
        content.ticked = static_cast<uint32_t>(receivedGroup_->GetValue()) == currentChannel_;
        content.kind = content.ticked ? MenuLineKind::Check : MenuLineKind::Action;
    }
    return content;
}

// --- What the engine changes -----------------------------------------------------------------------------------------

void CNfSubMenuSxChPicker::CopySources() {
    isCopyStale_ = false;
    sources_.CopySourceList(*receiver_.GetSources());
    sourceCount_ = sources_.GetCount();
    if (currentChannel_ == 0) currentChannel_ = receiver_.FindChannel(channel_->GetValueText());
}

void CNfSubMenuSxChPicker::OnSxSrcListChanged(const CNfSxSrcNotification& notification) {
    using enum CNfSxSrcNotification::Kind;
    if (notification.kind != Updated && notification.kind != Removed) return;
    if (!isCopyStale_.exchange(true)) relay_.PostTask([this] { FollowSources(); });
}

// The cursor of a source that has gone passes to the next one, or from the end of the list to the last.
void CNfSubMenuSxChPicker::FollowSources() {
    const CNfSxSrcItem* const before = GetSourceOnLine(GetFocusIndex());
    const uint32_t cursorChannel = before ? before->channel : 0;
    CopySources();
    const int found = sources_.FindIndexByChannel(cursorChannel, true);
    const int cursor = found >= 0 ? found : std::max(sourceCount_ - 1, 0);
    firstSource_ = FitsOnScreen() ? 0 : cursor - GetFocusIndex();
    GetOwnerMenu()->MoveFocus(cursor - firstSource_, 0);
}

void CNfSubMenuSxChPicker::FollowParameter(const CNfParameter& parameter) {
    if (&parameter == channel_) currentChannel_ = receiver_.FindChannel(channel_->GetValueText());
    RefreshChildren();
}

// --- What the operator does ------------------------------------------------------------------------------------------

void CNfSubMenuSxChPicker::Scroll(int sources) {
    firstSource_ = FitsOnScreen() ? 0 : WrapIndex(firstSource_ + sources);
    GetOwnerMenu()->Redraw();
}

// First to the edge of the screen, then by pages that share a line.
void CNfSubMenuSxChPicker::Page(int steps) {
    if (steps == 0 || FitsOnScreen()) return;
    const int lastLine = GetChildCount() - 1;
    const int edge = steps > 0 ? lastLine : 0;
    if (GetFocusIndex() != edge) return GetOwnerMenu()->MoveFocus(edge, 0);
    Scroll(steps * std::max(lastLine, 1));
}

void CNfSubMenuSxChPicker::Take(int line, bool byCommand) {
    const CNfSxSrcItem* const source = GetSourceOnLine(line);
    if (!source) return;
    if (byCommand) {
        take_->TriggerCommand(&watch_, ("ch=" + receiver_.GetChannelText(*source)).c_str());
    } else {
        channel_->SetValueText(&watch_, receiver_.Describe(*source), NF_CLIENT);
    }
    currentChannel_ = source->channel;
    RefreshChildren();
}

}  // namespace nfgui
