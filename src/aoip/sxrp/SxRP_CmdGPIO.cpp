#include "aoip/sxrp/SxRP_CmdGPIO.h"

#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

// The value may hold colons of its own, as an address with a port does.
std::optional<std::string> ValueOf(std::span<const std::string> settings, std::string_view key) {
    for (const std::string& setting : settings) {
        const size_t colon = setting.find(':');
        if (colon != setting.npos && EqualNoCase(setting.substr(0, colon), key))
            return Unquote(setting.substr(colon + 1));
    }
    return std::nullopt;
}

}  // namespace

std::optional<std::string> CSxRP_CmdGPIO::Handle(Verb verb, std::span<const std::string> settings) {
    if (verb == Verb::Add || verb == Verb::Delete) {
        const std::string reply = verb == Verb::Add ? Print() : "";
        followsState_ = verb == Verb::Add;
        return reply;
    }
    if (settings.empty() || !isOutput_) return verb == Verb::Configure ? PrintCfg() : Print();
    if (!client_.mayWrite) return std::nullopt;
    if (verb == Verb::Configure) {
        Configure(settings);
    } else {
        SetPins(settings);
    }
    return "";
}

void CSxRP_CmdGPIO::Tick() {
    if (followsState_ && GetMask() != lastMask_) SendPrint();
    if (lastConfiguration_ && DescribeCfg() != lastConfiguration_) client_.Send(PrintCfg());
}

std::string CSxRP_CmdGPIO::Print() {
    const uint8_t mask = GetMask();
    const int changed = followsState_ ? mask ^ lastMask_ : 0;
    lastMask_ = mask;
    std::string letters;
    for (int pin = 0; pin < CSxGPIO::kPinsPerPort; ++pin) {
        const char* const levels = changed >> pin & 1 ? "LH" : "lh";
        letters += levels[mask >> pin & 1];
    }
    return FormatString("%s %i %s\n", isOutput_ ? "GPO" : "GPI", number_, letters.c_str());
}

std::string CSxRP_CmdGPIO::DescribeCfg() const {
    const auto text = [this](SxQuery kind) { return Quotable(client_.query.GetIndexedText(kind, number_ - 1)); };
    return FormatString("CFG GPO %i NAME:\"%s\" SRCA:\"%s\"\n", number_, text(SxQuery::GpoName).c_str(),
                        text(SxQuery::GpoSource).c_str());
}

void CSxRP_CmdGPIO::Configure(std::span<const std::string> settings) const {
    const CSxRPQuery& query = client_.query;
    if (const auto name = ValueOf(settings, "name")) query.SetIndexedText(SxQuery::SetGpoName, number_ - 1, *name);
    if (const auto source = ValueOf(settings, "srca"))
        query.SetIndexedText(SxQuery::SetGpoSource, number_ - 1, *source);
}

void CSxRP_CmdGPIO::SetPins(std::span<const std::string> settings) {
    const std::string letters = ToUpperString(settings[0].substr(0, CSxGPIO::kPinsPerPort));
    const int durationMs = ReadInteger(ValueOf(settings, "duration").value_or(""));
    int bit = (number_ - 1) * CSxGPIO::kPinsPerPort;
    for (const char letter : letters) {
        if (letter == 'H' || letter == 'L') gpio_.SetBit(bit, false, letter == 'H', durationMs);
        ++bit;
    }
}

}  // namespace aoip
