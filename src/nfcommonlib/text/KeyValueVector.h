#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/data/lists/SortedLookup.h"

struct CStdStringKeyValue {
    std::string key;
    std::string value;
};

// The arguments of a query text "key=value&key=value". Keys ignore case.
class CStdStringKeyValueVector : private CBinarySearchManagerCallback<CStdStringKeyValue*> {
public:
    CStdStringKeyValueVector();
    virtual ~CStdStringKeyValueVector() = default;

    int Parse(std::string_view query);      // replaces the contents; returns the number of pairs
    std::string GetValue(const char* key);  // "" when there is none
    int GetCount() override { return static_cast<int>(pairs_.size()); }
    CStdStringKeyValue* GetItem(int i) override { return &pairs_[i]; }

    // The pair as a run of its own: item 1000 is the key, item 1001 the value.
    static void SerializePair(const CStdStringKeyValue& pair, CSerialize& out);

private:
    std::vector<CStdStringKeyValue> pairs_;
    CBinarySearchManager<CStdStringKeyValue*> index_;
};
