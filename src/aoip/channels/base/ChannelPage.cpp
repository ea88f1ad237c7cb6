#include "aoip/channels/base/ChannelPage.h"

#include "newframeworklib/tree/NfBuilder.h"

namespace aoip {

std::unique_ptr<CNfParameter> CChannelPage::Make(const NfRow& row, int i) const {
    std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, owner_, i);
    parameter->key.insert(0, key_);
    parameter->callbackIndex = i;
    return parameter;
}

CNfParameter* CChannelPage::Add(std::unique_ptr<CNfParameter> parameter) const {
    if (gray_ && parameter->Has(NfFlag::Visible) && parameter->controlType != nftext) {
        for (const auto& condition : gray_->GetConditions())
            parameter->AddAutoGrayCondition(condition.op, condition.source, condition.value);
    }
    return tree_.AddParameter(std::move(parameter));
}

void Show(CNfParameter& label, StatusText status) {
    for (std::string& variant : status.text.Variants) SearchReplace(variant, "%", "%%");  // a title is a format
    label.SetTitle(nullptr, status.text);
    label.SetColour(nullptr, status.colour);
}

void Show(std::span<CNfParameter* const> labels, const std::vector<StatusText>& lines) {
    for (size_t i = 0; i < labels.size(); ++i) Show(*labels[i], i < lines.size() ? lines[i] : StatusText{});
}

}  // namespace aoip
