#include "corvex/CorvexMonitoring.h"

#include "corvex/input/CorvexInput.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfprocbase/status/NfProcBaseStatus.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"

namespace {

const std::string kMibFile = "Corvex-MIB.txt";

}  // namespace

void CCorvexMonitoring::OfferMib(CNfHttpOptions& options) {
    options.downloads.push_back({.filePath = GetModuleFolder() + kMibFile, .urlPath = "/" + kMibFile});
}

void CCorvexMonitoring::Declare(CNfBuilder& tree, CNfProcBaseStatus& status, CNfHttp* http,
                                const std::string& agentSettingsFile) {
    DeclareSnmp(tree, status, agentSettingsFile);
    DeclareAlarms(tree);
    snmpPage_.Enter(http, link_);
}

// Whatever is published needs its line in data/snmp/items.txt.
void CCorvexMonitoring::DeclareSnmp(CNfBuilder& tree, CNfProcBaseStatus& status, const std::string& agentSettingsFile) {
    snmplink::CMibwrightInitStruct setup{
        .builder = &tree,
        .agentSettingsFile = agentSettingsFile,
        .extraPageText = "Download MIB file " + HtmlLinkTo("/" + kMibFile, "here") + "<br><br>"};
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        if (tree.GetParameter(i)->key == "presetname") setup.published.push_back(tree.GetParameter(i));
    }
    for (const char* const key :
         {"status_cpu", "status_ram", "status_cpu_trap", "status_ram_trap", "status_disk_trap"}) {
        setup.published.push_back(status.FindStatusParameter(key));
    }
    (void)link_.Init(setup);  // it has logged why not, and the station stays on the air
}

void CCorvexMonitoring::DeclareAlarms(CNfBuilder& tree) {
    tree.SetGroupTitle(MakeTitle("Current Alarms|Current\nAlarms|Cur Alarms"), "current_alarms");
    auto composite = CNfParameter::ConstructLinked(nullptr, tree.FindParameterByName("status_composite"), "alarms");
    composite->priority = 0;  // the header has its master
    tree.AddParameter(std::move(composite));
    std::vector<CNfParameter*> told = input_.GetToldAlarms();
    told.push_back(tree.FindParameterByName("alarm_mpx_output"));
    // A traffic announcement is no trouble.
    alarms_.Init({.builder = &tree,
                  .included = input_.GetStateAlarms(),
                  .excluded = {tree.FindParameterByName("rds_ta_status")},
                  .told = told});
}

void CCorvexMonitoring::RequestStop() {
    link_.PrimeKill();
    alarms_.StopTimer();
}

void CCorvexMonitoring::Stop() {
    snmpPage_.Leave();
    link_.Stop();
    alarms_.Stop();
}
