#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "audiointerface/DeviceSettings.h"
#include "platform/sound/SoundStream.h"

namespace audiointerface {

class CAI_InternalDriver;

class CAI_InternalCallback {
public:
    // Once for each buffer, recorded or to be filled: on the device's thread, and for a prefill inside Open.
    virtual void InternalCallback_DataNotification(CAI_InternalDriver& driver, std::span<uint8_t> data) = 0;

protected:
    ~CAI_InternalCallback() = default;
};

// One direction of a device, on a sound stream of the platform. The kinds (DeviceKinds.h) differ only in how they name
// devices, how much they buffer, and what they say when they fail. One thread at a time calls it.
class CAI_InternalDriver : private platform::ISoundStreamCallback {
public:
    static constexpr int kMaxChannels = 32, kMaxBuffers = 32;

    CAI_InternalDriver(DeviceKind kind, bool isInput, CAI_InternalCallback& callback)
        : kind_(kind), isInput_(isInput), callback_(callback) {}
    virtual ~CAI_InternalDriver() = default;  // a subclass closes in its own

    [[nodiscard]] OpenResult Open(const CAudioInterfaceDeviceSettings& settings);
    void Close() { stream_.reset(); }  // no notification runs after it
    void SignalStop();                 // waits for nothing
    bool IsOpen() const { return stream_ != nullptr; }
    bool HasFailed() const { return stream_ && stream_->HasFailed(); }  // dead until it is opened anew
    bool IsOpening() const { return stream_ && stream_->IsOpening(); }

    // These are 0 while it is closed.
    int GetLatencyFrames() const;                                                   // by the settings
    int GetDelayFrames() const { return stream_ ? stream_->GetDelayFrames() : 0; }  // as the system measures it
    int GetBytesPerFrame() const { return stream_ ? format_.blockAlign : 0; }
    DeviceSampleType GetSampleType() const { return stream_ ? format_.GetSampleType() : kUnsupportedSamples; }

    int GetDeviceCount();  // looks for devices; GetDeviceInfo describes those
    void GetDeviceInfo(CAudioDeviceEntry& entry, int index) const;
    virtual bool IsDefaultDeviceName(const std::string& /*name*/) const { return false; }
    bool IsDirect() const { return kind_ == kKernelStreaming; }
    bool IsShared() const { return !IsDirect(); }

    DeviceKind GetKind() const { return kind_; }
    bool IsInput() const { return isInput_; }
    const std::string& GetStatusText() const { return statusText_; }
    const std::string& GetModeText() const { return modeText_; }

    bool allowDefault = true;

protected:
    using Device = platform::SoundStreamDevice;

    virtual std::string MakeDriverId(const Device& device) const { return device.id; }
    virtual std::optional<Device> FindDevice(const std::string& name) { return FindListed(name); }
    virtual bool AdjustFormat(platform::SoundStreamFormat& format) = 0;  // false refuses the settings
    virtual int GetLatencyBuffers() const = 0;
    virtual std::string DescribeAbsence(const std::string& name) const;
    virtual std::string DescribeRefusal(const Device& device) const;
    virtual void OnOpened(const platform::CSoundStream& /*stream*/) {}
    void OnStreamBuffer(std::span<uint8_t> buffer) override;

    std::optional<Device> FindListed(const std::string& driverOrName);
    static Device GetDefaultDevice() { return {kDefaultDeviceName, platform::kDefaultSoundStream}; }
    const char* GetDirection() const { return isInput_ ? "input" : "output"; }

    CAudioInterfaceDeviceSettings settings_;
    WaveFormat format_;  // of the device
    std::string statusText_, modeText_ = "N/A";

private:
    OpenResult Fail(OpenResult result, std::string text);
    bool OffersDefault() const { return allowDefault && IsShared(); }

    const DeviceKind kind_;
    const bool isInput_;
    CAI_InternalCallback& callback_;
    std::vector<Device> devices_;
    std::unique_ptr<platform::CSoundStream> stream_;
};

// What keeps any device from opening with these settings; empty when nothing does.
std::string FindSettingsFault(const CAudioInterfaceDeviceSettings& settings);

}  // namespace audiointerface
