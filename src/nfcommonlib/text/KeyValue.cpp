#include "nfcommonlib/text/KeyValue.h"

void SerializePair(const CStdStringKeyValue& pair, CSerialize& out) {
    constexpr int kKeyId = 1000, kValueId = 1001;
    out.Clear();
    out.AddString(kKeyId, pair.key);
    out.AddString(kValueId, pair.value);
}
