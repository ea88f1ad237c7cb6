#pragma once

#include <functional>

#include "aoip/channels/base/ChannelPage.h"
#include "aoip/channels/base/IdleSettings.h"
#include "aoip/channels/base/SxChBase.h"

namespace aoip {

// What both managers are told, and hand on to their channels.
struct SxManagerSettings : SxManagerIdleSettings {
    CNfBuilder* tree = nullptr;
    int sampleRate = kMediaClockRate;  // of the engine
};

// What channels of both directions show and obey. The operator types into an edit; Take makes that the channel text,
// which is saved, and applies it.
class CSxChNfBase : public CNfParameterCallback, public CSxChBase, public SxChannelIdleOptions {
public:
    // The owner's, before the manager's Init.
    CNfTitle title{MakeTitle("Untitled")};  // the second, when there is one, stands on the page and the overview
    std::string key;
    int kind = kStreamStandard;
    int sampleRateOverride = 0;
    bool isFirstInRow = false;  // of the overview
    bool isCompactMargins = false;
    std::function<void()> takeAll;  // the manager's

    void CreateSummary(CNfBuilder& tree);
    virtual void ApplyEdit() = 0;
    void ShowSwitchedOff();

    int GetStreamKind() const override { return kind; }
    int GetSampleRate() const override { return sampleRate_; }
    std::string GetName() const override { return GetTextOrTitle(*name_, kNameLength); }
    void SetName(const std::string& name) override { name_->SetText(name.substr(0, kNameLength)); }
    bool SetGainDb(float db) override;

protected:
    static constexpr int kNameLength = 16;
    enum Id : int { kChannelId, kTakeId, kTakeOrClearId, kResetId, kGainId, kFirstOwnId };

    void InitBase(const SxManagerSettings& settings);
    std::string GetLogName() const { return title.first.GetIdentifier() + keySuffix; }
    const CStringAbbr& GetShortTitle() const { return title.second.IsEmpty() ? title.first : title.second; }
    std::string GetTextOrTitle(const CNfParameter& edit, size_t length) const;

    // The parts of a page, in this order.
    CChannelPage OpenPage();
    void CreateStatistics(const CChannelPage& page, size_t lines);
    void CreateChannelEdit(const CChannelPage& page, int editStyle, int length);
    void CreateTake(const CChannelPage& page);
    void CreateGainParameter(const CChannelPage& page);
    static NfRow FifoRow(const char* key, int min, int max, int initial, int id);
    static CNfParameter* AddFifo(const CChannelPage& page, const NfRow& row);
    static int GetFifoSamples(const CNfParameter& fifo);

    void Offer(const std::string& text);  // into the edit, and applied unless Take must be confirmed
    void ShowStatus(const StatusText& status, const CStringAbbr& summary, const std::vector<StatusText>& lines);

    virtual void ApplyChannel() = 0;
    virtual void ResetStatistics() = 0;
    virtual std::string NormalisePayload(const std::string& payload) const;  // of a Take; empty: of no use
    virtual void OnValue(CNfParameter& parameter) = 0;                       // changed or loaded
    virtual void OnCommand(CNfParameter& command) = 0;

    SxManagerSettings manager_;
    CNfParameter *channel_ = nullptr, *edit_ = nullptr, *name_ = nullptr;  // like all parameters, the tree's

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int notice, void* data) override;
    void OnChannelText(bool isLoaded);
    void Take(const char* payload, bool clears);

    int sampleRate_ = kMediaClockRate;
    std::atomic<bool> isLoaded_{false};
    CNfParameter *status_ = nullptr, *summary_ = nullptr, *gain_ = nullptr;
    std::vector<CNfParameter*> lines_;
};

}  // namespace aoip
