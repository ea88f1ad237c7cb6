#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>

#include "audiointerface/AudioInterface.h"
#include "glisseo/mixing/ChannelRows.h"
#include "nfaudioout/monitor/VoDivAudio.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nfguipages/audio/listening/MonitorPath.h"
#include "nfguipages/audio/listening/PlainMonitorLevel.h"

namespace speakercomp {
class CSpeakerCompNf;
}

namespace nfgui {

// All that it points at outlives the output's Release.
struct CVoDivAudioOutputSettings : CVoDivAudioSetup {
    CStringAbbr volumeCaption;  // empty: "Client Volume"

    // What is done to the audio: the first of these three that there is.
    speakercomp::CSpeakerCompNf* master = nullptr;                  // made for 24-bit values; brings the volume
    std::function<void(int32_t* samples, int frames)> calibration;  // of a composite: 16-bit values, device's thread
    bool hasVolume = false, hasChannelProcessing = false;           // the output's own volume and limiters

    bool isMpx = false;  // plays composites as they are, at 192 kHz
    bool supports51 = true, supports71 = true;
    bool hasStatus = false;
    CNfParameter* audioBuffer = nullptr;  // the link's; a short one asks for short buffers here too

    audiointerface::DeviceKind deviceKind = audiointerface::kDirectSound;
    bool hasDeviceParameter = false;  // in place of the device list
    bool offersDisable = false, startsDisabled = false;
};

// Plays an audio set of the engine on a sound device of this computer.
//
//     the stream's thread   set -> down-mix -> path
//     the device's thread                      path -> loudspeaker management, or calibration -> device
//
// Its operations are for the GUI thread.
class CVoDivAudio_AI : public CVoDivAudio,
                       private audiointerface::CAudioInterface_Callback,
                       private CUtilityTimerCallback {
public:
    CVoDivAudio_AI();
    ~CVoDivAudio_AI() override;

    void Init(const CVoDivAudioOutputSettings& settings);
    void Stop();     // silent for good; the parameters stay
    void Release();  // and they go

    void Play(CNfAudioSet* set);  // whenever it is switched on and has a device; null: nothing
    void Apply() override;
    // Ten times a second: measures the delays, and opens a device again that was gone.
    void LookAfterDevice();

    bool IsDeviceOpen() const { return isOpen_; }
    int GetMonitorLatencyMs() const { return monitorLatencyMs_; }  // from a block that is due to the loudspeaker
    int GetDeviceLatencyMs() const { return deviceLatencyMs_; }    // from the loudspeaker management on

    // Null where the settings ask for none. The second volume is for the header, and names the source.
    CNfParameter* GetVolumeParameter(int index) const { return volumes_.at(index); }
    CNfParameter* GetConversionParameter() const { return conversion_; }
    CNfParameter* GetDeviceParameter() const { return deviceChoice_; }
    CNfParameter* GetStatusParameter() const { return status_; }

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CVoDivAudio_AI - nfguilib\\VoDivAudio_AI"; }

private:
    // CVoDivAudio
    bool HasDeviceList() override { return !settings_.hasDeviceParameter; }
    int GetDeviceCount() override { return static_cast<int>(device_.GetDevices().size()); }
    void GetDeviceInfo(int index, std::string& title, std::string& name) override;
    void BeforeDeviceRescan() override { device_.RefreshDeviceList(true); }
    bool TranslatesDeviceName() override { return settings_.hasDeviceParameter; }
    std::string TranslateDeviceName(const std::string& name) override;
    void OpenDevice(const std::string& name, CNfAudioSet& set) override;
    void CloseDevice() override;
    bool Supports51() override { return settings_.supports51; }
    bool Supports71() override { return settings_.supports71; }
    bool HasEnableParameter() override { return true; }
    void InitSubclassParameters() override;
    CNfParameter* GetMuteParameter() override;
    void PushAudio(const int32_t* const* buffers, int channels, int frames) override;

    void OnOutput(audiointerface::CAudioInterface& device, int32_t* const* channels, int frames) override;
    void OnTimer(CUtilityTimer* timer) override;

    CNfParameter* AddUnstored(std::unique_ptr<CNfParameter> parameter);
    void DeclareDeviceChoice();
    void DeclareVolumes();
    std::optional<CMonitorPath::Format> ChooseFormat(const CNfAudioSet& set) const;  // none: it cannot be played
    bool IsEnabled() const;
    void MeasureLatency();
    CStringAbbr MakeStatusText();

    CVoDivAudioOutputSettings settings_;
    CNfParameter *conversion_ = nullptr, *deviceChoice_ = nullptr, *status_ = nullptr;
    std::array<CNfParameter*, 2> volumes_{};
    std::vector<std::unique_ptr<CNfParameter>> unstored_;

    // Under the routing lock.
    CNfAudioSet *wantedSet_ = nullptr, *openSet_ = nullptr;
    std::string openName_;
    CMonitorPath::Format openFormat_;  // the device's thread reads it too
    bool isStopped_ = false;

    std::atomic<bool> isOpen_{false};
    std::atomic<const char*> idleReason_{"Idle"};   // null while it plays, or tries to
    double measuredMs_ = 0, measuredDeviceMs_ = 0;  // smoothed; 0 before the first measurement
    int monitorLatencyMs_ = 0, deviceLatencyMs_ = 0;
    uint32_t lastRetryTick_ = 0;

    CChannelRows downmixed_;  // of the stream's thread
    CMonitorPath path_;
    CPlainMonitorLevel level_;
    audiointerface::CAudioInterface device_;
    CUtilityTimer statusTimer_, meterTimer_;
};

}  // namespace nfgui
