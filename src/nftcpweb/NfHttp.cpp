#include "nftcpweb/NfHttp.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/params/NfListenerList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/RWLock.h"
#include "nftcpweb/Favicon.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/pages/DevTweak.h"
#include "nftcpweb/pages/LogPages.h"
#include "nftcpweb/pages/ObjectListPages.h"
#include "nftcpweb/pages/PresetPages.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/net/OwnNames.h"
#include "platform/net/Socket.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kPortsTried = 20;
constexpr int kLocalThreads = 8;
constexpr size_t kLongestHost = 255;
constexpr uint32_t kOwnNamesKeptMs = 3000;
constexpr int64_t kMostSkippedBytes = 1 << 20;
constexpr const char* kForeignChange = "Changes are not accepted from pages of other sites";
constexpr const char* kVisitorCookie = "corvex_visitor=1";
constexpr std::string_view kParameterPath = "/parameter", kDirectParameterPath = "/direct_parameter";

constexpr std::string_view kPageHead =
    "<!DOCTYPE html><html><head><meta name=\"viewport\" content=\"width=device-width\"><title>";
constexpr std::string_view kStyle =
    "<style> a { color: #0000FF; } a:link { text-decoration: none; } a:visited { text-decoration: none; } a:hover { "
    "text-decoration: underline; } a:active { text-decoration: underline; }  table { border-collapse: collapse; } "
    "body { font: 14px/1.4 sans-serif; margin: 16px; overflow-wrap: break-word; } "
    "textarea { max-width: 100%; } pre { overflow-x: auto; } "
    "td.long { overflow-wrap: anywhere; min-width: 12em; } td.long:nth-child(2) { min-width: 16em; } "
    "table[cellspacing] tr:nth-child(even):not([bgcolor]) { background: #F0F2F5; } "
    "@media (max-width: 700px) { table { display: block; overflow-x: auto; } } "
    "</style>\n";

// What a station's now-playing text may look like, for trying out whatever reads it.
constexpr const char* kNowPlaying[] = {
    "The Sine Waves - One Kilohertz",
    "Pink Noise Quartet - Third Octave",
    "Velvet Carrier - Nineteen",
    "Marla Quench - Paper Harbour",
    "The Low Shelves - Sixty Cycles",
    "Orchard Transit - Leaving on Platform Nine",
    "Dorian Fell & The Tapers - Slow Release",
    "Attack Time - Fast Enough",
    "Juniper Static - Between Stations",
    "The Sidebands - Suppressed",
    "Hollis Wren - Copper Roof",
    "Gated Community - Below Threshold",
    "Old Mast Choir - Red Lights Blinking",
    "Petra Lindgarn - Snow on the Dipole",
    "Night Shift Engineers - Coffee at Four",
    "The Crest Factors - Twelve dB of Love",
    "Salt & Ferrite - Ring Modulator",
    "Mono Compatible - Left Plus Right",
    "Elsie Thorncastle - Window Seat",
    "Phantom Supply - Forty-Eight",
    "The Patch Bays - Normalled",
    "Tomas Ravelli - Ultima Curva",
    "Quiet Passage - Do Not Adjust Your Set",
    "Wow & Flutter - Three Per Cent",
    "Isobel Cray - The Long Wave Home",
    "The Jitter Bugs - Buffer Underrun",
    "Cathode Ray Parade - Warm-up Time",
    "Greyhound Summer - Half a Mile of Cable",
    "Linnea Holt - Kajen",
    "The Dropouts - Splice",
    "Harbour Fog Signal - Every Thirty Seconds",
    "Brass Ballast - Counterweight",
    "The Talkback - Can You Hear Me",
    "August Merriweather - Postcard from the Transmitter",
    "Deviation - Seventy-Five",
    "The Fader Starts - Pre-Fade Listen",
    "Nadia Vell - Glass Elevator",
    "Station Close - Anthem",
};

