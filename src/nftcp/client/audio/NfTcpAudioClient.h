#pragma once

#include <atomic>
#include <list>
#include <memory>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nftcp/client/NfTcpClientService.h"

class CNfTcpAudioRecv;
class CNfTcpClient;
class CVirtualPreset_section;

// Monitoring audio in the client. Once the link is measured it chooses the format that the link can carry; from then on
// it asks the engine for just those channels that somebody in this program is connected to. A link that is too slow for
// any format leaves the tree without audio sets.
class CNfTcpAudioClient : public CNfTcpClientService, private CNfParameterCallback, private CSimpleThreadHandler {
public:
    explicit CNfTcpAudioClient(CNfTcpClient& client);
    ~CNfTcpAudioClient() override;

    static int ChooseFormat(int bytesPerSecond, int wish);

    bool HandlePackage(CNfTcpClientInterface&, const SimpleComm::CPackage& package, bool& error,
                       std::string& errorText) override;
    void OnLinkMeasured() override;
    void OnLinkClosed(CNfTcpClientInterface&) override;
    void ReleaseTree() override;
    void LoadSettings(CVirtualPreset_SectionContainer& settings) override;
    CNfParameter* GetAudioBufferParameter() override { return audioBuffer_.get(); }
    std::string GetAudioFormat() override;

private:
    // Follows the listeners of one audio set.
    class CNfTcpAudioClient_Set : private CNfAudioSetCallback {
    public:
        CNfTcpAudioClient_Set(CNfAudioSet& set, CSimpleThread& thread) : audioSet(set), thread_(thread) {
            audioSet.RegisterCallback(this);
        }
        ~CNfTcpAudioClient_Set() override { audioSet.UnregisterCallback(this); }

        bool TakeChange() { return hasChanged_.exchange(false); }
        bool UpdateMask();  // true when it is a new one

        CNfAudioSet& audioSet;
        uint32_t channelMask = 0;

    private:
        void OnClientsChanged(CNfAudioSet*) override {
            hasChanged_ = true;
            thread_.Wake();
        }

        CSimpleThread& thread_;
        std::atomic<bool> hasChanged_{true};
    };

    void OfferSets(int format, int bytesPerSecond);
    void CreateAudioBuffer();
    void LoadAudioBuffer();
    void SendOptions();
    bool SendUsage();
    void ThreadProc(CSimpleThread& thread) override;
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) override;

    CNfTcpClient& client_;
    CVirtualPreset_section* settings_ = nullptr;
    bool isMeasured_ = false;
    std::unique_ptr<CNfTcpAudioRecv> receiver_;
    std::list<CNfTcpAudioClient_Set> sets_;  // those that can be listened to
    std::unique_ptr<CNfParameter> audioBuffer_;
    CSimpleThread thread_{"CNfTcpAudioClient::maintenance_thread", this};
};
