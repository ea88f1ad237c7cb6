#include "nftcp/server/NfTcpLogin.h"

#include <algorithm>
#include <utility>

#include "nftcp/protocol/NfTcpAuth.h"

namespace {

constexpr platform::TickMs kPauseMs = 1000;  // after a wrong guess

}  // namespace

void CNfTcpLogin::SetRules(const CNfTcpLoginRules& rules) {
    const std::lock_guard guard(lock_);
    rules_ = rules;
}

bool CNfTcpLogin::SetPassword(int level, const std::string& text) {
    if (level < 0) return false;
    const auto position = static_cast<size_t>(level);
    const std::lock_guard guard(lock_);
    rules_.passwords.resize(std::max(rules_.passwords.size(), position + 1));
    return std::exchange(rules_.passwords[position], text) != text;
}

bool CNfTcpLogin::IsPasswordSet() const {
    const std::lock_guard guard(lock_);
    return HasAdminPassword() || rules_.blankPasswordAllowed;
}

bool CNfTcpLogin::IsOpen(bool isLocal) const {
    const std::lock_guard guard(lock_);
    return (isLocal && TrustsLocal()) || (!HasAdminPassword() && rules_.blankPasswordAllowed);
}

CNfTcpLogin::Verdict CNfTcpLogin::Check(bool isLocal, uint32_t challenge, std::span<const uint8_t> answer) const {
    const std::lock_guard guard(lock_);
    if (isLocal && TrustsLocal()) return rules_.administratorLevel;
    if (!HasAdminPassword())
        return rules_.blankPasswordAllowed ? Verdict(rules_.administratorLevel) : NfTcpRefusal::BlankPassword;
    if (answer.empty() || answer.front() != kNfTcpAuthForm) return NfTcpRefusal::ClientTooOld;

    CNfTcpAuth::Digest digest;
    if (answer.size() <= digest.size()) return NfTcpRefusal::WrongPassword;
    std::copy_n(answer.begin() + 1, digest.size(), digest.begin());
    for (size_t level = 0; level < rules_.passwords.size(); ++level) {
        CNfTcpAuth auth;
        auth.ComputeDigest(rules_.passwords[level], challenge);
        if (!rules_.passwords[level].empty() && auth.Matches(digest)) {
            return level == 0 ? rules_.administratorLevel : static_cast<int>(level);
        }
    }
    return NfTcpRefusal::WrongPassword;
}

bool CNfTcpLogin::Queue::IsClosed() const {
    return wrongGuess && platform::TickCount() - *wrongGuess < kPauseMs;
}

CNfTcpLogin::CTurn::CTurn(CNfTcpLogin& login, std::string host) : login_(login), host_(std::move(host)) {
    const std::lock_guard guard(login_.turnLock_);
    std::erase_if(login_.queues_,
                  [](const auto& queue) { return queue.second.callers.empty() && !queue.second.IsClosed(); });
    login_.queues_[host_].callers.push_back(this);
}

CNfTcpLogin::CTurn::~CTurn() {
    const std::lock_guard guard(login_.turnLock_);
    std::erase(login_.queues_[host_].callers, this);
}

std::optional<CNfTcpLogin::Verdict> CNfTcpLogin::CTurn::Check(bool isLocal, uint32_t challenge,
                                                              std::span<const uint8_t> answer) {
    const std::lock_guard guard(login_.turnLock_);
    Queue& queue = login_.queues_[host_];
    if (queue.callers.front() != this || queue.IsClosed()) return std::nullopt;
    const Verdict verdict = login_.Check(isLocal, challenge, answer);
    if (verdict == Verdict(NfTcpRefusal::WrongPassword)) queue.wrongGuess = platform::TickCount();
    return verdict;
}
