#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nftcpweb/NfHttpRequest.h"
#include "nftcpweb/ParameterTexts.h"
#include "nftcpweb/pages/DiagnosticPages.h"
#include "nftcpweb/server/WebServer.h"

class CNfObjectServer;
class CNfParameter;

// A file served at a fixed path.
struct CNfHttpDownload {
    std::string filePath;
    std::string urlPath;  // "/Farview.exe", in any case of letters
    std::string title;    // of its link on the main page; empty: none
    std::string program;  // a browser saves it as a program with this name; empty: it is none
};

// Lets the application keep old addresses of parameters alive.
class CNfHttpShimCallback {
public:
    virtual ~CNfHttpShimCallback() = default;
    virtual void NfHttp_ShimPath(CNfHttp& front, std::string& path, const std::string& hostPrefix) = 0;
};

struct CNfHttpOptions {
    int32_t port = 7380;                    // the first one tried; 0: the system chooses
    CNfObjectServer* objectMgr = nullptr;   // its parameters are served
    std::string domain = "default_domain";  // names the server to clients that ask for it
    std::vector<CNfHttpDownload> downloads;
    std::string whitelistHint;  // ends every refusal; empty: says where the addresses are set
    bool whitelistOn = false;   // only addresses on the front's list are served
    uint32_t levelMask = 0;     // parameters with other access bits are not shown
    CNfHttpShimCallback* shimCallback = nullptr;
    int32_t remoteControlPort = 0;      // for the link that starts the remote GUI; 0: no link
    std::string logFolder, dumpFolder;  // each ends with a separator; empty: not served
    std::vector<CNfHttpDataSource> dataSources;
    bool isLocalOnly = false;                       // listens on 127.0.0.1 alone
    bool devTweak = false;                          // offers "/devtweak"
    std::function<std::string()> getAdminPassword;  // any thread; null: there is none
};

// One field of a posted form.
struct CNfHttpFormItem {
    std::string fileName, fieldName, contentType;
    std::string data;  // as it came: with the line end before the next boundary
};

struct CNfHttpFormResult {
    int32_t count = 0;
    std::string error;  // empty on success
    bool multipart = false;
};

// The engine in a browser: shows and sets parameters, serves downloads, and lends its frame to pages that others add.
// Nobody logs in; the whitelist that it is (its base) tells who gets in, and parameters that the level mask hides do
// not exist here.
//
// Pages run on the server's threads, several at a time, and take no lock of the front.
class CNfHttp : public CIpWhitelist, private CWebRequestHandler {
public:
    CNfHttp();
    ~CNfHttp() override;

    // Takes the first free of 20 ports. False when there is none.
    [[nodiscard]] bool Init(const CNfHttpOptions& options);
    int32_t GetPort() const { return server_.GetPort(); }  // 0 while it does not run
    void PrimeKill();                                      // accepts nothing new and waits for nothing; any thread
    void Stop();                                           // waits for requests in progress

    // Under which this machine is also called: DNS aliases, a proxy. Blanks or commas between them. Any time, any
    // thread.
    void SetFurtherNames(const std::string& names);
    void AddDownload(const CNfHttpDownload& download) { addedDownloads_.push_back(download); }  // before Init

    bool IsParameterVisible(const CNfParameter& parameter) const;
    std::string GetProductName() const { return productInfo_.productName.GetLongestText(); }

    // --- The frame of a page; titles are texts, not markup ----------------------------------------------------------
    void AppendPageHeader(std::string& page, std::string_view title) const;
    void AppendPageFooter(std::string& page) const;
    void AppendTableStart(std::string& page) const;

    // --- Forms -----------------------------------------------------------------------------------------------------
    static std::string BuildUploadForm(std::string_view path, std::string_view hostPrefix, std::string_view label,
                                       std::string_view button);
    // A body above the limit (bytes) is read and thrown away.
    static CNfHttpFormResult ReadFormData(CWebConnection& connection, int32_t limit,
                                          std::vector<CNfHttpFormItem>& items);
    static CNfHttpFormResult ReadRequestFormData(CNfHttpRequest& request, int32_t limit,
                                                 std::vector<CNfHttpFormItem>& items);
    static std::string ReadRequestBody(CNfHttpRequest& request, int32_t limit);  // empty when it is longer
    using FormPairs = std::vector<std::pair<std::string, std::string>>;
    static bool ReadUrlEncodedForm(CNfHttpRequest& request, int32_t limit, FormPairs& pairs);  // true: there are pairs

