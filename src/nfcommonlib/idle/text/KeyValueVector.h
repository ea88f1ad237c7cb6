#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/data/lists/SortedLookup.h"
#include "nfcommonlib/text/KeyValue.h"

// Idle; web pages take the arguments from their CNfHttpRequest. The arguments of a query text "key=value&key=value".
// Keys ignore case.
class CStdStringKeyValueVector : private CBinarySearchManagerCallback<CStdStringKeyValue*> {
public:
    CStdStringKeyValueVector();
    virtual ~CStdStringKeyValueVector() = default;

    int Parse(std::string_view query);      // replaces the contents; returns the number of pairs
    std::string GetValue(const char* key);  // "" when there is none
    int GetCount() override { return static_cast<int>(pairs_.size()); }
    CStdStringKeyValue* GetItem(int i) override { return &pairs_[i]; }

private:
    std::vector<CStdStringKeyValue> pairs_;
    CBinarySearchManager<CStdStringKeyValue*> index_;
};
