#include "audiointerface/DeviceKinds.h"

#include <algorithm>

#include "nfcommonlib/data/encodings/Digests.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace audiointerface {
namespace {

// Keeps about half of its buffers filled.
class CAI_DirectSound final : public CAI_InternalDriver {
public:
    CAI_DirectSound(bool isInput, CAI_InternalCallback& callback)
        : CAI_InternalDriver(kDirectSound, isInput, callback) {}
    ~CAI_DirectSound() override { Close(); }

private:
    static constexpr size_t kUuidLength = 36;
    // PipeWire may take 1024 frames at a time, which three buffers of 10 ms do not always have ready.
    static constexpr int kLeastHeldBuffers = 4;

    std::string MakeDriverId(const Device& device) const override {
        Md5Context hash;
        Md5Init(hash);
        Md5Update(hash, device.id.data(), static_cast<unsigned>(device.id.size()));
        Md5Final(hash);
        std::string uuid;
        for (const uint8_t byte : hash.digest) uuid += FormatString("%02x", byte);
        for (const size_t dash : {8, 13, 18, 23}) uuid.insert(dash, "-");
        return uuid;
    }

    // What is neither a UUID nor the name of a device means the default one.
    std::optional<Device> FindDevice(const std::string& name) override {
        if (name == kDefaultDeviceDriver) return GetDefaultDevice();
        const std::optional<Device> device = FindListed(name);
        return device || name.size() == kUuidLength ? device : GetDefaultDevice();
    }

    bool AdjustFormat(platform::SoundStreamFormat& format) override {
        if (IsInput()) return true;
        format.filledBuffers = GetLatencyBuffers();
        format.bufferCount = std::max(GetLatencyBuffers() + 1, std::min(settings_.bufferCount, kLeastHeldBuffers));
        return true;
    }

    int GetLatencyBuffers() const override { return settings_.bufferCount / 2; }
};

class CAI_KernelStreaming final : public CAI_InternalDriver {
public:
    CAI_KernelStreaming(bool isInput, CAI_InternalCallback& callback)
        : CAI_InternalDriver(kKernelStreaming, isInput, callback) {}
    ~CAI_KernelStreaming() override { Close(); }

private:
    static constexpr int kPcmKind = 0, kPlainPcmKind = 7;

    bool AdjustFormat(platform::SoundStreamFormat& format) override {
        const bool isSpread = !IsInput() && settings_.channels == 2 && settings_.deviceChannels > 0;
        stereo_.resize(isSpread ? static_cast<size_t>(format.GetBufferBytes()) : 0);
        if (isSpread) format.channels = settings_.deviceChannels;
        format_ = BuildWaveFormat(format.channels, settings_.bitsPerSample, settings_.sampleRate, true);
        if (settings_.workerPriority != 0) format.priority = settings_.workerPriority;
        return settings_.formatKind == kPcmKind || settings_.formatKind == kPlainPcmKind;
    }

    int GetLatencyBuffers() const override { return settings_.bufferCount; }

    std::string DescribeAbsence(const std::string& /*name*/) const override {
        return FormatString("Requested %s device doesn't exist.", IsInput() ? "Input" : "Output");
    }

    std::string DescribeRefusal(const Device& device) const override {
        return FormatString("Error opening %s\nfor %s at %i/%ich/%i.", device.title.c_str(), GetDirection(),
                            format_.sampleRate, format_.channels, format_.containerBits);
    }

    void OnOpened(const platform::CSoundStream& stream) override {
        statusText_ = "Opened OK!";
        modeText_ = stream.IsMapped() ? "RtAudio" : "Legacy KS";
    }

    // --- Idle: no program switches these on. By deviceChannels, a stereo stream is spread over a card with more ---

    void OnStreamBuffer(std::span<uint8_t> buffer) override {
        if (stereo_.empty()) return CAI_InternalDriver::OnStreamBuffer(buffer);
        CAI_InternalDriver::OnStreamBuffer(stereo_);
        const int bytes = format_.containerBits / 8;
        auto out = buffer.begin();
        for (auto frame = stereo_.begin(); frame != stereo_.end(); frame += 2 * bytes) {
            for (int c = 0; c < format_.channels; ++c) {
                out = c < 2 || settings_.duplicateChannels ? std::copy_n(frame + c % 2 * bytes, bytes, out)
                                                           : std::fill_n(out, bytes, 0);
            }
        }
    }

    std::vector<uint8_t> stereo_;  // the owner's buffer; empty where it has the device's own
};

// --- Idle: no program switches these on. The buffer-size test can be told to, but nobody starts that ---

class CAI_Wave final : public CAI_InternalDriver {
public:
    CAI_Wave(bool isInput, CAI_InternalCallback& callback) : CAI_InternalDriver(kWave, isInput, callback) {}
    ~CAI_Wave() override { Close(); }

    bool IsDefaultDeviceName(const std::string& name) const override {
        return EqualNoCase(name, kDefaultDeviceDriver) || EqualNoCase(name, "Default") ||
               EqualNoCase(name, kDefaultDeviceName);
    }

private:
    std::optional<Device> FindDevice(const std::string& name) override {
        if (!IsDefaultDeviceName(name)) return FindListed(name);
        return allowDefault ? std::optional(GetDefaultDevice()) : std::nullopt;
    }

    bool AdjustFormat(platform::SoundStreamFormat& format) override {
        if (settings_.prefillOutput) format.filledBuffers = format.bufferCount - 1;
        return true;
    }

    int GetLatencyBuffers() const override { return settings_.bufferCount - 1; }
};

}  // namespace

std::unique_ptr<CAI_InternalDriver> CreateInternalDriver(int kind, bool isInput, CAI_InternalCallback& callback) {
    if (kind == kWave) return std::make_unique<CAI_Wave>(isInput, callback);
    if (kind == kDirectSound) return std::make_unique<CAI_DirectSound>(isInput, callback);
    return kind == kKernelStreaming ? std::make_unique<CAI_KernelStreaming>(isInput, callback) : nullptr;
}

}  // namespace audiointerface
