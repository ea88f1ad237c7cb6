#include "platform/idle/DnsText.h"

#include <algorithm>

#include <arpa/nameser.h>
#include <netdb.h>
#include <resolv.h>

namespace platform {

DnsStatus QueryDnsText(const std::string& name, std::vector<std::string>& strings) {
    struct __res_state resolver {};
    if (res_ninit(&resolver) != 0) return kDnsServerFailure;
    std::vector<uint8_t> answer(NS_MAXMSG);
    const int length = res_nquery(&resolver, name.c_str(), ns_c_in, ns_t_txt, answer.data(), NS_MAXMSG);
    const int error = resolver.res_h_errno;
    res_nclose(&resolver);
    if (length < 0)
        return error == HOST_NOT_FOUND ? kDnsNoSuchName : error == NO_DATA ? kDnsNoRecords : kDnsServerFailure;
    answer.resize(std::min(static_cast<size_t>(length), answer.size()));
    return ReadDnsTextAnswer(answer, strings);
}

DnsStatus ReadDnsTextAnswer(std::span<const uint8_t> answer, std::vector<std::string>& strings) {
    ns_msg message;
    if (ns_initparse(answer.data(), static_cast<int>(answer.size()), &message) != 0) return kDnsBadAnswer;
    DnsStatus status = kDnsNoRecords;
    for (int i = 0; i < ns_msg_count(message, ns_s_an); ++i) {
        ns_rr record;
        if (ns_parserr(&message, ns_s_an, i, &record) != 0) return kDnsBadAnswer;
        if (ns_rr_type(record) != ns_t_txt) continue;
        status = kDnsOk;
        for (std::span<const uint8_t> rest(ns_rr_rdata(record), ns_rr_rdlen(record)); !rest.empty();) {
            const size_t length = rest[0];
            if (length >= rest.size()) return kDnsBadAnswer;
            const auto text = rest.subspan(1, length);
            strings.emplace_back(text.begin(), text.end());
            rest = rest.subspan(1 + length);
        }
    }
    return status;
}

}  // namespace platform
