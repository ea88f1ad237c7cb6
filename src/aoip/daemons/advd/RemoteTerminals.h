#pragma once

#include <map>
#include <span>

#include "aoip/daemons/advd/Advertiser.h"

namespace aoip {

struct CSxRemoteSource {
    uint32_t terminalAddress = 0;
    std::string terminalName;
    Tag tag;
    uint32_t id = 0, address = 0;
    uint8_t streamType = 0;
    std::string text;  // "EFC00015\tStudio@console", or without a name "EFC00015\tconsole"
};

// Whoever keeps the list of sources. Called by the daemon's thread.
class CAdvdCallback {
public:
    virtual bool AdvAddSource(const CSxRemoteSource& source) = 0;  // false: no room; it is offered again
    // Not quick: the terminal has changed its list, and will offer its sources anew.
    virtual void AdvDeleteTerminal(std::span<const uint32_t> terminalAddresses, bool isQuick) = 0;

protected:
    ~CAdvdCallback() = default;
};

// Listens to the advertisements of all terminals, our own among them.
class CRemoteTerminals {
public:
    static constexpr size_t kMaxTerminals = 1000;  // anybody can make them up

    CRemoteTerminals(const AdvdContext& context, CAdvdCallback& callback) : context_(context), callback_(callback) {}

    void AdvdHearTerminal(const CTaggedMessage& message);  // passes over other messages
    void Run();                                            // forgets those that have fallen silent

private:
    struct Identity {
        uint32_t address;
        uint16_t hardwareId;
        auto operator<=>(const Identity&) const = default;
    };
    struct Terminal {
        uint32_t version = 0;
        std::string name;
        size_t sourceCount = 0;  // as advertised
        std::vector<Tag> knownSources;
        TickMs heardTick = 0;
    };
    using Entry = std::pair<const Identity, Terminal>;

    void RequestFull(Identity identity, const CTaggedMessage& message, const CTaggedMessage& description);
    void HearSource(Entry& entry, Tag tag, const CTaggedMessage& description);
    void Trace(const char* what, const Entry& entry, const char* kind = "");
    void DropSilent();

    static constexpr int kShortestCheckMs = 500;

    const AdvdContext& context_;
    CAdvdCallback& callback_;
    std::map<Identity, Terminal> terminals_;
    CSpacing requests_{201}, drops_{12000};
    int changes_ = 0, checkPeriodMs_ = kShortestCheckMs;
    CDeadline check_;
};

}  // namespace aoip
