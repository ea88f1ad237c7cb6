#pragma once

#include <string>

#include "corvex/input/InputSources.h"
#include "quayserve/Quayserve.h"
#include "simpleplayback/SimplePlaybackNf.h"

class CCorvexInput;
class CNfHttp;

// The station's own music, for when every input is dead, and the FTP server by which it gets onto the disk.
class CCorvexInternalPlayback : public CPlaybackOverlay,
                                private CSimplePlaybackNf_Callback,
                                private quayserve::CQuayserve_Callback {
public:
    struct Setup {
        std::string libraryFolder;  // empty: neither playback nor server
        std::string ftpPassword;    // too short: no server
        std::string logFolder, dumpFolder;
    };
    static bool IsValidPassword(std::string_view password);  // as a setting; the empty one is

    explicit CCorvexInternalPlayback(CCorvexInput& input) : input_(input) {}

    void Init(CNfBuilder& tree, int sampleRate, const Setup& setup);  // a page of its own
    // The history page and the FTP server. Returns what has gone wrong, if anything; playback works all the same.
    std::string StartServing(CNfHttp* http);
    void SetWhitelist(const CIpWhitelist& list) { server_.GetWhitelist().Assign(list); }
    void RequestStop();
    void Stop();

    bool ProcessBlock(int32_t* const* programme, int frames) override { return block_.ProcessBlock(programme, frames); }
    bool IsReady() override { return block_.IsReady(); }
    CNfParameter* GetSwitch() const override { return block_.GetSwitch(); }
    bool IsEnabled() const override { return block_.IsEnabled(); }
    void SetStandIn(bool on) override { block_.SetStandIn(on); }
    void PlayNext() override { block_.PlayNext(); }

private:
    bool HasServer() const;
    quayserve::CQuayserveConfig MakeServerConfig() const;
    bool MayDownload(const std::string& path) const;
    void OnAddParametersBeforeEnable(CNfBuilder& tree) override;
    void OnAddParametersAfterEnable(CNfBuilder&) override {}
    bool OnFtpEvent(quayserve::FtpEvent event, const std::string& path, const std::string& secondPath) override;

    CCorvexInput& input_;
    CNfBuilder* tree_ = nullptr;
    Setup setup_;
    bool isOpen_ = false;  // the library lies where others may read and write
    CSimplePlaybackNf block_;
    CNfHttpRegistration page_;
    quayserve::CQuayserve server_;
};
