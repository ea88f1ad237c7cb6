#include "aoip/sxrp/SxRP_session.h"

#include <algorithm>
#include <utility>

#include "aoip/sxrp/HelpReply.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace aoip {
namespace {

// None is used here, but somebody may try that of another device, and the live log is no place for it. A terminal may
// send something of its own before the word.
std::string WithoutPassword(const std::string& line) {
    const std::string upper = ToUpperString(line);
    const size_t found = std::min(upper.find("LOGIN"), upper.find("PASSWD"));
    return found == std::string::npos ? line : line.substr(0, found + 5) + "...";
}

}  // namespace

CSxRP_session::CSxRP_session(const Setup& setup)
    : setup_(setup),
      client_{CSxRPQuery(setup.engine, this), setup.peer == kLocalhost},
      objects_(client_, setup.engine, setup.gpio),
      check_(kRoutingProtocol, setup.peer) {
    CTcpConsoleSettings console{.name = "SxRP client at " + FormatIpAddress(setup.peer), .basePort = 1930};
    console_.Start(console);
}

// --- Bytes and lines ---

bool CSxRP_session::Feed(std::string_view bytes, TickMs now) {
    client_.now = now;
    if (!check_.Admit(bytes)) return false;
    input_.Append(bytes);
    while (std::optional<std::string> line = input_.TakeLine()) {
        constexpr std::string_view kZero("\0", 1);  // behind a line end of some clients, or within it
        TrimLeft(*line, kZero);
        line->resize(std::min(line->find('\0'), line->size()));
        if (line->ends_with('\r')) line->pop_back();
        if (!isDaemon_) {  // they pass on what other devices say
            std::string text = platform::TextInWindows1252(platform::TextFromOutside(*line));
            speaksUtf8_ |= text != *line;
            ApplyBackspaces(text);
            line = std::move(text);
        }
        console_.Write(WithoutControls(WithoutPassword(*line)) + "\n");
        RecogniseDaemon(*line);
        if (!Dispatch(*line)) Send("ERROR 1000 bad command\n");
        EchoOutput();
    }
    return !input_.IsOverlong();
}

void CSxRP_session::RecogniseDaemon(const std::string& line) {
    constexpr size_t kOpeningLines = 3;
    if (firstLines_.size() == kOpeningLines) return;
    firstLines_.push_back(line);
    if (setup_.peer != kLocalhost && !setup_.isOwnAddress) return;
    const bool isRouter = firstLines_ == Tokens{"VER", "IP", "SET"};
    if (!isRouter && firstLines_ != Tokens{"IP", "SET", "SRC"}) return;
    console_.Printf("SxRP from %s\n", isRouter ? "GPIOR" : "ADVD");
    isDaemon_ = client_.mayWrite = true;
}

bool CSxRP_session::Dispatch(std::string_view line) {
    using Self = CSxRP_session;
    static constexpr struct {
        std::string_view word;
        bool (Self::*handle)(std::string_view word, std::string_view arguments);
        bool needsBlank = true;
    } kCommands[] = {{"VER", &Self::OnVersion},     {"SRC", &Self::OnChannel},
                     {"DST", &Self::OnChannel},     {"IP", &Self::OnNetwork},
                     {"BEGIN", &Self::OnBatch},     {"EXE", &Self::OnBatch},
                     {"END", &Self::OnBatch},       {"MTR", &Self::OnMeter},
                     {"LVL", &Self::OnLevel},       {"LOGIN", &Self::OnLogin, false},
                     {"PASSWD", &Self::OnPassword}, {"SAVE", &Self::OnSave, false},
                     {"CFG", &Self::OnGpio},        {"ADD", &Self::OnGpio},
                     {"DEL", &Self::OnGpio},        {"GPI", &Self::OnGpio},
                     {"GPO", &Self::OnGpio},        {"SET", &Self::OnSet, false},
                     {"STAT", &Self::OnStatistics}, {"HELP", &Self::OnHelp},
                     {"HLP", &Self::OnHelp},        {"?", &Self::OnHelp}};
    for (const auto& [word, handle, needsBlank] : kCommands) {
        if (!EqualNoCase(line.substr(0, word.size()), word)) continue;
        std::string_view arguments = line.substr(word.size());
        if (needsBlank && !arguments.empty()) {
            if (arguments.front() != ' ') return false;
            arguments.remove_prefix(1);
        }
        return (this->*handle)(word, arguments);
    }
    return false;
}

