#pragma once

#include <functional>

#include "aoip/channels/base/ChannelPage.h"
#include "aoip/texts/RecvTexts.h"

class CVirtualPreset_item;
class CVirtualPreset_section;

namespace aoip {

// The buttons of a receive channel that each hold a channel text. While Assign is on, a button stores what stands in
// the channel's edit.
class CSxRecvPresets final : private CNfParameterCallback {
public:
    struct Setup {
        CVirtualPreset_section* store = nullptr;  // each channel makes a section in it
        int count = 0;
        int perRow = 0;  // 0: all in one
    };
    struct Channel {
        int kind = kStreamStandard;
        const CNfParameter* edit = nullptr;
        std::function<void(const std::string&)> recall;
        std::function<SxSource(Endpoint)> findSource;
    };

    void Declare(const CChannelPage& page, const Setup& setup, Channel channel);
    void RefreshTitles();

private:
    struct Button {
        CNfParameter* command;
        CVirtualPreset_item* item;
    };

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    std::string ReadText(const Button& button) const;
    std::string NormaliseEdit() const;
    CStringAbbr MakeButtonTitle(const std::string& text) const;

    Channel channel_;
    CNfParameter* assign_ = nullptr;
    std::vector<Button> buttons_;
};

}  // namespace aoip
