#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "nftcp/protocol/NfTcpProtocol.h"
#include "platform/threads/Clock.h"

struct CNfTcpLoginRules {
    // Entry 0 is the administrator's, entry n that of access level n. An empty one of a level matches nothing.
    std::vector<std::string> passwords{""};
    bool blankPasswordAllowed = true;    // while entry 0 is empty everybody gets in as administrator; else nobody does
    bool trustLocalConnections = false;  // 127.0.0.1 is administrator without a password
    bool asksLocalForPassword = false;   // but only while entry 0 is empty
    int administratorLevel = 0;          // above 0, not even he reaches what is closed to that level
};

// Decides who gets in, and at which access level. Any thread.
class CNfTcpLogin {
public:
    using Verdict = std::variant<int, NfTcpRefusal>;  // the access level, or why there is none

    void SetRules(const CNfTcpLoginRules& rules);
    bool SetPassword(int level, const std::string& text);  // true when that was a change
    bool IsPasswordSet() const;                            // somebody can log in from outside
    bool IsOpen(bool isLocal) const;                       // lets such a caller in as administrator unasked

    // The answer is the payload of the client's eNfTcp_Auth.
    Verdict Check(bool isLocal, uint32_t challenge, std::span<const uint8_t> answer) const;

    // The same for a caller from this address, who has come with this object. Whoever guesses wrong closes his address
    // for a second, or many connections could try passwords fast. Callers from there are served in the order of their
    // coming, so that somebody who guesses on and on behind the operators' router doesn't crowd them out.
    class CTurn {
    public:
        CTurn(CNfTcpLogin& login, std::string host);
        ~CTurn();
        CTurn(const CTurn&) = delete;
        CTurn& operator=(const CTurn&) = delete;

        std::optional<Verdict> Check(bool isLocal, uint32_t challenge, std::span<const uint8_t> answer);  // none: wait

    private:
        CNfTcpLogin& login_;
        const std::string host_;
    };

private:
    struct Queue {
        std::vector<const CTurn*> callers;
        std::optional<platform::TickMs> wrongGuess;  // the last one

        bool IsClosed() const;
    };

    bool TrustsLocal() const {
        return rules_.trustLocalConnections && !(rules_.asksLocalForPassword && HasAdminPassword());
    }
    bool HasAdminPassword() const { return !rules_.passwords.empty() && !rules_.passwords.front().empty(); }

    mutable std::mutex lock_;
    CNfTcpLoginRules rules_;

    std::mutex turnLock_;
    std::map<std::string, Queue> queues_;  // by the address
};
