#pragma once

#include <cstdint>
#include <memory>

#include "nfguipages/window/TickSubscribers.h"

class CNfParameter;

namespace nfgui {

class CSxChPicker;
class CVoDivMonitorPower;
class CVoDivRemoteBackup;
class CVoDivSxChPicker;
struct ServiceSite;
struct WindowMessage;
struct WindowParts;

// Joins the services to a main window: each is made when the pages come upon the placeholder that asks for it.
class CWindowServices : private CTickSubscriber {
public:
    explicit CWindowServices(WindowParts& parts);
    virtual ~CWindowServices();

    // Sees the window's codes first. True for the touch that wakes a dark panel, which must work no control.
    bool Filter(const WindowMessage& message);

    CSxChPicker* GetChannelPicker() const { return channelPicker_.get(); }  // null until it was first opened

private:
    ServiceSite GetSite() const;
    void AddFileRules();
    void OpenChannelPicker(CVoDivSxChPicker& button);
    void StartMonitorPower(CNfParameter& idleTime);
    void OnMonitorPower(bool on);
    void OnWindowTick(int periodMs) override;

    WindowParts& parts_;
    std::unique_ptr<CVoDivRemoteBackup> backup_;
    std::unique_ptr<CSxChPicker> channelPicker_;
    std::unique_ptr<CVoDivMonitorPower> monitorPower_;
    uint32_t lastInputTick_ = 0;
};

}  // namespace nfgui
