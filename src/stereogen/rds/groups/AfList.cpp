#include "stereogen/rds/groups/AfList.h"

#include <algorithm>

namespace {

constexpr int kMethodB = 2;
constexpr int kPairsPerHeader = 12;

// Codes one after the other; the pairs fill up by themselves.
class PairWriter {
public:
    explicit PairWriter(std::vector<AfPair>& pairs) : pairs_(pairs) {}

    void Add(int code) {
        if (!half_ && pairs_.size() == kAfPairsMax) return;
        if (half_) {
            pairs_.back().second = static_cast<uint8_t>(code);
        } else {
            pairs_.push_back({static_cast<uint8_t>(code), kAfFiller});
        }
        half_ = !half_;
    }
    void EndPair() { half_ = false; }

private:
    std::vector<AfPair>& pairs_;
    bool half_ = false;
};

void AddReceivedList(const RdsService& service, std::vector<AfPair>& pairs) {
    PairWriter writer(pairs);
    for (const auto& byte : service.uecpAfList) {
        const uint8_t code = byte;
        if (code == 0 || pairs.size() == kAfPairsMax) break;
        writer.Add(code);
    }
}

void AddMethodA(const RdsService& service, std::vector<AfPair>& pairs) {
    int codes[kRdsAfEntries];
    int count = 0;
    for (int code : service.af) {
        if (code > 0) codes[count++] = code;
    }
    PairWriter writer(pairs);
    writer.Add(kAfCountBase + count);
    for (int i = 0; i < count; ++i) {
        if (codes[i] < RdsService::kAfCodes) {
            writer.Add(codes[i]);
        } else {
            // Low-band channels take a pair of their own: 205 is the first of them, its code is 1.
            writer.EndPair();
            writer.Add(kAfLowBandFollows);
            writer.Add(codes[i] - RdsService::kAfCodes + 1);
        }
    }
}

// Each pair names the main frequency and another one; their order tells the same programme (ascending) from a regional
// variant. The odd count of frequencies in the header is what receivers know the method by.
void AddNetwork(const RdsService::AfNetwork& network, std::vector<AfPair>& pairs) {
    const int main = network.mainCode;
    int pairsOfHeader = kPairsPerHeader;
    for (int set = 0; set < 2; ++set) {
        for (int code = 1; code < RdsService::kAfCodes; ++code) {
            if (!network.sets[set][code] || code == main) continue;
            if (pairsOfHeader == kPairsPerHeader) {
                pairs.push_back({kAfCountBase + 1, static_cast<uint8_t>(main)});
                pairsOfHeader = 0;
            }
            ++pairsOfHeader;
            const auto [low, high] = std::minmax(main, code);
            pairs.push_back({static_cast<uint8_t>(set ? high : low), static_cast<uint8_t>(set ? low : high)});
            pairs[pairs.size() - 1 - pairsOfHeader].first += 2;
        }
    }
}

void AddMethodB(const RdsService& service, int& network, std::vector<AfPair>& pairs) {
    const int networks = service.extendedMode ? kRdsAfNetworks : 1;
    for (int tried = 0; tried < networks; ++tried) {
        network = (network + 1) % networks;
        if (service.afNetworks[network].mainCode <= 0) continue;
        AddNetwork(service.afNetworks[network], pairs);
        break;
    }
    if (pairs.empty()) pairs.push_back({kAfCountBase, kAfCountBase});
}

}  // namespace

void BuildAfPairs(const RdsService& service, int& network, std::vector<AfPair>& pairs) {
    pairs.clear();
    if (service.uecpAfListActive) AddReceivedList(service, pairs);
    if (!pairs.empty()) return;
    if (service.afMethod == kMethodB) {
        AddMethodB(service, network, pairs);
    } else {
        AddMethodA(service, pairs);
    }
}