// Of a Host header or an address, in lower case without its port.
std::string HostNameOf(std::string_view host) {
    if (const size_t scheme = host.find("://"); scheme != host.npos) host.remove_prefix(scheme + 3);
    host = host.substr(0, host.find('/'));
    if (host.starts_with('[')) return ToLowerString(host.substr(0, host.find(']') + 1));
    return ToLowerString(host.substr(0, host.find(':')));
}

bool IsHostText(std::string_view host) {
    constexpr std::string_view kOthers = ".-_:[]";
    return !host.empty() && host.size() <= kLongestHost && std::all_of(host.begin(), host.end(), [&](char c) {
        return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
               kOthers.find(c) != kOthers.npos;
    });
}

// Media players fetch whatever a playlist names. Nobody who changes a setting asks for these.
bool IsPlayer(const CWebConnection& connection) {
    return connection.GetHeader("Range") || connection.GetHeader("Icy-MetaData");
}

std::string HostPrefixOf(const CWebConnection& connection) {
    const std::string host = connection.GetHeader("Host").value_or("");
    if (!IsHostText(host)) return {};
    // Of several proxies, the browser's comes first.
    const std::string proxyScheme = CutAtChar(connection.GetHeader("X-Forwarded-Proto").value_or(""), ',');
    const bool isTls = connection.GetRequest().isTls || EqualNoCase(proxyScheme, "https");
    return (isTls ? "https://" : "http://") + host;
}

}  // namespace

// --- Pages of others -------------------------------------------------------------------------------------------------

struct CNfHttpHandlers {
    CRWLock lock{"CNfHttp::mutexCustomHandler"};
    CNfListenerList<CNfHttpCustomHandler> list{lock};
};

void CNfHttpRegistration::Enter(CNfHttp* front, CNfHttpCustomHandler& page) {
    Leave();
    if (!front) return;
    handlers_ = front->handlers_;
    page_ = &page;
    handlers_->list.Add(page_);
}

void CNfHttpRegistration::Leave() {
    if (const auto handlers = std::exchange(handlers_, nullptr)) handlers->list.Remove(page_);
}

// --- Life ------------------------------------------------------------------------------------------------------------

CNfHttp::CNfHttp() : handlers_(std::make_shared<CNfHttpHandlers>()) {}
CNfHttp::~CNfHttp() {
    Stop();
}

bool CNfHttp::Init(const CNfHttpOptions& options) {
    Stop();
    options_ = options;
    options_.downloads.insert(options_.downloads.end(), addedDownloads_.begin(), addedDownloads_.end());
    productInfo_ = options.objectMgr ? options.objectMgr->GetProductInfo() : CNfProductInfo();
    if (options_.whitelistHint.empty()) {
        CNfParameter* const label =
            options.objectMgr ? options.objectMgr->FindParameterByName("ip_whitelist_label") : nullptr;
        std::string place = "System Configuration - HTTP Access";
        if (label) {
            place = options.objectMgr->GetParameterFullTitle(label, false).GetLongestText() + " - " +
                    options.objectMgr->GetMenuLocation(label);
        }
        options_.whitelistHint = " For access, add your IP or subnet in " + place + ".";
    }
    favicon_ = BuildFavicon(options.objectMgr ? options.objectMgr->FindObjectById(kNfBitmapProductPicture) : nullptr);
    CreateOwnPages();
    CWebServer::Setup setup{.port = options.port, .domain = options.domain.c_str()};
    if (options.isLocalOnly) {
        setup.address = kLocalhost;
        setup.threads = kLocalThreads;
    }
    for (int i = 0; i < kPortsTried; ++i, ++setup.port) {
        if (server_.Start(setup, *this)) return true;
    }
    return false;
}

