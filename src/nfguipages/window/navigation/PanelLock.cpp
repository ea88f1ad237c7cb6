#include "nfguipages/window/navigation/PanelLock.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {
namespace {

std::unique_ptr<CNfParameter> MakeParameter(CNfParameterCallback& owner, const char* key, const char* title,
                                            int controlType) {
    auto parameter = CNfParameter::Create(&owner);
    parameter->key = key;
    parameter->title = MakeTitle(title);
    parameter->controlType = controlType;
    parameter->dataType = controlType == nfedit ? nfstring : nfnodata;
    if (controlType == nfedit) parameter->editStyle = kNfEditPassword;
    parameter->Finalize();
    return parameter;
}

}  // namespace

CPanelLock::CPanelLock(CWindowContext& context)
    : context_(context),
      watch_([this](CNfParameter& parameter, int kind) {
          if (&parameter == unlock_.get() && kind == NfKind::Command && context_.isLocked) Unlock();
      }),
      password_(MakeParameter(watch_, "panel_password", "Password", nfedit)),
      unlock_(MakeParameter(watch_, "panel_unlock", "Unlock", nfcommand)),
      page_({.title = MakeTitle("Locked", "locked"), .settings = &context.pageSettings, .host = context.pageHost}) {
    page_.AddParameter(password_.get());
    page_.AddParameter(unlock_.get());

    CNfObjectServer& tree = context.GetTree();
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter* const parameter = tree.GetParameter(i);
        if (parameter && parameter->key.starts_with("security_password")) passwords_.push_back(parameter);
    }
    context.isLocked = CanLock() && !context.params.startUnlocked;
}

CPanelLock::~CPanelLock() = default;

bool CPanelLock::CanLock() const {
    return context_.params.frontPanel && !passwords_.empty() && !passwords_.front()->GetValueText().empty();
}

void CPanelLock::SetLocked(bool locked) {
    context_.isLocked = locked;
    password_->SetValueText(&watch_, "");
    context_.Request(CWindowContext::Update::Everything);
}

int CPanelLock::FindUser(const std::string& typed) const {
    if (!CanLock()) return context_.params.accessLevel;  // the password was removed meanwhile
    if (typed.empty()) return -1;
    const auto found = std::ranges::find(passwords_, typed, &CNfParameter::GetValueText);
    return found == passwords_.end() ? -1 : static_cast<int>(found - passwords_.begin());
}

void CPanelLock::Unlock() {
    const int user = FindUser(password_->GetValueText());
    password_->SetValueText(&watch_, "");
    if (user < 0) {
        GlMessageBox("Incorrect password.", "Unlock", kBoxOk | kBoxError, &context_.GetPhysicalWindow());
    } else if (user == context_.params.accessLevel) {
        SetLocked(false);
    } else {
        context_.TellOwner(VoDivWindowEvent::Type::UserChosen, user);
    }
}

}  // namespace nfgui
