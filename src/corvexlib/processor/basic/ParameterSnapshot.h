#pragma once

#include <memory>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"

// The values that a list of parameters had at some moment, kept in copies of them. Presets carry it as one coded text.
class CParameterSnapshot {
public:
    void Init(const CNfParameterList& live);  // which outlives this and gains no more parameters

    void Take();
    const CNfParameterList& GetValues() const { return list_; }

    std::string Encode() const;
    // False for an empty or damaged text. What a text of another version lacks gets its present value.
    [[nodiscard]] bool Decode(const std::string& text);

private:
    const CNfParameterList* live_ = nullptr;
    std::vector<std::unique_ptr<CNfParameter>> copies_;
    CNfParameterList list_;
};

// A hidden parameter for such a text.
std::unique_ptr<CNfParameter> MakeSnapshotParameter(CNfParameterCallback* owner, const char* key, const char* title);
