#include "aoip/sxrp/HelpReply.h"

#include "aoip/messages/ProtocolText.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr struct {
    std::string_view topic;
    const char* line;
} kHelp[] = {
    {"VER", "VER displays version info, has no parameters"},
    {"SRC", "SRC subscribes all, or specify number, eg SRC 1"},
    {"DST", "DST subscribes all, or specify number, eg DST 1"},
    {"IP", "IP address x.x.x.x netmask x.x.x.x gateway x.x.x.x"},
    {"IP", "IP dhcp"},
    {"IP", "IP hostname name"},
    {"BEGIN", "BEGIN begins batch. Applies to SRC, DST."},
    {"EXE", "EXE executes batch. Applies to SRC, DST."},
    {"END", "END ends batch without executing. Applies to SRC, DST. Optional after EXE."},
    {"MTR", "MTR ICH/MTR OCH for I/O port based meters - Stereo only."},
    {"MTR", "MTR to see all I/O port based meters."},
    {"MTR", "MTR DST/MTR SRC for SX src/dst based meters. Any channel count."},
    {"MTR", "MTR X to see all SRC/DST based meters."},
    {"LVL", "LVL ICH 1/LVL OCH 1 for i/o port level detection."},
    {"LVL", "LVL DST 1/LVL SRC 1 for SX src/dst  level detection."},
    {"LVL", "see response for syntax."},
    {"LVL", "times are in milliseconds, levels are in centibels"},
    {"LOGIN", "LOGIN with no parameters grants write access if you're on the IP whitelist."},
    {"SAVE", "SAVE saves all settings immediately."},
    {"STAT", "STAT SRC to subscribe to source statistics."},
    {"STAT", "STAT DST to subscribe to destination statistics."},
    {"SET", "SET is accepted but ignored as there is nothing to set this way"},
    {"ADD", "ADD GPI to subscribe to GPI updates"},
    {"ADD", "ADD GPO to subscribe to GPO updates"},
    {"DEL", "DEL GPI to unsubscribe from GPI updates"},
    {"DEL", "DEL GPO to unsubscribe from GPO updates"},
    {"CFG", "CFG GPO to return or modify GPO configuration"},
    {"GPI", "GPI returns the state of all GPIs"},
    {"GPI", "GPI 1 returns the state of GPI 1"},
    {"GPO", "GPO returns the state of all GPOs"},
    {"GPO", "GPO 1 returns the state of GPO 1"},
    {"GPO", "GPO 1 hlxxx sets pin A high, pin B low, and leaves C-D-E alone"},
};

}  // namespace

std::string HelpReply(std::string_view arguments) {
    if (arguments.empty()) {
        return "HELP VER SRC DST IP BEGIN EXE END MTR LVL LOGIN SAVE STAT ADD DEL CFG GPI GPO SET\n"
               "HELP COMMAND for more info\n";
    }
    const std::string topic = ToUpperString(SplitTokens(arguments, true).front());
    const std::string prefix = "HELP " + topic + ": ";
    std::string reply;
    for (const auto& help : kHelp) {
        if (help.topic == topic) reply += prefix + help.line + "\n";
    }
    return reply.empty() ? prefix + "unknown\n" : reply;
}

}  // namespace aoip