void CNfHttp::CreateOwnPages() {
    ownPages_.clear();
    if (options_.objectMgr) {
        ownPages_.push_back(std::make_unique<CPresetPages>(*options_.objectMgr));
        ownPages_.push_back(std::make_unique<CObjectListPages>(*options_.objectMgr));
    }
    ownPages_.push_back(std::make_unique<CLogPages>(GetProductName(), options_.logFolder, options_.dumpFolder));
    ownPages_.push_back(std::make_unique<CDiagnosticPages>(GetProductName(), options_.dataSources));
    if (options_.devTweak) handlers_->list.Add(&CDevTweak::GetInstance());
}

void CNfHttp::PrimeKill() {
    server_.SignalStop();
}

void CNfHttp::Stop() {
    server_.Stop();
}

// --- Access ----------------------------------------------------------------------------------------------------------

bool CNfHttp::IsParameterVisible(const CNfParameter& parameter) const {
    return parameter.controlType != nfcoupler && !parameter.Has(NfFlag::WebHidden) &&
           !parameter.Has(NfFlag::Internal) && parameter.MatchesLevelMask(options_.levelMask);
}

// A foreign page can bring a name of its own to lead here, and the browser would then let it read and change anything.
bool CNfHttp::IsCalledByOwnName(const CWebConnection& connection) {
    std::string host = HostNameOf(connection.GetHeader("Host").value_or(""));
    if (host.ends_with('.')) host.pop_back();
    const bool isAddress = host.find_first_not_of("0123456789.") == host.npos || host.starts_with('[');  // or no name
    return isAddress || host == "localhost" || EqualNoCase(host, productInfo_.hostName) || IsFurtherName(host) ||
           IsOwnName(host);
}

void CNfHttp::SetFurtherNames(const std::string& names) {
    std::string text = names;
    std::ranges::replace(text, ',', ' ');
    std::vector<std::string> further = SplitString(text, ' ');
    std::ranges::transform(further, further.begin(), HostNameOf);
    const std::lock_guard guard(ownNamesLock_);
    furtherNames_ = std::move(further);
}

bool CNfHttp::IsFurtherName(const std::string& host) const {
    const std::lock_guard guard(ownNamesLock_);
    return std::ranges::find(furtherNames_, host) != furtherNames_.end();
}

// The computer may have been renamed since the start. Its old name stays good, for bookmarks.
bool CNfHttp::IsOwnName(const std::string& host) {
    const std::lock_guard guard(ownNamesLock_);
    const auto isListed = [&] { return std::ranges::find(ownNames_, host) != ownNames_.end(); };
    const platform::TickMs now = platform::TickCount();
    if (ownNames_.empty() || (!isListed() && now - ownNamesTick_ >= kOwnNamesKeptMs)) {
        ownNames_ = platform::ListOwnNames(productInfo_.hostName);
        std::ranges::move(platform::ListOwnNames(platform::HostName()), std::back_inserter(ownNames_));
        ownNamesTick_ = now;
    }
    return isListed();
}

bool CNfHttp::MayChange(const CWebConnection& connection) const {
    return connection.GetRequest().HasChangingMethod() && !IsPlayer(connection) &&
           FindSender(connection) == Sender::Own;
}

bool CNfHttp::IsBrowser(const CWebConnection& connection) {
    return connection.GetHeader("User-Agent").value_or("").starts_with("Mozilla/5.0 (") &&
           connection.GetHeader("Accept-Language");
}

// Browsers tell where a link or form stood; scripts tell nothing. A page can also have the browser hide where it was,
// but then the browser keeps back our cookie. Behind a proxy the browser knows us by the proxy's name.
CNfHttp::Sender CNfHttp::FindSender(const CWebConnection& connection) const {
    const std::string host = HostNameOf(connection.GetHeader("Host").value_or(""));
    const std::string relation = connection.GetHeader("Sec-Fetch-Site").value_or("");
    if (EqualNoCase(relation, "cross-site")) return Sender::Foreign;
    bool isTold = !relation.empty();
    for (const char* const header : {"Origin", "Referer"}) {
        const std::string site = connection.GetHeader(header).value_or(""), name = HostNameOf(site);
        if (site.empty()) continue;
        if (name != host && !IsFurtherName(name)) return Sender::Foreign;
        isTold = true;
    }
    const bool hasCookie = connection.GetHeader("Cookie").value_or("").find(kVisitorCookie) != std::string::npos;
    return isTold || !IsBrowser(connection) || hasCookie ? Sender::Own : Sender::Hidden;
}

