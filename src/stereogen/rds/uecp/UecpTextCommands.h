#pragma once

#include <array>
#include <string>
#include <string_view>

class RdsGenerator;

// Command lines such as "PS=CORVEX" or "RT=Now playing". Keeps the little that one command leaves for the next.
class UecpTextCommands {
public:
    void Apply(RdsGenerator& rds, std::string_view line);  // ignores what it does not know

    // Something else has changed the text on air, so the next command counts even if it repeats the last.
    void ForgetRadioText();

private:
    struct Tag {
        int type = -1;
        int start = -1;
        int length = -1;  // one less than the characters it covers
    };

    void SetRadioText(RdsGenerator& rds, std::string_view text);
    void SetTags(RdsGenerator& rds, std::string_view numbers);
    void SendRadioText(RdsGenerator& rds) const;

    bool scrollsDynamicPs_ = false;  // set by the command PARSE
    std::string radioText_;
    std::array<Tag, 2> tags_;
    bool sendsRadioText_ = false;  // what is on air is radioText_
};
