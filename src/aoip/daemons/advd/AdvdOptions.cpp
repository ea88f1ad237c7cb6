#include "aoip/daemons/advd/AdvdOptions.h"

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr struct {
    std::string_view name;
    bool AdvdOptions::*field;
} kSwitches[] = {{"-m", &AdvdOptions::dumpsMessages},
                 {"-hex", &AdvdOptions::dumpsBytes},
                 {"-debug", &AdvdOptions::debug},
                 {"-dadv", &AdvdOptions::debugsAdvertising},
                 {"-dsac", &AdvdOptions::debugsAllocation},
                 {"-dspy", &AdvdOptions::debugsListening},
                 {"-testmode", &AdvdOptions::isTest},
                 {"-help", &AdvdOptions::wantsHelp},
                 {"--help", &AdvdOptions::wantsHelp},
                 {"/?", &AdvdOptions::wantsHelp},
                 {"?", &AdvdOptions::wantsHelp}};

constexpr struct {
    std::string_view name;
    int AdvdOptions::*field;
    bool impliesTest = false;
} kNumbers[] = {{"-t", &AdvdOptions::allocationTimeoutMs},
                {"-sacp", &AdvdOptions::allocationPeriodMs},
                {"-ttl", &AdvdOptions::timeToLive},
                {"-testmode_delay", &AdvdOptions::testDelayMs},
                {"-testmode_TxBCH", &AdvdOptions::testBaseChannel, true},
                {"-testmode_SHAB", &AdvdOptions::testShareable, true}};

constexpr char kUsage[] =
    "advd [-port n] [-ip a.b.c.d] [-ttl n] [-xcld X-Y] [-t ms] [-sacp ms]\n"
    "     [-debug] [-dadv] [-dsac] [-dspy] [-m] [-hex] [-df file]\n"
    "     [-testmode] [-testmode_TxBCH n] [-testmode_INIP a.b.c.d] [-testmode_SHAB n] [-testmode_delay ms]\n";

void ReadExcludedRange(const std::string& text, AdvdOptions& options, CDaemonConsole& console) {
    const size_t dash = text.find('-');
    const std::optional<int> first = LeadingNumber(text);
    const std::optional<int> last = dash == text.npos ? std::nullopt : LeadingNumber(text.substr(dash + 1));
    if (!first || !last || *last < *first)
        return console.Print("WARN: error parsing exclude range.  Continuing...\r\n");
    options.firstExcluded = *first;
    options.lastExcluded = *last;
}

// False when the option takes no value.
bool ReadValue(const std::string& name, const std::string& value, AdvdOptions& options, CDaemonConsole& console) {
    for (const auto& number : kNumbers) {
        if (name != number.name) continue;
        options.*number.field = ReadInteger(value);
        options.isTest |= number.impliesTest;
        return true;
    }
    if (name == "-port") {
        options.server.port = static_cast<uint16_t>(ReadInteger(value));
        console.Print("advd: using sxrp port %i\r\n", options.server.port);
    } else if (name == "-ip") {
        if (const uint32_t address = ParseIpAddressMask(value)) options.server.ip = address;
        console.Print("advd: using sxrp ip %s\r\n", value.c_str());
    } else if (name == "-testmode_INIP") {
        options.testInterface = ParseIpAddressMask(value);
        options.isTest = true;
    } else if (name == "-xcld") {
        ReadExcludedRange(value, options, console);
    } else if (name == "-df") {
        console.SetFile(value);
    } else {
        return name == "-fspy";
    }
    return true;
}

}  // namespace

AdvdOptions ParseAdvdOptions(const Arguments& arguments, CDaemonConsole& console) {
    AdvdOptions options;
    options.onlyListens = !arguments.empty() && GetFileNamePart(arguments[0]) == "advspy";
    for (size_t i = 1; i < arguments.size(); ++i) {
        for (const auto& option : kSwitches) options.*option.field |= arguments[i] == option.name;
        if (i + 1 < arguments.size() && ReadValue(arguments[i], arguments[i + 1], options, console)) ++i;
    }
    if (options.wantsHelp) console.Print("%s", kUsage);
    return options;
}

}  // namespace aoip