// The first address that an operator types or has as a bookmark comes without the cookie. The browser gets it and tries
// again, and brings it unless another site's page is behind the request.
void CNfHttp::RefuseChange(CWebConnection& connection) const {
    const WebRequest& request = connection.GetRequest();
    if (!request.HasChangingMethod()) return connection.SendError(405, "This kind of request changes nothing");
    if (IsPlayer(connection)) return connection.SendError(403, "Changes are not accepted from media players");
    const std::string query = request.query.value_or("");
    if (FindSender(connection) == Sender::Hidden && !FindOption("=&", query, kSecondTry, nullptr)) {
        return connection.SendRedirect(
            UrlPath(request.rawPath) + "?" + kSecondTry + (query.empty() ? "" : "&" + query),
            FormatString("Set-Cookie: %s; Path=/; Max-Age=31536000; HttpOnly; SameSite=Strict\r\n", kVisitorCookie));
    }
    connection.SendError(403, kForeignChange);
}

void CNfHttp::SendRefusal(CWebConnection& connection) const {
    const std::string& client = connection.GetRequest().clientAddress;
    const std::string text = "Unauthorized access from " + client + "." + options_.whitelistHint;
    if (connection.GetRequest().path == "/") {
        connection.SendMemory("text/html", HtmlText(text));
    } else {
        connection.SendError(403, text);
    }
}

// --- Routing ---------------------------------------------------------------------------------------------------------

void CNfHttp::OnWebRequest(CWebConnection& connection) {
    const bool isListed = IsListed(ParseIpAddressMask(connection.GetRequest().clientAddress));
    HandleRequest(connection, isListed);
    if (isListed && connection.GetRequest().contentLength <= kMostSkippedBytes) connection.SkipBody(kMostSkippedBytes);
}

