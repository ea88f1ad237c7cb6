// Feeds the readers of outside input with random scripts, frames and command lines. Build with the asan preset:
// rds_fuzz SECONDS [SEED]
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "platform/threads/Clock.h"
#include "stereogen/rds/RdsEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"
#include "stereogen/rds/text/RdsTextSlot.h"
#include "stereogen/rds/uecp/UecpElements.h"
#include "stereogen/rds/uecp/UecpFrame.h"
#include "stereogen/rds/uecp/UecpLinkState.h"
#include "stereogen/rds/uecp/UecpTextCommands.h"

namespace {

class Source {
public:
    explicit Source(unsigned seed) : random_(seed) {}

    int Below(int limit) { return static_cast<int>(random_() % limit); }

    // Mostly pieces that mean something, now and then any byte, seldom a very long text.
    std::string Script() {
        static const char* const pieces[] = {"/",        ":",    "<",     ">",      "|",  "\\",  "\\T",
                                             "\\D02y",   "\\+",  "\\+TI", "\\-",    "\"", "\\F", "\\R\"a\"",
                                             "\\f\"b\"", "\\W",  "1=2s",  "..",     ",",  "=",   "-1",
                                             "9t",       "1.5s", "HELLO", "WORLD ", " ",  "0"};
        std::string text;
        const int count = Below(50) == 0 ? 9000 : Below(30);
        while (static_cast<int>(text.size()) < count) {
            if (Below(8) == 0) {
                text += static_cast<char>(Below(256));
            } else {
                text += pieces[Below(std::size(pieces))];
            }
        }
        return text;
    }

    std::string CommandLine() {
        static const char* const words[] = {"PS",        "PTYN", "QUILLONPS", "DPS", "PARSE", "TEXT", "RT+", "AFCH",
                                            "QUILLONRT", "RT",   "RTPRUN",    "DI",  "PI",    "PTY",  "TA"};
        std::string line = std::string(words[Below(std::size(words))]) + "=";
        if (Below(2)) return line + Script();
        for (int i = Below(12); i > 0; --i) line += std::to_string(Below(80)) + ",";
        return line;
    }

    std::vector<uint8_t> Message() {
        std::vector<uint8_t> message;
        for (int i = 1 + Below(255); i > 0; --i)
            message.push_back(static_cast<uint8_t>(Below(3) ? Below(0x48) : Below(256)));
        return message;
    }

private:
    std::mt19937 random_;
};

void ExpandScript(Source& source, RdsTextSlot& slot) {
    RdsScriptCursor cursor;
    RdsScriptItem item;
    cursor.text.Assign(std::string_view(source.Script()).substr(0, kRdsScriptLength));
    const RdsFileReader reader = [&](const std::string&, int, bool) {
        return source.Script().substr(0, kRdsScriptLength);
    };
    const platform::SystemTime time = {.year = 2026, .hour = source.Below(24), .minute = source.Below(60)};
    // Files can make a script endless.
    for (int items = 0; !cursor.IsAtEnd() && items < 20; ++items) {
        RdsExpandItem(cursor, item, time, true, &reader);
        RdsBuildSegments(slot, item, 3.0f, source.Below(2));
    }
}

void ReceiveMessage(Source& source, RdsGenerator& rds, const UecpLinkState& link) {
    const std::vector<uint8_t> message = source.Message();
    for (std::span<const uint8_t> rest = message; !rest.empty();) {
        const int length = UecpApplyElement(rds, link, rest);
        if (length == 0) break;
        rest = rest.subspan(length);
    }
    UecpFrameReader().Read(message, [](std::span<const uint8_t> stuffed) { (void)DecodeUecpFrame(stuffed); });
}

}  // namespace

int main(int argc, char** argv) {
    const int seconds = argc > 1 ? std::atoi(argv[1]) : 60;
    Source source(argc > 2 ? std::atoi(argv[2]) : 1);
    RdsTextSlot name(8, true);
    RdsTextSlot message(64, false);
    UecpLinkState link;
    UecpTextCommands commands;
    RdsGenerator rds;
    StGen_SetEonEnabled(rds, true);

    long rounds = 0;
    long groups = 0;
    for (const int64_t end = platform::MonotonicUs() + seconds * int64_t{1'000'000}; platform::MonotonicUs() < end;
         ++rounds) {
        ExpandScript(source, source.Below(2) ? name : message);
        link.filterOn = source.Below(2);
        link.programmeService = source.Below(4);
        ReceiveMessage(source, rds, link);
        commands.Apply(rds, source.CommandLine());
        RdsGroup group;
        for (int i = 0; i < 20; ++i) groups += rds.encoder->NextGroup(group);
    }
    std::printf("%ld rounds, %ld groups\n", rounds, groups);
}
