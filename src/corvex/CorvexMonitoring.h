#pragma once

#include <string>
#include <vector>

#include "nfprocbase/status/NfPbHttpStatus.h"
#include "snmplink/Mibwright.h"
#include "snmplink/MibwrightAlarms.h"

class CCorvexInput;
struct CNfHttpOptions;

// How the station learns of trouble: the SNMP link, and the list of current alarms that the status page shows too.
class CCorvexMonitoring : public CNfPbHttpStatus_Alarms {
public:
    explicit CCorvexMonitoring(const CCorvexInput& input) : input_(input) {}

    static void OfferMib(CNfHttpOptions& options);

    CNfParameter* DeclareLocation(CNfBuilder& tree) { return link_.DeclareLocation(tree); }  // before the next
    // Two pages of the current core; behind all cores that have presets.
    void Declare(CNfBuilder& tree, CNfProcBaseStatus& status, CNfHttp* http, const std::string& agentSettingsFile);
    void WatchAlarms() { alarms_.Start(); }  // all are declared, and the settings are not loaded yet
    void RequestStop();
    void Stop();

    bool IsActive() override { return alarms_.HasUnacknowledged(); }
    std::vector<CNfParameter*> GetAlarms() override { return alarms_.GetLines(); }
    void Acknowledge() override { alarms_.Acknowledge(); }

private:
    void DeclareSnmp(CNfBuilder& tree, CNfProcBaseStatus& status, const std::string& agentSettingsFile);
    void DeclareAlarms(CNfBuilder& tree);

    const CCorvexInput& input_;
    snmplink::CMibwright link_;
    snmplink::CMibwright_Alarms alarms_;
    CNfHttpRegistration snmpPage_;
};
