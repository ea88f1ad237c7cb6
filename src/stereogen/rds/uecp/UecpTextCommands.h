#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

class RdsGenerator;

// Command lines such as "PS=CORVEX" or "RT=Now playing". Keeps the little that one command leaves for the next.
class UecpTextCommands {
public:
    static bool IsCommand(std::string_view line);          // one that is known here
    void Apply(RdsGenerator& rds, std::string_view line);  // ignores what it does not know

private:
    struct Tag {
        int type = -1;
        int start = -1;
        int length = -1;  // one less than the characters it covers
    };

    void SetRadioText(RdsGenerator& rds, std::string_view text);
    void SetTags(RdsGenerator& rds, std::string_view numbers);
    void SendRadioText(RdsGenerator& rds);
    bool IsOnAir(const RdsGenerator& rds) const;

    bool scrollsDynamicPs_ = false;  // set by the command PARSE
    std::string radioText_;
    std::array<Tag, 2> tags_;
    uint32_t textNumber_ = 0;  // by which the RDS unit knows radioText_; 0 before the first
};
