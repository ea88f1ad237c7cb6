#include "newframeworklib/tree/NfField.h"

#include "newframeworklib/NfLog.h"
#include "nfcommonlib/text/StringHelpers.h"

void* CNfTableRecord::Find(const NfFieldRef& field, int i, const char* row) const {
    if (!field.find) return nullptr;
    const char* fault = nullptr;
    if (field.recordType != type_) {
        fault = "names a field of another record";
    } else if (field.count > 0 && i >= field.count) {
        fault = "has fewer variables than items";
    }
    if (!fault) return field.find(record_, i);
    NfLog(kLogError, "\"%s\" (%i) %s", row, i, fault);
    return nullptr;
}

std::string NfNumbered(const char* text, int i) {
    std::string out = text;
    SearchReplace(out, "{i}", std::to_string(i));
    SearchReplace(out, "{n}", std::to_string(i + 1));
    return out;
}
