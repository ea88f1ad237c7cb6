#pragma once

#include <random>

#include "aoip/daemons/advd/OwnTerminal.h"

namespace aoip {

// What the parts of the advertisement daemon work with.
struct AdvdContext {
    const AdvdOptions& options;
    CDaemonConsole& console;
    COwnTerminal& own;
    SendMessage send;
};

// Tells the network of our sources. A short advertisement, about every 10 s, only names the version of the list; the
// full one follows each change, comes every 150 s, and on request.
class CAdvertiser {
public:
    CAdvertiser(const AdvdContext& context, uint32_t firstVersion);

    void OnChange();  // nothing is advertised before the first
    void OnNewInterface();
    void HandleRequest(const CTaggedMessage& message, uint32_t sender);  // passes over other messages
    void Run();                                                          // sends what is due

    bool HasStarted() const { return hasStarted_; }
    int GetIdleMs() const;

private:
    void NextVersion();
    bool IsForUs(const CTaggedMessage& request) const;
    bool NeedsNewVersion();
    void SendAdvertisement(AdvertisementType type);
    void AddSources(CTaggedWriter& message);
    CTaggedWriter DescribeTerminal(AdvertisementType type) const;
    int ChoosePeriodMs();
    int RandomMs(int least, int most) { return std::uniform_int_distribution(least, most)(random_); }

    const AdvdContext& context_;
    std::minstd_rand random_;
    uint32_t version_;
    bool hasStarted_ = false, isInterfaceNew_ = false;
    bool takesRequest_ = false;  // one after each periodic advertisement, however many terminals ask
    int nextSource_ = 0;         // a full advertisement goes out in pieces
    CDeadline periodic_, full_;
};

}  // namespace aoip
