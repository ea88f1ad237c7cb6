#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

class CNfParameter;
class CNfTcpMirror;

// What a client shows about its link: local parameters of its tree, and the counters behind them. Any thread may count
// and show; until it is opened, showing does nothing.
class CNfTcpLinkStatistics {
public:
    void Declare(CNfTcpMirror& tree, bool isVisible);
    void Open() { isOpen_ = true; }  // the tree is complete
    void Reset();                    // with the tree, while no thread of the link runs

    void CountSent(int payloadBytes) { sent_.Count(payloadBytes); }
    void CountReceived(int payloadBytes) { received_.Count(payloadBytes); }

    void ShowPing(int ms);
    void ShowBenchmark(const std::string& bandwidth, const std::string& audioFormat);
    void ShowNoAnswer(const std::string& text);  // empty while the engine answers
    void ShowRates();                            // once a second
    void ShowTotals(int64_t sessionMs);

    static std::string GetBandwidthText(int bytesPerSecond);

private:
    struct Traffic {
        void Count(int payloadBytes);
        std::atomic<uint32_t> thisSecond{0};
        std::atomic<uint64_t> total{0};
    };
    void Show(int row, uint64_t value);
    void Show(int row, const std::string& text);

    Traffic sent_, received_;
    std::vector<CNfParameter*> parameters_;
    std::atomic<bool> isOpen_{false};
};
