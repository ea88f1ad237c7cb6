#include "nfprocbase/audio/device/NfPbAudioRuntimeStatus.h"

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"

void CNfPbAudioRuntimeStatus::Declare(CNfBuilder& builder, const CStringAbbr& title, const std::string& keyPrefix,
                                      int lines, bool startsGroup) {
    const auto make = [this](const std::string& key) {
        auto parameter = CNfParameter::Create(&owner_);
        parameter->InitAsLabel(key.c_str());
        return parameter;
    };
    title_ = make(keyPrefix + "_runtime_title");
    title_->title = title;
    title_->Set(startsGroup ? NfFlag::GroupBreak : NfFlag::BreakBefore);
    builder.AddParameter(*title_);
    for (int i = 0; i < lines; ++i) {
        auto& line = lines_[static_cast<size_t>(i)];
        line = make(keyPrefix + "_runtimestatus" + (i > 0 ? std::to_string(i + 1) : ""));
        line->title.second = MakeTitle(("Runtime Status " + std::to_string(i + 1)).c_str());
        builder.AddParameter(*line);
    }
}

void CNfPbAudioRuntimeStatus::Show(size_t line, const CStringAbbr& text, uint32_t colour) {
    if (!lines_[line]) return;
    lines_[line]->SetTitle(&owner_, text);
    lines_[line]->SetColour(&owner_, colour);
}
