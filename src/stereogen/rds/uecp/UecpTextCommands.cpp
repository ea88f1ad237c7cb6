#include "stereogen/rds/uecp/UecpTextCommands.h"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <cstdio>
#include <optional>

#include "nfcommonlib/text/StringHelpers.h"
#include "stereogen/rds/RdsInterface.h"
#include "stereogen/rds/text/RdsCharset.h"
#include "stereogen/rds/text/RdsExpander.h"

namespace {

constexpr size_t kNameLength = 8;
constexpr size_t kMessageLength = 64;
constexpr int kAfEntries = 25;

enum class Command {
    Ps,
    Ptyn,
    PsScript,
    DynamicPs,
    Parse,
    RadioText,
    Tags,
    Af,
    RtScript,
    TagsOff,
    Stereo,
    Music,
    Pi,
    Ta,
    Tp,
    Pty
};

struct Keyword {
    std::string_view text;
    Command command;
};

constexpr Keyword kKeywords[] = {
    {"PS", Command::Ps},
    {"PTYN", Command::Ptyn},
    {"QUILLONPS", Command::PsScript},
    {"DPS", Command::DynamicPs},
    {"PS_TEXT", Command::DynamicPs},
    {"DYNPS", Command::DynamicPs},
    {"DPS1", Command::DynamicPs},
    {"PARSE", Command::Parse},
    {"TEXT", Command::RadioText},
    {"RT", Command::RadioText},
    {"RT_TEXT", Command::RadioText},
    {"DYNRT", Command::RadioText},
    {"RT1", Command::RadioText},
    {"NEWS", Command::RadioText},
    {"RT+", Command::Tags},
    {"RTP", Command::Tags},
    {"RTPLUS", Command::Tags},
    {"AFCH", Command::Af},
    {"QUILLONRT", Command::RtScript},
    {"RTPRUN", Command::TagsOff},
    {"DI", Command::Stereo},
    {"MS", Command::Music},
    {"PI", Command::Pi},
    {"TA", Command::Ta},
    {"TP", Command::Tp},
    {"PTY", Command::Pty},
};

const Keyword* FindKeyword(std::string_view line) {
    constexpr std::string_view kSeparators = "= :";
    return std::find_if(std::begin(kKeywords), std::end(kKeywords), [&](const Keyword& candidate) {
        const size_t length = candidate.text.size();
        return line.size() > length && kSeparators.find(line[length]) != kSeparators.npos &&
               EqualNoCase(line.substr(0, length), candidate.text);
    });
}

std::string Escaped(std::string_view text) {
    return RdsEscapeText(text, kRdsScriptCharacters);
}

// The next of several numbers, with the separator behind it.
std::optional<int> TakeNumber(std::string_view& text) {
    if (text.empty() || !IsDigit(text[0])) return std::nullopt;
    int number = 0;
    while (!text.empty() && IsDigit(text[0])) {
        number = std::min(number * 10 + (text[0] - '0'), INT_MAX / 100);
        text.remove_prefix(1);
    }
    if (!text.empty() && (text[0] == ' ' || text[0] == ',' || text[0] == ';')) text.remove_prefix(1);
    return number;
}

// All digits of the text, whatever stands between them.
std::optional<uint64_t> CollectDigits(std::string_view text, unsigned base) {
    std::optional<uint64_t> number;
    for (char c : text) {
        const char letter = static_cast<char>(c | 0x20);
        const unsigned digit = IsDigit(c) ? c - '0' : letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : base;
        if (digit < base) number = number.value_or(0) * base + digit;
    }
    return number;
}

void SetAfCodes(RdsGenerator& rds, std::string_view numbers) {
    StGen_SetUecpAfListActive(rds, false);
    for (int entry = 0; entry < kAfEntries; ++entry) {
        const std::optional<int> code = TakeNumber(numbers);
        if (!code) numbers = {};
        StGen_SetAf(rds, entry, code.value_or(-1), RdsCaller::Uecp);
    }
}

}  // namespace

bool UecpTextCommands::IsCommand(std::string_view line) {
    return FindKeyword(line) != std::end(kKeywords);
}

