#include "nfcommonlib/idle/text/KeyValueVector.h"

#include "nfcommonlib/text/StringHelpers.h"

CStdStringKeyValueVector::CStdStringKeyValueVector()
    : index_(*this, [](CStdStringKeyValue* pair) { return pair->key.c_str(); }) {}

int CStdStringKeyValueVector::Parse(std::string_view query) {
    const std::vector<std::string> pieces = SplitString(query, '&', {.unquote = true, .keepEmpty = true});
    pairs_.clear();
    for (const std::string& piece : pieces) {
        // Decoded only now: an encoded "=" belongs to the key or the value.
        const size_t equals = piece.rfind('=');
        const bool hasValue = equals != std::string::npos;
        pairs_.push_back({UrlDecode(piece.substr(0, equals)), hasValue ? UrlDecode(piece.substr(equals + 1)) : ""});
    }
    index_.Invalidate();
    return GetCount();
}

std::string CStdStringKeyValueVector::GetValue(const char* key) {
    const CStdStringKeyValue* pair = index_.FindNoCase(key);
    return pair ? pair->value : std::string();
}