void CSxRP_session::Tick(TickMs now) {
    client_.now = now;
    for (const auto& object : objects_.all) object->Tick();
}

void CSxRP_session::SampleMeters() {
    if (!usesMeters_) return;
    for (CSxRP_CmdMTR* const meter : objects_.meters) meter->Sample();
}

void CSxRP_session::EchoOutput() {
    console_.Write(std::string_view(client_.output).substr(std::exchange(echoedBytes_, client_.output.size())));
}

std::string CSxRP_session::TakeOutput() {
    EchoOutput();
    echoedBytes_ = 0;
    const std::string text = AddCarriageReturns(std::exchange(client_.output, {}));
    return speaksUtf8_ ? platform::Utf8FromText(text) : platform::TextInWindows1252(text);
}

// --- The session itself ---

bool CSxRP_session::OnVersion(std::string_view /*word*/, std::string_view arguments) {
    if (!arguments.empty()) return false;
    const CSxRPQuery& query = client_.query;
    const auto text = [&](SxQuery kind) { return Quotable(query.GetText(kind)); };
    Send(FormatString(
        "VER SXRP:1.3 DEVN:\"%s\" NSRC:%i NDST:%i NGPI:%zu NGPO:%zu PRODUCT:\"%s\" MODEL:\"%s\" SVER:\"%s\"\n",
        text(SxQuery::DeviceName).c_str(), query.GetInt(SxQuery::SourceCount), query.GetInt(SxQuery::DestinationCount),
        objects_.gpis.size(), objects_.gpos.size(), text(SxQuery::Product).c_str(), text(SxQuery::Model).c_str(),
        text(SxQuery::Version).c_str()));
    return true;
}

// The arguments begin with their blank.
bool CSxRP_session::OnLogin(std::string_view /*word*/, std::string_view arguments) {
    if (GetIpWhitelist().IsAllowed(setup_.peer)) return client_.mayWrite = true;
    if (!arguments.empty() && arguments.front() != ' ') return false;
    Send(arguments.size() > 1 ? "ERROR 1004 passwd unsupported, use ip whitelist\n"
                              : "ERROR 1004 access denied, not on whitelist\n");
    return true;
}

bool CSxRP_session::OnPassword(std::string_view /*word*/, std::string_view /*arguments*/) {
    if (client_.mayWrite) Send("ERROR 1004 passwd unsupported, use ip whitelist instead\n");
    return client_.mayWrite;
}

bool CSxRP_session::OnSave(std::string_view /*word*/, std::string_view /*arguments*/) {
    if (!client_.mayWrite || client_.query.GetInt(SxQuery::MaySave) == 0) return false;
    client_.query.Call(SxQuery::Save);
    return true;
}

bool CSxRP_session::OnSet(std::string_view /*word*/, std::string_view /*arguments*/) {
    Send("SET SXCLK_PRIO:0\n");
    return true;
}

bool CSxRP_session::OnHelp(std::string_view /*word*/, std::string_view arguments) {
    Send(HelpReply(arguments));
    return true;
}

bool CSxRP_session::OnBatch(std::string_view word, std::string_view arguments) {
    if (!client_.mayWrite || !arguments.empty()) return false;
    const auto step = word == "BEGIN" ? &CSxRP_CmdBase::BatchBegin
                      : word == "EXE" ? &CSxRP_CmdBase::BatchExecute
                                      : &CSxRP_CmdBase::BatchEnd;
    if (word == "EXE") setup_.server.BroadcastBegin();
    for (const auto& object : objects_.all) (*object.*step)();
    if (word == "EXE") setup_.server.BroadcastEnd();
    return true;
}

// --- Its objects ---

template <class Object>
Object* CSxRP_session::FindOrRefuse(const std::vector<Object*>& list, std::string_view number) {
    const int place = ReadInteger(number);
    if (place >= 1 && place <= std::ssize(list)) return list[place - 1];
    Send("ERROR 1002 bad port number\n");
    return nullptr;
}

void CSxRP_session::SendAll(std::initializer_list<const List*> lists) {
    Send("BEGIN\n");
    for (const List* const list : lists) {
        for (CSxRP_CmdBase* const object : *list) object->Command({});
    }
    Send("END\n");
}

