#pragma once

#include <cstdint>
#include <memory>
#include <string>

class CNfAudioSet;
class CNfBuilder;

namespace aoip {
class CSxRecvNf;
class CSxSendNf;
}  // namespace aoip

// The engine's audio over IP: two programme and two composite inputs; the three monitor outputs, the composite and its
// decoded audio as outputs. Switched off it has its pages, but neither a thread nor a socket.
class CCorvexSonaplex {
public:
    static constexpr int kInputCount = 2;  // of each of the two kinds

    struct Setup {
        bool isOn = false;
        int sampleRate = 48000;  // of the programme
        CNfAudioSet* composite = nullptr;
    };
    struct Monitors {
        const int32_t *const *headphone, *const *speaker, *const *aux;  // left and right of each
    };

    CCorvexSonaplex();
    ~CCorvexSonaplex();

    void Declare(CNfBuilder& tree, const Setup& setup);  // the pages of the current core
    void Start();                                        // once the settings are loaded
    void SignalStop();
    void Stop();  // while the tree is still there

    // --- Audio thread ---
    void ReadInputs(int frames);
    const int32_t* const* GetInput(int index) const;  // left and right of the block; null is silence
    const int32_t* GetMpxInput(int index) const;
    void FeedOutputs(const Monitors& monitors, int frames);

    // --- Maintenance timer ---
    void FollowAddress(uint32_t interfaceIp);  // 0: none
    bool TakesMonitors() const;
    std::string GetSourceText(int input) const;  // empty while it is switched off

    aoip::CSxRecvNf& GetReceivers();
    aoip::CSxSendNf& GetSenders();

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};
