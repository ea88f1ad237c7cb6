#include "nfmenuguilib/items/parameters/NfMenuItemCommand.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {

CNfMenuItemCommand::CNfMenuItemCommand(CNfParameter& parameter) : CNfMenuItemParameter(parameter) {
    SetShared();
}

bool CNfMenuItemCommand::IsSubMenu() {
    return MayChange() && GetParameter().confirmMode == kNfConfirmAlways;
}

CStringAbbr CNfMenuItemCommand::GetTitle() const {
    return MakeTitle("Confirm");
}

// The focus starts on the first line, so that the operator passes the whole text on the way to "Yes".
void CNfMenuItemCommand::OnEnter() {
    for (std::string& line : SplitString(GetParameter().confirmText, '\n')) {
        TrimChars(line, " \t\r");
        if (!line.empty()) Add<CNfMenuItem>().title = line;
    }
    if (GetChildCount() > 0) Add<CNfMenuSpacer>();
    Add<CNfMenuItem>(MakeTitle("Are you sure?"));
    CNfMenuItemUX_Callback& self = *this;
    Add<CNfMenuItemUX>(MakeTitle("No"), self, "no", false);
    Add<CNfMenuItemUX>(MakeTitle("Yes"), self, "yes", true);
    SetFocusIndex(0);
}

void CNfMenuItemCommand::Paint() {
    CNfMenuLineContent line = DescribeLine(MenuLineKind::Action);
    line.styleIndex = 0;
    PaintLine(line);
}

void CNfMenuItemCommand::OnRight() {
    if (!MayChange()) return CNfMenuItemParameter::OnRight();
    if (!IsSubMenu()) GetParameter().TriggerCommand(AsSender());
}

void CNfMenuItemCommand::OnUserAction(CNfMenuItemUX&, int isYes) {
    if (isYes && MayChange()) GetParameter().TriggerCommand(AsSender());
    GetOwnerMenu()->GoBack(*this);
}

}  // namespace nfgui
