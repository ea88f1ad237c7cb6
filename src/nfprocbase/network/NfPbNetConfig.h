#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>

#include "newframeworklib/params/NfParameterCallback.h"
#include "platform/net/AdapterState.h"
#include "platform/system/SystemControl.h"

class CNfBuilder;

// The address settings of one network adapter. The system keeps them, so none is saved with the settings. Which adapter
// it is may change while the network comes up.
class CNfPbNetConfig final : private CNfParameterCallback {
public:
    using ReadState = std::function<platform::AdapterState(const std::string& adapter)>;

    // The prefix begins the keys: "net_main", "net_sx". The adapter is asked for on any thread.
    CNfPbNetConfig(std::string prefix, std::function<std::string()> getAdapter,
                   ReadState read = platform::ReadAdapterState)
        : prefix_(std::move(prefix)), getAdapter_(std::move(getAdapter)), read_(std::move(read)) {}

    void Init(CNfBuilder& tree);  // on the present page
    void Refresh();               // every two seconds, from one thread

    std::function<void(uint32_t address)> onAddressChanged;  // from Refresh; may be empty

    // --- Any thread --------------------------------------------------------------------------------------------------
    uint32_t GetAddress() const { return address_; }  // host order; 0: none
    std::string GetAddressText() const;
    int GetLinkMbits() const { return linkMbits_; }  // 0: no link

    // For whoever sets the adapter as an operator would.
    struct Controls {
        CNfParameter *dhcp, *address, *netmask, *gateway, *apply;
    };
    Controls GetControls() const { return {dhcp_, addressEdit_, netmask_, gateway_, apply_}; }

    // For backups: a line of its own among those of other adapters.
    std::string GetConfigText() const;
    void ApplyConfigText(const std::string& lines);

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbNetConfig"; }

    void Apply(platform::NetworkSettings settings);
    void ShowNotice(const char* text);

    const std::string prefix_;
    const std::function<std::string()> getAdapter_;
    const ReadState read_;
    CNfParameter *link_ = nullptr, *dhcp_ = nullptr, *addressEdit_ = nullptr, *netmask_ = nullptr, *gateway_ = nullptr;
    CNfParameter* apply_ = nullptr;
    std::string shownConfig_;  // the fields follow the adapter only when that changes: somebody may be typing
    std::atomic<uint32_t> address_{0};
    std::atomic<int> linkMbits_{0};
    std::atomic<int> noticeRefreshes_{0};  // for so many more the label shows a notice
};