void CNfHttp::HandleRequest(CWebConnection& connection, bool isListed) {
    const WebRequest& request = connection.GetRequest();
    const auto isPath = [&request](std::string_view path) { return EqualNoCase(request.path, path); };
    const auto begins = [](const std::string& text, std::string_view start) {
        return EqualNoCase(std::string_view(text).substr(0, start.size()), start);
    };
    const auto sendPage = [&connection](const std::string& page) { connection.SendMemory("text/html", page); };
    const auto sendText = [&connection](const std::string& text) { connection.SendMemory("text/plain", text); };

    if (!IsCalledByOwnName(connection)) {
        return connection.SendError(
            403, "This unit answers only to its own name, its IP address and the names in the setting http_names");
    }
    // A browser opens the address that it expects while somebody is still typing, and would load a preset unasked.
    // When refused, it asks again at Enter.
    if (connection.GetHeader("Sec-Purpose")) {
        return connection.SendError(403, "Pages are not sent before they are asked for");
    }
    if (isPath("/ip")) return sendPage(BuildAddressPage(request.clientAddress));
    if (!isListed) return SendRefusal(connection);
    const bool isPosted = request.method == "POST" || request.method == "PUT";
    // "curl -X POST" sends no body, and no length either.
    const bool hasBody = connection.GetHeader("Content-Type") || connection.GetHeader("Transfer-Encoding");
    if (isPosted && hasBody && request.contentLength < 0) {
        return connection.SendError(411, "The length of the body is missing");
    }
    // A plain address may only be looked at, so there each page asks by itself when it is told to change something.
    if (isPosted && !MayChange(connection)) return connection.SendError(403, kForeignChange);
    if (isPath("/favicon.ico")) {
        return connection.SendMemory("image/x-icon", {reinterpret_cast<const char*>(favicon_.data()), favicon_.size()});
    }
    if (HandleDownload(connection)) return;

    const std::string hostPrefix = HostPrefixOf(connection);
    if (isPath("/")) return sendPage(BuildMainPage(hostPrefix));
    if (isPath("/upload")) return sendPage(BuildUploadTestPage(hostPrefix));
    if (isPath("/nowplaying_generator")) {
        return sendPage(GetNowPlayingLine(GetOptionInt(request.query.value_or(""), "stream", 0)));
    }
    if (options_.objectMgr) {
        if (isPath("/listtitles")) return sendText(BuildTitleList(GetLogins(connection)));
        if (isPath("/url-list")) return sendText(BuildUrlList(hostPrefix, GetLogins(connection)));
        if (isPath("/listalarms_bare")) return sendText(BuildAlarmNames());
        if (isPath("/parameter") || isPath("/parameter/") || isPath("/listparams")) {
            return SendParameterList(connection, hostPrefix, Filter::All);
        }
        if (isPath("/listalarms")) return SendParameterList(connection, hostPrefix, Filter::Alarms);
        // From here on the path is a value's address and may hold the value: it counts as it was sent.
        if (begins(request.path, kDirectParameterPath) && begins(request.rawPath, kDirectParameterPath)) {
            return HandleParameterRequest(connection, hostPrefix, request.rawPath.substr(kDirectParameterPath.size()),
                                          true);
        }
        if (begins(request.path, kParameterPath) && begins(request.rawPath, kParameterPath)) {
            return HandleParameterRequest(connection, hostPrefix, request.rawPath.substr(kParameterPath.size()), false);
        }
    }
    if (HandleCustomRequest(connection, hostPrefix)) return;
    connection.SendError(404, "Unknown Resource (" + request.path + ")");
}

bool CNfHttp::HandleDownload(CWebConnection& connection) {
    const WebRequest& request = connection.GetRequest();
    if (request.query) return false;
    const auto found = std::find_if(options_.downloads.begin(), options_.downloads.end(),
                                    [&](const auto& download) { return EqualNoCase(download.urlPath, request.path); });
    if (found == options_.downloads.end()) return false;
    if (!connection.SendFile(found->filePath, found->program)) connection.SendError(404, "File not found");
    return true;
}

bool CNfHttp::HandleCustomRequest(CWebConnection& connection, const std::string& hostPrefix) {
    const WebRequest& received = connection.GetRequest();
    CNfHttpRequest request;
    request.front = this;
    request.path = received.path;
    request.hostPrefix = hostPrefix;
    request.query = received.query;
    request.method = received.method;
    request.connection = &connection;
    bool isTaken =
        std::ranges::any_of(ownPages_, [&](const auto& pages) { return pages->NfHttp_HandleRequest(request); });
    handlers_->list.ForEach(
        [&](CNfHttpCustomHandler* handler) { isTaken = isTaken || handler->NfHttp_HandleRequest(request); });
    if (!isTaken || request.answered) return isTaken;
    if (request.status != 0) {
        connection.SendError(request.status, request.body);
    } else {
        connection.SendMemory(request.contentType, request.body, request.extraHeaders);
    }
    return true;
}

std::string CNfHttpRequest::GetHeader(const char* name) const {
    return connection ? connection->GetHeader(name).value_or("") : "";
}

bool CNfHttpRequest::MayChange() const {
    return !front || !connection || front->MayChange(*connection);
}

// --- Pages -----------------------------------------------------------------------------------------------------------

void CNfHttp::AppendPageHeader(std::string& page, std::string_view title) const {
    page += kPageHead;
    page += HtmlText(title) + " - " + HtmlText(productInfo_.hostName) + " - " +
            HtmlText(productInfo_.productName.GetLongestText()) + " HTTP server</title></head>\n";
    page += kStyle;
    page += "<body>\n";
}

