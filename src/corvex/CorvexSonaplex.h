#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

class CNfAudioSet;
class CNfBuilder;
class CNfPbNetConfig;

namespace aoip {
class CSxGPIO;
class CSxGPIO_Callback;
class CSxRPNf;
}  // namespace aoip

// The engine's audio over IP: two programme and two composite inputs; the three monitor outputs, the composite and its
// decoded audio as outputs; the routing protocol, with the network's contacts. Switched off it has its pages, but
// neither a thread nor a socket.
class CCorvexSonaplex {
public:
    static constexpr int kInputCount = 2;  // of each of the two kinds

    struct Setup {
        bool isOn = false;
        int sampleRate = 48000;  // of the programme
        CNfAudioSet* composite = nullptr;
        std::function<void()> saveSettings;  // when a routing controller says so; on the server's thread
    };
    struct Monitors {
        const int32_t *const *headphone, *const *speaker, *const *aux;  // left and right of each
    };

    CCorvexSonaplex();
    ~CCorvexSonaplex();

    void Declare(CNfBuilder& tree, const Setup& setup);                                // the pages of the current core
    void InitGpio(int inputPorts, int outputPorts, aoip::CSxGPIO_Callback& callback);  // which SignalStop ends
    void Start();                                                                      // once the settings are loaded
    void SetWebPort(int port);
    void SignalStop();
    void Stop();  // while the tree is still there

    // --- Audio thread ---
    void ReadInputs(int frames);
    const int32_t* const* GetInput(int index) const;  // left and right of the block; null is silence
    const int32_t* GetMpxInput(int index) const;
    void FeedOutputs(const Monitors& monitors, int frames);

    // --- Maintenance timer ---
    void FollowNetwork(const CNfPbNetConfig& adapter);
    bool IsOn() const;
    bool TakesMonitors() const;
    std::string GetSourceText(int input) const;  // empty while it is switched off

    // After Declare.
    aoip::CSxRPNf& GetRouting();
    aoip::CSxGPIO& GetGpio();

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};
