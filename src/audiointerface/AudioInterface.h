#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "audiointerface/ChannelBuffers.h"
#include "audiointerface/InternalDriver.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CFifo;

namespace audiointerface {

class CAudioInterface;

// Called once for each buffer on the device's thread, which is an audio thread; the first calls may come before Open
// has returned. They must not call the interface, but for GetFifo. The settings decide which of them is used.
class CAudioInterface_Callback {
public:
    virtual void OnRawInput(CAudioInterface&, std::span<const uint8_t> /*data*/) {}
    virtual void OnRawOutput(CAudioInterface&, std::span<uint8_t> /*data*/) {}
    virtual void OnInput(CAudioInterface&, int32_t* const* /*channels*/, int /*frames*/) {}  // may change them
    virtual void OnOutput(CAudioInterface&, int32_t* const* /*channels*/, int /*frames*/) {}
    virtual void OnFifoData(CAudioInterface&) {}

protected:
    ~CAudioInterface_Callback() = default;
};

// Plays or records on one sound device of a desktop. Any thread but the device's may call it.
//
//     device.SetCallback(this);
//     device.Create(false, kDirectSound);
//     if (device.Open({.device = device.GetDevices()[0].driver, .sampleRate = 48000, .channels = 2,
//                      .bufferFrames = 960, .bufferCount = 8}) != kOpened) Show(device.GetStatusText());
//
// A device that goes away stays open and stops running. Its owner closes it, and tries to open it from time to time.
class CAudioInterface : private CAI_InternalCallback {
public:
    CAudioInterface();
    virtual ~CAudioInterface();

    void SetCallback(CAudioInterface_Callback* owner) { owner_ = owner; }
    void Create(bool isInput, int kind);  // a DeviceKind; with any other number nothing can be opened
    void Destroy();

    // Without force, the list is the last one that was made in this process for that kind and direction.
    void RefreshDeviceList(bool force);
    std::vector<CAudioDeviceEntry> GetDevices() const;

    [[nodiscard]] OpenResult Open(const CAudioInterfaceDeviceSettings& settings);
    void SignalStop();  // waits for nothing
    void Close();       // no callback runs after it

    bool IsOpen() const;
    bool IsRunning() const;                         // open, and the device is still there
    bool IsOpening() const;                         // open, and nothing is heard yet: the system does not answer
    std::string GetStatusText() const;              // why the last Open failed
    CFifo* GetFifo() const { return fifo_.get(); }  // from Open to Close, where the settings ask for one
    CAI_InternalDriver* GetDriver() const { return driver_.get(); }  // for the thread that opens and closes

    bool allowDefault = true;  // for the next Create

private:
    void InternalCallback_DataNotification(CAI_InternalDriver& driver, std::span<uint8_t> data) override;
    void PassFifo(bool isInput, std::span<uint8_t> data);
    std::vector<CAudioDeviceEntry> EnumerateDevices();
    OpenResult Refuse(std::string text);

    // The device's thread takes no lock: what it uses changes only while it does not exist.
    mutable CSimpleMutex protectionMutex_{"CAudioInterface::protectionMutex"};
    std::vector<CAudioDeviceEntry> devices_;
    std::string statusText_;
    std::atomic<CAudioInterface_Callback*> owner_{nullptr};
    std::unique_ptr<CFifo> fifo_;
    std::optional<CChannelBuffers> channels_;  // none in raw mode
    std::unique_ptr<CAI_InternalDriver> driver_;
};

}  // namespace audiointerface