void CNfHttp::AppendPageFooter(std::string& page) const {
    page += "</body>\n</html>\n";
}

void CNfHttp::AppendTableStart(std::string& page) const {
    page += "<table border=\"0\" cellpadding=\"6\" cellspacing=\"0\">\n";
}

std::string CNfHttp::BuildMainPage(const std::string& hostPrefix) {
    std::string page;
    AppendPageHeader(page, "Main Page");
    page += "<p>Welcome to " + HtmlText(productInfo_.productName.GetLongestText()) + " HTTP server - version " +
            HtmlText(productInfo_.version) + " x64 " + HtmlLinkTo("/", "[Refresh]") + "<br><br>";
    page += "Host: " + HtmlText(productInfo_.hostName) + "<br></p><hr><p><ul>";
    if (!hostPrefix.empty()) {
        page += "<li>" + HtmlLinkTo(hostPrefix + "/parameter", "List Parameters") + "</li>";
        if (options_.remoteControlPort != 0) {
            constexpr const char* kSchemes[] = {"farview", "glremote", "kvremote"};
            const int variant = std::clamp(productInfo_.productCode - 1, 0, 2);
            page += "<li>" +
                    HtmlLinkTo(FormatString("%s://%s:%i/", kSchemes[variant], HostNameOf(hostPrefix).c_str(),
                                            options_.remoteControlPort),
                               "Launch Remote Interface (Linux Application)") +
                    "</li>";
        }
    }
    bool hasLinks = false;
    const auto addLink = [&](CNfHttpCustomHandler* handler) {
        std::string title, path;
        if (!handler->NfHttp_GetMenuLink(title, path)) return;
        page += "<li>" + HtmlLinkTo(hostPrefix + path, title) + "</li>\n";
        hasLinks = true;
    };
    for (const auto& pages : ownPages_) addLink(pages.get());
    handlers_->list.ForEach(addLink);
    if (hasLinks) page += "<br>";
    page += "</ul></p>";
    bool isFirst = true;
    for (const CNfHttpDownload& download : options_.downloads) {
        if (download.title.empty()) continue;
        if (std::exchange(isFirst, false)) page += "Downloadables:<br><br>";
        page += HtmlText(download.title) + ": " + HtmlLinkTo(hostPrefix + download.urlPath) + "<br>";
    }
    AppendPageFooter(page);
    return page;
}

std::string CNfHttp::BuildAddressPage(const std::string& clientAddress) const {
    std::string page;
    AppendPageHeader(page, "What is my IP");
    page += HtmlText(productInfo_.productName.GetLongestText()) + " HTTP server - version " +
            HtmlText(productInfo_.version) + "<br><br>";
    page += "You are accessing from IP <b>" + HtmlText(clientAddress) + "</b><br>";
    AppendPageFooter(page);
    return page;
}

std::string CNfHttp::BuildUploadTestPage(const std::string& hostPrefix) const {
    std::string page;
    AppendPageHeader(page, "Upload");
    return page +
           BuildUploadForm("/uploadtest?upload_id=12345", hostPrefix, "Preset to upload: ", "Upload Preset File");
}

std::string CNfHttp::GetNowPlayingLine(int32_t stream) {
    constexpr uint32_t kSlotMs = 30000;
    const uint32_t index =
        static_cast<uint32_t>(stream) * 599048957U + platform::TickCount() / kSlotMs * 196314165U + 907633515U;
    return kNowPlaying[index % std::size(kNowPlaying)];
}

// --- Idle: no program switches these on ---

void CNfHttp::AppendPageHeaderWithHead(std::string& page, std::string_view headMarkup) const {
    page += kPageHead;
    page += HtmlText(productInfo_.productName.GetLongestText()) + " HTTP server</title>";
    page += headMarkup;
    page += "</head>\n";
    page += kStyle;
    page += "<body>\n";
}
