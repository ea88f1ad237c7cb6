#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfprocbase/NfPbProcess.h"

class CNfBuilder;
class CNfHttp;
class CNfParameter;
struct CNfProductInfo;

class CNfPbAccessCallback {
public:
    virtual ~CNfPbAccessCallback() = default;
    // From any thread. Level 0 is the administrator; the text goes to the remote-control server and nowhere else. The
    // sender is null when no remote client has changed it.
    virtual void OnPasswordChanged(int /*level*/, const std::string& /*password*/,
                                   const CNfParameterCallback* /*sender*/) {}
    // The web pages and the process-wide list have it already.
    virtual void OnWhitelistChanged(const CIpWhitelist& /*list*/) {}
};

// Who may change what: the passwords of the access levels, the addresses that web pages and consoles are open to, and
// the operator's files that take single parameters away from a level or from the web pages.
//
//     custom_access_levels.txt        one level a line: "Studio Engineer, Eng"
//     custom_LEVEL_access.txt         "0 /CVX/io/input_gain_db": that level may not change it
//     custom_http_access.txt          the same: it does not exist on web pages
//
// A first line "write_template" or "update_template" has the file written with all parameters at the next start.
class CNfPbAccess : public CNfParameterCallback {
public:
    CNfPbAccess(const CNfPbProcess& process, CNfPbAccessCallback& callback) : process_(process), callback_(callback) {}

    // --- In this order, on the thread that starts the process ------------------------------------------------------
    void ReadCustomAccessLevels(CNfProductInfo& info);       // before the tree is declared
    void DeclarePasswords(CNfBuilder& tree);                 // nothing without remote control
    void DeclareHttpAccess(CNfBuilder& tree, CNfHttp* http,  // nothing without web pages
                           const CNfPbGroupPlacement& placement = {});
    void ApplyLevelAccessFiles(CNfBuilder& tree);  // after Finalize
    void ApplyHttpAccessFile(CNfBuilder& tree);

    // The port in use, for the operator.
    void ShowHttpPort(int port);
    void ForgetHttp();  // before the web server is deleted

    std::vector<std::string> GetPasswords() const;  // by level
    std::string GetAdminPassword() const;           // empty when there is none
    // From now on, while the administrator has a password, it is asked for wherever somebody changes a password or the
    // whitelist. Roads that ask for none are closed to that.
    void DemandPassword();

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbAccess"; }

private:
    struct Level {
        CStringAbbr title;
        std::string key;  // in names of files and parameters
        CStringAbbr passwordTitle;
    };

    void OnWhitelistEntryChanged(const CNfParameter& parameter);
    void OnNamesChanged();
    void GuardKeys();

    const CNfPbProcess& process_;
    CNfPbAccessCallback& callback_;
    std::vector<Level> levels_;             // custom ones; the first is level 1
    std::vector<CNfParameter*> passwords_;  // owned by the tree
    CNfParameter* portLabel_ = nullptr;     // likewise
    CNfParameter* names_ = nullptr;         // likewise
    std::vector<CNfParameter*> keys_;       // likewise: the passwords, whitelist and names
    std::atomic<bool> isPasswordDemanded_{false};

    CSimpleMutex whitelistLock_{"CNfPbAccess::whitelist"};
    std::vector<IpAddressAndMask> whitelist_;
    CNfHttp* http_ = nullptr;
};