void UecpTextCommands::Apply(RdsGenerator& rds, std::string_view line) {
    const Keyword* const keyword = FindKeyword(line);
    if (keyword == std::end(kKeywords)) return;
    const std::string text = AutomationTextToRds(line.substr(keyword->text.size() + 1));
    const std::string_view argument = text;
    const bool flag = !argument.empty() && argument[0] & 1;

    switch (keyword->command) {
        case Command::Ps:
            return StGen_SetPsText(rds, Escaped(argument.substr(0, kNameLength)), true, RdsCaller::Uecp);
        case Command::Ptyn:
            StGen_SetPtyn(rds, Escaped(argument.substr(0, kNameLength)), RdsCaller::Uecp);
            return StGen_SetPtynEnabled(rds, !argument.empty(), RdsCaller::Uecp);
        case Command::PsScript:
            return StGen_SetPsText(rds, RdsDropFileCommands(argument), false, RdsCaller::Uecp);
        case Command::DynamicPs:
            return StGen_SetPsText(rds, (scrollsDynamicPs_ ? "<" : "") + Escaped(argument.substr(0, kMessageLength)),
                                   false, RdsCaller::Uecp);
        case Command::Parse:
            scrollsDynamicPs_ = flag;
            return;
        case Command::RadioText:
            return SetRadioText(rds, argument.substr(0, kMessageLength));
        case Command::Tags:
            return SetTags(rds, argument);
        case Command::Af:
            return SetAfCodes(rds, argument);
        case Command::RtScript:
            StGen_SetRtText(rds, RdsDropFileCommands(argument), false, RdsCaller::Uecp);
            return StGen_SetRtEnabled(rds, true, RdsCaller::Uecp);
        case Command::TagsOff:
            tags_ = {};
            if (IsOnAir(rds)) SendRadioText(rds);
            return;
        case Command::Stereo:
            return StGen_SetStereoFlag(rds, flag, RdsCaller::Uecp);
        case Command::Music:
            return StGen_SetMusicSpeech(rds, flag, RdsCaller::Uecp);
        case Command::Pi:
            if (const auto pi = CollectDigits(argument, 16))
                StGen_SetPi(rds, static_cast<int>(*pi & 0xFFFF), RdsCaller::Uecp);
            return;
        case Command::Ta:
            return StGen_SetTa(rds, flag, RdsCaller::Uecp);
        case Command::Tp:
            return StGen_SetTp(rds, flag, RdsCaller::Uecp);
        case Command::Pty:
            return StGen_SetPty(rds,
                                static_cast<int>(std::min<uint64_t>(CollectDigits(argument, 10).value_or(0), INT_MAX)),
                                RdsCaller::Uecp);
    }
}

// The operator, the now-playing reader and other senders set texts too.
bool UecpTextCommands::IsOnAir(const RdsGenerator& rds) const {
    return textNumber_ != 0 && textNumber_ == StGen_GetRtTextNumber(rds);
}

void UecpTextCommands::SetRadioText(RdsGenerator& rds, std::string_view text) {
    if (text == radioText_ && IsOnAir(rds)) return;
    radioText_ = text;
    StGen_SetRtText(rds, Escaped(radioText_), true, RdsCaller::Uecp);
    StGen_SetRtEnabled(rds, true, RdsCaller::Uecp);
    textNumber_ = StGen_GetRtTextNumber(rds);
}

void UecpTextCommands::SetTags(RdsGenerator& rds, std::string_view numbers) {
    for (Tag& tag : tags_) {
        tag = {};
        for (int* value : {&tag.type, &tag.start, &tag.length}) *value = TakeNumber(numbers).value_or(-1);
        const bool isValid = tag.type >= 0 && tag.type < 64 && tag.start >= 0 && tag.start < 64 && tag.length >= 0 &&
                             tag.start + tag.length <= 64;
        const bool isFiller = tag.type == 0 && tag.start == 0 && tag.length == 0;
        if (!isValid || isFiller) tag = {};
    }
    if (IsOnAir(rds)) SendRadioText(rds);
}

// The stored text as a script, with the markers of its tags. Tags cannot overlap: the later one is left out.
void UecpTextCommands::SendRadioText(RdsGenerator& rds) {
    std::string script;
    const Tag* open = nullptr;
    for (int position = 0; position < static_cast<int>(radioText_.size()); ++position) {
        for (const Tag& tag : tags_) {
            if (tag.start != position || open) continue;
            open = &tag;
            char marker[8];
            std::snprintf(marker, sizeof(marker), "\\+%02d", tag.type % 100);
            script += marker;
        }
        script += Escaped(std::string_view(radioText_).substr(position, 1));
        if (open && open->start + open->length == position) {
            script += "\\-";
            open = nullptr;
        }
    }
    StGen_SetRtText(rds, script, true, RdsCaller::Uecp);
    textNumber_ = StGen_GetRtTextNumber(rds);
}
