#include "nfcommonlib/net/MaskLogins.h"

namespace {

constexpr std::string_view kSchemeEnd = "://";

// Up to the last "@", since a password may hold any character, also one that makes the address unusable.
std::string MaskLogin(std::string_view address) {
    const size_t userEnd = address.rfind('@'), schemeEnd = address.find(kSchemeEnd);
    if (userEnd == std::string_view::npos) return std::string(address);
    const size_t userStart = schemeEnd < userEnd ? schemeEnd + kSchemeEnd.size() : 0;
    return std::string(address.substr(0, userStart)) + "***" + std::string(address.substr(userEnd));
}

// Where the second address of a list begins: at a scheme behind a blank.
size_t FindNextAddress(std::string_view list) {
    size_t wordStart = 0;
    for (size_t i = 0; i < list.size(); ++i) {
        if (list[i] == ' ') wordStart = i + 1;
        if (wordStart > 0 && wordStart < i && list.substr(i).starts_with(kSchemeEnd)) return wordStart;
    }
    return list.size();
}

}  // namespace

std::string MaskLogins(std::string_view addresses) {
    std::string masked;
    while (!addresses.empty()) {
        const size_t next = FindNextAddress(addresses);
        masked += MaskLogin(addresses.substr(0, next));
        addresses.remove_prefix(next);
    }
    return masked;
}
