#pragma once

#include <string>

#include "corvexlib/rds/RdsMessageAge.h"
#include "platform/threads/Clock.h"

class CRdsParameterSet;
class RdsGenerator;
struct UecpLinkState;

// Reads the RDS signal of an external composite input. Texts are in the RDS character set, empty when nothing is
// received.
class CRdsMonitor {
public:
    virtual ~CRdsMonitor() = default;
    virtual std::string GetPs() = 0;
    virtual std::string GetRt() = 0;
    virtual bool GetClockTime(platform::SystemTime& time) = 0;
};

// Shows in the status parameters what is on air, and puts the default texts on air when automation has been silent.
class CRdsStatus {
public:
    CRdsStatus(const CRdsParameterSet& parameters, CRdsMonitor* monitor, platform::TickMs now)
        : parameters_(parameters), monitor_(monitor), messageAge_(now), lastAgeUpdate_(now) {}

    // Every 250 ms. injectionLevel in percent.
    void Update(RdsGenerator& rds, const UecpLinkState& link, float injectionLevel, platform::TickMs now);

private:
    void UpdateMessageAge(platform::TickMs now);
    void UpdateServers(const UecpLinkState& link) const;
    void ShowOff() const;
    void ShowInternal(RdsGenerator& rds, float injectionLevel) const;
    void ShowExternal(const RdsGenerator& rds, float injectionLevel) const;
    void ShowOnAir(const std::string& ps, const std::string& rt, const char* alarmText = nullptr) const;

    const CRdsParameterSet& parameters_;
    CRdsMonitor* const monitor_;
    CRdsMessageAge messageAge_;
    platform::TickMs lastAgeUpdate_;
};
