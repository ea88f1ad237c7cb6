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
    for (size_t end = list.find(kSchemeEnd); end != std::string_view::npos; end = list.find(kSchemeEnd, end + 1)) {
        const size_t blank = list.find_last_of(' ', end);
        if (blank != std::string_view::npos && blank + 1 < end) return blank + 1;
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
