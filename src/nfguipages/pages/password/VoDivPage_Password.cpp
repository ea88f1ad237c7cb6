#include "nfguipages/pages/password/VoDivPage_Password.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguipages/pages/builder/VoDivPageBuilder.h"

namespace nfgui {

CVoDivPage_PasswordState::CVoDivPage_PasswordState(CNfParameter& password)
    : password_(password),
      pageTitle_(password.groupTitle.first),
      watch_([this](CNfParameter& parameter, int kind) { OnParameterChanged(parameter, kind); },
             "CVoDivPage_PasswordState") {}

CVoDivPage_PasswordState::~CVoDivPage_PasswordState() {
    watch_.Stop();
}

std::unique_ptr<CNfParameter> CVoDivPage_PasswordState::MakeParameter(const char* key, const char* titles,
                                                                      int controlType, int dataType) {
    auto parameter = CNfParameter::Create(&watch_);
    parameter->key = key;
    parameter->title = MakeTitle(titles);
    parameter->groupTitle = pageTitle_;
    parameter->controlType = controlType;
    parameter->dataType = dataType;
    if (controlType == nfedit) parameter->editStyle = kNfEditPassword;
    return parameter;
}

void CVoDivPage_PasswordState::Init(CVoDivPageBuilder& page, const std::string& productName) {
    host_ = page.GetParams().host;
    productName_ = productName;

    mismatch_ = MakeParameter("passwords_do_not_match", "Passwords do not match", nftoggle, nfint);
    mismatch_->Set(NfFlag::Visible, false);
    mismatch_->Finalize();
    current_ = MakeParameter("current_password", "Current Password: %s|Cur Password: %s|Cur Pwd: %s", nftext, nfstring);
    current_->title.second = "Current";
    entered_ = MakeParameter("enter_password", "Enter", nfedit, nfstring);
    repeated_ = MakeParameter("repeat_password", "Repeat", nfedit, nfstring);
    entered_->maxTextLength = repeated_->maxTextLength = static_cast<int32_t>(password_.maxTextLength);
    set_ = MakeParameter("set_password", "Set", nfcommand, nfnodata);
    set_->AddAutoGrayCondition(NfGray::NotEqual, mismatch_.get(), 0);
    set_->confirmText = "An empty password lets nobody in from another computer.";

    for (CNfParameter* const parameter : {current_.get(), entered_.get(), repeated_.get(), set_.get()}) {
        parameter->Finalize();
        page.AddParameter(parameter);
    }
    watch_.Watch(&password_);
}

void CVoDivPage_PasswordState::UpdateCurrentText() {
    const size_t length = password_.GetValueText().size();
    current_->SetValueText(&watch_, length == 0 ? "Empty" : std::string(length, '*'));
}

void CVoDivPage_PasswordState::UpdateSetButton() {
    const std::string entered = entered_->GetValueText();
    const bool agree = entered == repeated_->GetValueText();
    CStringAbbr title = MakeTitle("Passwords do not match|Pwds do not match");
    if (agree) {
        title = pageTitle_.SingleLineOnly();
        title.PrependToAll(entered.empty() ? "Clear " : "Set ");
    }
    const bool wouldChangeNothing = entered.empty() && password_.GetValueText().empty();
    mismatch_->SetValue(&watch_, !agree || wouldChangeNothing);
    set_->confirmMode = entered.empty() ? kNfConfirmAlways : 0;
    set_->SetTitle(&watch_, title);
}

void CVoDivPage_PasswordState::ClearEntries() {
    entered_->SetValueText(&watch_, "");
    repeated_->SetValueText(&watch_, "");
    UpdateSetButton();
}

void CVoDivPage_PasswordState::OnParameterChanged(CNfParameter& parameter, int kind) {
    if (&parameter == set_.get() && kind == NfKind::Command) return SetPassword();
    if (!IsValueChange(kind)) return;
    if (&parameter == &password_) UpdateCurrentText();
    UpdateSetButton();
}

void CVoDivPage_PasswordState::SetPassword() {
    const std::string entered = entered_->GetValueText();
    std::string outcome = "Passwords do not match!";
    if (entered == repeated_->GetValueText()) {
        password_.SetValueText(&watch_, entered, NF_CLIENT);
        outcome = pageTitle_.Get(0) + (entered.empty() ? " has been removed!" : " has been set!");
        UpdateCurrentText();
        ClearEntries();
    }
    const std::string caption = productName_;  // this state may be gone before the box is
    GlMessageBox(outcome, caption.c_str(), kBoxOk, host_->GetPageManager().GetPhysicalWindow());
}

CVoDivPage_Password::~CVoDivPage_Password() {
    DeleteItems();  // which hand in what was typed
    if (state_) state_->ClearEntries();
}

void CVoDivPage_Password::Create(const CVoDivPageCreateParams& params) {
    state_ = dynamic_cast<CVoDivPage_PasswordState*>(params.builder->GetParams().pageState);
    if (state_) {
        state_->UpdateSetButton();
        state_->UpdateCurrentText();
    }
    CVoDivPage::Create(params);
}

}  // namespace nfgui
