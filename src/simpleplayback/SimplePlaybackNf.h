#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "glisseo/mixing/ChannelRows.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nftcpweb/NfHttpRequest.h"
#include "quayserve/QuayserveCallback.h"
#include "simpleplayback/SimplePlayback.h"

class CNfBuilder;
struct NfRow;

class CSimplePlaybackNf_Callback {
public:
    // For parameters of the owner beside the switch.
    virtual void OnAddParametersBeforeEnable(CNfBuilder& tree) = 0;
    virtual void OnAddParametersAfterEnable(CNfBuilder& tree) = 0;

protected:
    ~CSimplePlaybackNf_Callback() = default;
};

struct PlaybackBlockConfig {
    CSimplePlaybackNf_Callback* owner = nullptr;
    const char* enabledTitle = "Internal Playback|Internal\nPlayback|Playback|Play";
    int sampleRate = 48000;
    int maxBlockFrames = 2048;
    std::string root;  // of the library; empty: there is no playback
    bool wideSamples = false;
    const char* displayText = "";  // a line above the controls
    bool stationIdMode = false;
    std::string pageTitle = "Playback History";
    float startDelayS = 0;

    // --- Idle: no program sets these, so their defaults hold ---
    int channels = 2;
    bool enabledDefault = false;
    std::string pagePath = "/playback_log";
    bool trimSilence = true;
    std::string keySuffix;
    PlaybackMode defaultMode = PlaybackMode::RandomizeFolder;
    bool mixMode = false;  // the programme is turned down slowly under the playback, not replaced by it
};

// The player as a block of an engine: its parameters, its way into the programme, and its history as a web page.
class CSimplePlaybackNf : public CNfParameterCallback, public CNfHttpCustomHandler, private CSimplePlayback_Callback {
public:
    ~CSimplePlaybackNf() override { Stop(); }

    // Once, on the builder's current page. The player starts when the settings are loaded, and must be stopped before
    // the tree goes.
    void Init(CNfBuilder& tree, const PlaybackBlockConfig& config);
    void RequestStop();
    void Stop();

    // The audio thread, every block. True when playback was put into it.
    bool ProcessBlock(int32_t* const* programme, int frames);

    // The audio thread, after a block: whether it would sound as soon as it were switched on.
    bool IsReady() const { return player_ && delayFramesLeft_ == 0 && player_->IsReady(); }

    void PlayNext() {
        if (player_) player_->Skip(1);
    }
    bool IsEnabled() const;  // on purpose
    void SetEnabled(bool on);
    // It plays and its switch is on until this is called with false, unless somebody switches it on himself meanwhile.
    // Repeated for as long as it is wanted, since a preset may switch it off.
    void SetStandIn(bool on);
    CNfParameter* GetSwitch() const { return enabled_; }  // of the tree; null when there is no player

    bool HandleFileServerEvent(quayserve::FtpEvent event, const std::string& path, const std::string& secondPath);

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CSimplePlaybackNf"; }
    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
    bool NfHttp_GetMenuLink(std::string& title, std::string& path) override;

    // --- Idle: no program asks for this ---
    bool HasFolders() const { return player_ && player_->HasFolders(); }

private:
    CNfParameter* Declare(CNfBuilder& tree, NfRow row);
    void DeclareControls(CNfBuilder& tree);
    void FollowParameters();
    void FollowSwitch();
    void PutIntoProgramme(int32_t* const* programme, int frames, bool isDelivered);

    void OnFolderChanged(const std::string& name) override;
    void OnFileChanged(const std::string& text) override;
    void OnPlayedOnce() override;
    void OnFolderListChanged(const std::vector<std::string>& names) override;
    void OnAvailabilityChanged(bool available) override;

    PlaybackBlockConfig config_;
    std::optional<CSimplePlayback> player_;
    std::atomic<bool> isStarted_{false};
    std::vector<std::string> folderNames_;  // of the player's thread

    // Owned by the tree.
    CNfParameter *unavailable_ = nullptr, *enabled_ = nullptr, *folder_ = nullptr, *gain_ = nullptr;
    CNfParameter *fileName_ = nullptr, *title_ = nullptr, *previous_ = nullptr, *next_ = nullptr;
    CNfParameter *mode_ = nullptr, *restartMode_ = nullptr, *stationIds_ = nullptr;

    // Their values, for the audio thread.
    std::mutex followLock_;
    std::atomic<bool> isEnabled_{false}, isStandIn_{false}, restartsFromBeginning_{false};
    std::atomic<float> gainDb_{0};

    // Of the audio thread.
    CDitheredVolumeControl volume_, duck_;
    std::optional<CChannelRows> rows_;
    int delayFramesLeft_ = 0;
    bool isReading_ = true, wasEnabled_ = true, wasDelivered_ = false;
};
