#include "newframeworklib/groups/NfCopyPaste.h"

#include "newframeworklib/params/NfParameter.h"
#include "platform/text/Format.h"

namespace {

constexpr int kCopyId = 0, kPasteId = 1;  // callbackId of the buttons; callbackIndex is the pass

}  // namespace

void CNfParameterCopyPaste::SetTexts(std::vector<std::string> texts) {
    const std::lock_guard guard(lock_);
    texts_ = std::move(texts);
}

std::vector<std::string> CNfParameterCopyPaste::GetTexts() const {
    const std::lock_guard guard(lock_);
    return texts_;
}

CNfParameterCopyPasteMgr::CNfParameterCopyPasteMgr(const CStringAbbr& title, const char* key,
                                                   std::shared_ptr<CNfParameterCopyPaste> clipboard)
    : title_(title), key_(key), clipboard_(std::move(clipboard)) {}

void CNfParameterCopyPasteMgr::BeginGroup(int first) {
    if (first) passes_.clear();
    passes_.emplace_back();
}

void CNfParameterCopyPasteMgr::AddParameter(CNfParameter* parameter) {
    if (passes_.empty()) passes_.emplace_back();
    if (parameter) passes_.back().push_back(parameter);
}

std::unique_ptr<CNfParameter> CNfParameterCopyPasteMgr::CreateButton(bool paste) {
    if (passes_.empty()) passes_.emplace_back();
    const int pass = static_cast<int>(passes_.size()) - 1;
    auto button = CNfParameter::Create(this);
    button->key = platform::FormatText("%s_button_%s_%i", paste ? "paste" : "copy", key_.c_str(), pass);
    button->title = MakeTitle(paste ? "Paste" : "Copy");
    button->controlType = nfcommand;
    button->dataType = nfnodata;
    button->callbackId = paste ? kPasteId : kCopyId;
    button->callbackIndex = pass;
    return button;
}

std::unique_ptr<CNfParameter> CNfParameterCopyPasteMgr::CreateCopyButton() {
    return CreateButton(false);
}
std::unique_ptr<CNfParameter> CNfParameterCopyPasteMgr::CreatePasteButton() {
    return CreateButton(true);
}

void CNfParameterCopyPasteMgr::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || kind != NfKind::Command || stopped_) return;
    if (parameter->callbackId == kCopyId) {
        Copy(parameter->callbackIndex);
    } else {
        Paste(parameter->callbackIndex);
    }
}

void CNfParameterCopyPasteMgr::Copy(int pass) {
    std::vector<std::string> texts;
    for (const CNfParameter* const parameter : passes_[static_cast<size_t>(pass)]) {
        texts.push_back(parameter->IsProtected() ? std::string() : parameter->GetValueText());
    }
    clipboard_->SetTexts(std::move(texts));
}

void CNfParameterCopyPasteMgr::Paste(int pass) {
    const std::vector<std::string> texts = clipboard_->GetTexts();
    const std::vector<CNfParameter*>& parameters = passes_[static_cast<size_t>(pass)];
    for (size_t i = 0; i < parameters.size() && i < texts.size(); ++i) {
        if (!parameters[i]->IsProtected()) parameters[i]->SetValueText(this, texts[i], NF_CLIENT);
    }
}
