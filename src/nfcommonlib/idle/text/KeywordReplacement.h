#pragma once

#include <cstdint>
#include <string>

class CKeywordReplacement;

class CKeywordReplacement_Callback {
public:
    // True, with its text in the output, when the keyword is known.
    virtual bool OnKeyword(CKeywordReplacement& replacer, int32_t callerValue, const std::string& keyword,
                           std::string& output) = 0;

protected:
    ~CKeywordReplacement_Callback() = default;
};

// Idle. Fills in the placeholders of a text: "Now playing: <title>". Unknown ones stay, and what is filled in is not
// searched again.
class CKeywordReplacement {
public:
    void SetCallback(CKeywordReplacement_Callback* callback, int32_t callerValue);
    void Replace(std::string& text);

private:
    CKeywordReplacement_Callback* callback_ = nullptr;
    int32_t callerValue_ = 0;
};
