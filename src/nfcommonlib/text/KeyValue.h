#pragma once

#include <string>

#include "nfcommonlib/data/encodings/Serialize.h"

struct CStdStringKeyValue {
    std::string key;
    std::string value;
};

// The pair as a run of its own: item 1000 is the key, item 1001 the value.
void SerializePair(const CStdStringKeyValue& pair, CSerialize& out);