    // True when the request comes from a page of this unit, from a script or from the operator's own address line, and
    // is more than a look at the headers. Not when a media player sends it.
    bool MayChange(const CWebConnection& connection) const;
    // True when it brings the administrator's password; while there is none, when it comes from this machine.
    bool IsAdministrator(const CWebConnection& connection);
    // True when the request, which may change something, may change this. What opens the machine takes more than an
    // address: a POST, or the administrator's password. Otherwise the sender has been asked for a POST.
    bool AdmitToSetting(CWebConnection& connection, const CNfParameter& setting, const std::string& change);
    // Refuses what a link or playlist could have sent. A browser gets a button that posts the same address and says
    // what it does. The target is for the log.
    void AskForPost(CWebConnection& connection, const std::string& target, const std::string& change,
                    const char* button = "Change");
    // True when the sender might as well set the administrator's password here. Otherwise he has been asked for it.
    bool AdmitToPasswords(CWebConnection& connection);
    // Masked for whoever gave no password where even this computer is asked for it.
    WebLogins GetLogins(const CWebConnection& connection);

    static std::string GetNowPlayingLine(int32_t stream);  // a sample text, another one every 30 s

    // --- Idle: no program switches these on ---
    // The frame of a page with markup of its own in the head, such as a refresh; its title is the product's name.
    void AppendPageHeaderWithHead(std::string& page, std::string_view headMarkup) const;

private:
    friend class CNfHttpRegistration;
    enum class Filter { All, Alarms };
    enum class Sender { Own, Foreign, Hidden };         // hidden: a browser does not say which page sent it
    static constexpr const char* kSecondTry = "again";  // in the query of a redirect

    void CreateOwnPages();
    void OnWebRequest(CWebConnection& connection) override;
    bool IsListed(uint32_t address) const override { return !options_.whitelistOn || IsAllowed(address); }
    bool IsCalledByOwnName(const CWebConnection& connection);
    bool IsOwnName(const std::string& host);            // in lower case
    bool IsFurtherName(const std::string& host) const;  // likewise
    void HandleRequest(CWebConnection& connection, bool isListed);
    bool HandleCustomRequest(CWebConnection& connection, const std::string& hostPrefix);
    bool HandleDownload(CWebConnection& connection);
    void SendRefusal(CWebConnection& connection) const;
    static bool IsBrowser(const CWebConnection& connection);
    Sender FindSender(const CWebConnection& connection) const;
    void RefuseChange(CWebConnection& connection) const;
    void AskForPassword(CWebConnection& connection) const;
    bool BringsPassword(const CWebConnection& connection);
    const CNfParameter* FindPassword() const;  // the administrator's; null when the tree has none
    std::string BuildButtonPage(const std::string& change, const char* button) const;
    std::string BuildMainPage(const std::string& hostPrefix);
    std::string BuildAddressPage(const std::string& clientAddress) const;
    std::string BuildUploadTestPage(const std::string& hostPrefix) const;

    // Parameter pages.
    void HandleParameterRequest(CWebConnection& connection, const std::string& hostPrefix, std::string path,
                                bool isDirect);
    void HandlePresetRequest(CWebConnection& connection, const std::string& hostPrefix, CNfParameter& presetName,
                             const std::optional<std::string>& loadName);
    void SendParameterList(CWebConnection& connection, const std::string& hostPrefix, Filter filter);
    std::string BuildParameterPage(const std::string& hostPrefix, const CNfParameter& parameter, WebLogins logins,
                                   const std::string& resultLine) const;
    std::string BuildPresetSelectionPage(const std::string& hostPrefix, const CNfParameter& presetName,
                                         const std::string& resultLine) const;
    std::string BuildParameterInfo(const CNfParameter& parameter, WebLogins logins) const;
    std::string BuildUrlList(const std::string& hostPrefix, WebLogins logins) const;
    std::string BuildTitleList(WebLogins logins) const;
    std::string BuildAlarmNames() const;
    void AppendGetValueLinks(std::string& page, const std::string& hostPrefix, const CNfParameter& parameter) const;
    void AppendReloadLinks(std::string& page, const std::string& hostPrefix, const CNfParameter& parameter) const;

    const std::shared_ptr<CNfHttpHandlers> handlers_;  // of others; their registrations share it
    std::vector<CNfHttpDownload> addedDownloads_;
    CNfHttpOptions options_;      // does not change while the server runs
    CNfProductInfo productInfo_;  // likewise
    mutable std::mutex ownNamesLock_;
    std::vector<std::string> furtherNames_;  // that the operator has added, in lower case
    std::vector<std::string> ownNames_;      // of this computer, as they were at the tick
    uint32_t ownNamesTick_ = 0;
    std::mutex guessLock_;
    CEventWarnings plainAddresses_;
    std::vector<uint8_t> favicon_;
    std::vector<std::unique_ptr<CNfHttpCustomHandler>> ownPages_;  // asked before those of others
    CWebServer server_;                                            // the last member: its threads use the others
};
