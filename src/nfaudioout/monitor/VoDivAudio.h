#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfaudioout/monitor/PlaybackDownmix.h"
#include "nfaudioout/monitor/VoDivAudioDeviceList.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CNfBuilder;
class CNfObjectMgr;
class CVirtualPreset_section;
class CVoDivAudio_VCTD;
struct NfRow;

struct CVoDivAudioSetup {
    CVirtualPreset_section* section = nullptr;  // keeps the choices; without it the builder's tree does
    CStringAbbr title, enableTitle;
    bool isMultichannelDefault = false;  // surround is played as it is, where the subclass can
    CNfObjectMgr* sources = nullptr;     // whose audio lists can be listened to
    std::string keySuffix;
    CNfBuilder* builder = nullptr;
};

// What all outputs share that play an audio set on a local device, in the engine and in the remote GUI: the link to the
// set, the choice of a device, an enable switch, the surround down-mix, and titles that name the source. A subclass
// does what concerns the device. It calls Init from its own initialisation, and Shutdown before it is destroyed.
//
// Audio threads only try the locks, and lose a block when one is busy.
class CVoDivAudio : public CNfAudioClient, public CNfParameterCallback {
public:
    CVoDivAudio();
    ~CVoDivAudio() override;

    void Init(const CVoDivAudioSetup& setup);
    void Shutdown();

    void SetAudioSet(CNfAudioSet* set);  // null: none
    virtual void Apply();                // opens or closes the device, as switch, device choice and set ask
    void RefreshDeviceList();
    void SelectDevice(int index);                      // of the list, and applies that
    void AttachTitleDisplay(CNfParameter& parameter);  // its title follows the source until Shutdown
    bool IsDownmixActive() const;

    const CVoDivAudioDeviceList& GetDeviceList() const { return devices_; }
    CVoDivAudioDeviceList& GetSourceList() { return sourceLists_; }
    CStringAbbr GetSourceTitle() const;  // empty without a set

    // Null where the subclass has none.
    CNfParameter* GetEnableParameter() const { return enable_; }
    CNfParameter* GetRefreshParameter() const { return refresh_; }
    CNfParameter* GetAllowDownmixParameter() const { return allowDownmix_; }
    CNfParameter* GetDownmixParameter() const { return downmix_; }

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CVoDivAudio - nfguilib\\nfguiaudio"; }

protected:
    // --- The device ---
    virtual bool HasDeviceList() { return false; }
    virtual int GetDeviceCount() { return 0; }
    virtual void GetDeviceInfo(int /*index*/, std::string& /*title*/, std::string& /*name*/) {}
    virtual void BeforeDeviceRescan() {}
    void FindStoredDevice();  // looks whether the one that was chosen last is back, and selects it
    virtual bool TranslatesDeviceName() { return false; }
    virtual std::string TranslateDeviceName(const std::string& name) { return name; }
    virtual void OpenDevice(const std::string& /*name*/, CNfAudioSet& /*set*/) {}  // also while it is open
    virtual void CloseDevice() {}
    virtual bool Supports51() { return false; }
    virtual bool Supports71() { return false; }

    // --- Its parameters ---
    virtual bool HasEnableParameter() { return false; }
    virtual void InitSubclassParametersFirst() {}
    virtual void InitSubclassParameters() {}
    virtual CNfParameter* GetMuteParameter() { return nullptr; }
    std::unique_ptr<CNfParameter> MakeParameter(const NfRow& row);  // with the key suffix
    // Loads it from the section and keeps it; without a section it goes to the builder, if there is one.
    CNfParameter* AddOwnParameter(std::unique_ptr<CNfParameter> parameter);
    std::unique_ptr<CNfParameter> TakeOwnParameter(
        CNfParameter* parameter);  // for a tree; null when it is not kept here

    // --- Audio threads ---
    virtual void PushAudio(const int32_t* const* /*buffers*/, int /*channels*/, int /*frames*/) {}
    // For PushAudio: down-mixes its own copy of the block in place. It has as many rows as a surround set.
    void ApplyChannelConfiguration(int32_t* const* block, int frames);

    void OnAttached() override { Apply(); }
    void OnSourceChanged() override { Apply(); }
    void OnTitleChanged() override { UpdateTitles(); }
    void OnListTitleChanged() override { UpdateTitles(); }
    void UpdateTitles();

    std::atomic<bool> takesTimedPath_{true};  // blocks when they are due, not when they arrive

private:
    void OnAudio(const int32_t* const* buffers, int channels, int frames) final;
    void OnAudioChannel(const int32_t* buffer, int frames) final { OnAudio(&buffer, 1, frames); }
    void OnAudio2(const int32_t* const* buffers, int channels, int frames) final;
    void OnAudioChannel2(const int32_t* buffer, int frames) final { OnAudio2(&buffer, 1, frames); }
    void DeliverAudio(const int32_t* const* buffers, int channels, int frames);

    void ListSources();
    CNfParameter* Keep(std::unique_ptr<CNfParameter> parameter);
    void DeclareDownmix();
    std::string GetStoredDeviceName() const;
    void RescanDevices();

    CVoDivAudioSetup setup_;
    CVoDivAudioDeviceList devices_, sourceLists_;

    std::vector<std::unique_ptr<CNfParameter>> ownParameters_;  // those that stand in no tree
    CNfParameter *enable_ = nullptr, *refresh_ = nullptr, *allowDownmix_ = nullptr, *downmix_ = nullptr;
    std::vector<std::unique_ptr<CVoDivAudio_VCTD>> titleDisplays_;

    std::atomic<bool> isInitialised_{false};
    std::atomic<int> playback_{kPlayLtRt2};
    CPlaybackDownmix downmixer_;
    CSimpleCritSec shutdownLock_{"CVoDivAudio::mutexShutdown"}, audioLock_{"CVoDivAudio::mutexHasAudio"};
};