void CSxRP_session::SendOne(const List& list, std::string_view number) {
    if (CSxRP_CmdBase* const object = FindOrRefuse(list, number)) object->Command({});
}

bool CSxRP_session::OnChannel(std::string_view word, std::string_view arguments) {
    const List& list = word == "SRC" ? objects_.sources : objects_.destinations;
    const Tokens tokens = SplitTokens(arguments, false);
    if (tokens.empty()) {
        SendAll({&list});
    } else if (CSxRP_CmdBase* const object = FindOrRefuse(list, tokens[0])) {
        if (!object->Command(tokens)) return false;
        object->Tick();
    }
    return true;
}

bool CSxRP_session::OnStatistics(std::string_view /*word*/, std::string_view arguments) {
    const Tokens tokens = SplitTokens(arguments, true);
    const std::string family = tokens.empty() ? "" : ToUpperString(tokens[0]);
    const List& list = family == "SRC" ? objects_.sourceStatistics : objects_.destinationStatistics;
    if (tokens.empty()) {
        Send("ERROR 1005 \"STAT\" must specify object. Try HELP STAT\n");
    } else if ((family != "SRC" && family != "DST") || tokens.size() > 2) {
        Send("ERROR 1005 \"STAT " + tokens[0] + "\" not supported\n");
    } else if (tokens.size() == 1) {
        SendAll({&list});
    } else {
        SendOne(list, tokens[1]);
    }
    return true;
}

bool CSxRP_session::OnMeter(std::string_view /*word*/, std::string_view arguments) {
    usesMeters_ = true;
    const Tokens tokens = SplitTokens(arguments, true);
    const CCommandObjects::Levels* const levels = tokens.empty() ? nullptr : objects_.FindLevels(tokens[0]);
    if (tokens.empty()) {
        SendAll({&objects_.inputPorts.meters, &objects_.outputPorts.meters});
    } else if (EqualNoCase(arguments, "X")) {
        SendAll({&objects_.sourceLevels.meters, &objects_.destinationLevels.meters});
    } else if (!levels || tokens.size() > 2) {
        return false;
    } else if (tokens.size() == 1) {
        SendAll({&levels->meters});
    } else {
        SendOne(levels->meters, tokens[1]);
    }
    return true;
}

bool CSxRP_session::OnLevel(std::string_view /*word*/, std::string_view arguments) {
    const Tokens tokens = SplitTokens(arguments, true);
    const CCommandObjects::Levels* const levels = tokens.size() < 2 ? nullptr : objects_.FindLevels(tokens[0]);
    if (!levels) return false;
    if (CSxRP_CmdBase* const object = FindOrRefuse(levels->alarms, tokens[1])) object->Command(tokens);
    return true;
}

bool CSxRP_session::OnNetwork(std::string_view /*word*/, std::string_view arguments) {
    return objects_.ip->Command(SplitTokens(arguments, true));
}

// "GPO 1 hlxxx", "ADD GPI", "CFG GPO 2 NAME:Door"
bool CSxRP_session::OnGpio(std::string_view word, std::string_view arguments) {
    using Verb = CSxRP_CmdGPIO::Verb;
    const Verb verb = word == "CFG"   ? Verb::Configure
                      : word == "ADD" ? Verb::Add
                      : word == "DEL" ? Verb::Delete
                                      : Verb::State;
    Tokens tokens = SplitTokens(arguments, false);
    if (verb == Verb::State) tokens.emplace(tokens.begin(), word);
    const std::string family = tokens.empty() ? "" : ToUpperString(tokens[0]);
    if (family != "GPO" && (family != "GPI" || verb == Verb::Configure)) return false;
    const std::vector<CSxRP_CmdGPIO*>& ports = family == "GPO" ? objects_.gpos : objects_.gpis;

    std::optional<std::string> reply = "";
    if (tokens.size() == 1) {
        for (CSxRP_CmdGPIO* const port : ports) *reply += port->Handle(verb, {}).value_or("");
        if (ports.size() > 1 && verb != Verb::Delete) reply = "BEGIN\n" + *reply + "END\n";
    } else if (CSxRP_CmdGPIO* const port = FindOrRefuse(ports, tokens[1])) {
        reply = port->Handle(verb, std::span(tokens).subspan(2));
    }
    if (reply) Send(*reply);
    return reply.has_value();
}

}  // namespace aoip
