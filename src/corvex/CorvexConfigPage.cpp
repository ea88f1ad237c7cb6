#include "corvex/CorvexConfigPage.h"

#include "corvex/input/CorvexInternalPlayback.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "platform/system/Installation.h"
#include "platform/system/SystemControl.h"

namespace {

constexpr NfChoiceRow kCardClockModes[] = {{"Internal", 0}, {"AES 1", 1}, {"AES 2", 2}, {"Word Clock", 3}};

// Every door to the network stays shut until the operator opens it.
constexpr NfRow kRows[] = {
    NfGroup("corvex_cfg", "Corvex"),
    {.key = "playback_folder",
     .title = "Music Library Folder|Library",
     .control = nfedit,
     .type = nfstring,
     .text = "d:\\music_library"},
    {.key = "ftp_password",
     .title = "FTP Password|FTP PW",
     .control = nfedit,
     .type = nfstring,
     .editStyle = kNfEditPassword,
     .maxText = quayserve::kMaxNameLength,
     .isValidText = CCorvexInternalPlayback::IsValidPassword},
    {.key = "snmpd_conf_path",
     .title = "SNMP Agent File",
     .control = nfedit,
     .type = nfstring,
     .text = "d:\\snmp\\etc\\snmp\\snmpd.conf"},
    {.key = "network_inputs",
     .title = "Network Audio Inputs|Net Inputs",
     .control = nftoggle,
     .set = NfFlag::BreakBefore},
    {.key = "audio_over_ip", .title = "Audio over IP|AoIP", .control = nftoggle},
    {.key = "udp_port", .title = "UDP Command Port|UDP Port", .control = nftoggle},
    {.key = "qm468_clock_mode",
     .title = "Card Clock Mode",
     .control = nfmultistring,
     .max = 3,
     .choices = kCardClockModes,
     .set = NfFlag::BreakBefore},
    {.key = "update_from_gui", .title = "Remote Software Update", .control = nftoggle},
};

}  // namespace

void DeclareCorvexConfigPage(CNfBuilder& config, CNfParameterCallback& owner) {
    const auto adaptToInstallation = [](CNfParameter& parameter, const NfRow&, int) {
        if (parameter.key == "snmpd_conf_path" && platform::IsInstalled())
            parameter.SetQuiet(platform::kSnmpSettingsPath);
    };
    CNfTableDeclarer(config, &owner).BeforeAdd(adaptToInstallation).Declare(kRows);
}
