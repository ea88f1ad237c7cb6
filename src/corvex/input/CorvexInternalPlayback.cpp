#include "corvex/input/CorvexInternalPlayback.h"

#include <algorithm>

#include "corvex/input/CorvexInput.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/NfHttp.h"
#include "platform/files/ForeignFile.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr size_t kShortestPassword = 8;
constexpr float kStartDelayS = 3;

constexpr char kUploadText[] =
    "Upload music through FTP port 7321|Upload music through\nFTP port 7321|Upload through FTP port 7321|"
    "Upload through\nFTP port 7321|FTP port 7321";
constexpr char kOutsideText[] = "Link the library into drive_d for uploads|Link library into drive_d";
constexpr char kNoPasswordText[] =
    "Set an FTP password to upload music|Set an FTP password\nto upload music|Upload needs a password";

}  // namespace

bool CCorvexInternalPlayback::IsValidPassword(std::string_view password) {
    return password.size() <= quayserve::kMaxNameLength &&
           std::ranges::none_of(password, [](unsigned char c) { return c < ' ' || c == 0x7F; });
}

bool CCorvexInternalPlayback::HasServer() const {
    return isOpen_ && setup_.ftpPassword.size() >= kShortestPassword && IsValidPassword(setup_.ftpPassword);
}

void CCorvexInternalPlayback::Init(CNfBuilder& tree, int sampleRate, const Setup& setup) {
    tree_ = &tree;
    setup_ = setup;
    setup_.libraryFolder = BackslashesToSlashes(TrimmedCopy(setup.libraryFolder));
    setup_.ftpPassword = platform::TextInWindows1252(setup.ftpPassword);  // as logins have it
    if (!setup_.libraryFolder.empty()) {
        tree.SetGroupTitle(MakeTitle("Internal Playback|Playback"), "playback");
        // Whoever sets the folder must not get at the engine's own files. Music anywhere else plays all the same.
        isOpen_ = platform::IsOpenToOthers(setup_.libraryFolder);
        if (isOpen_) {
            (void)platform::MakeFolders(setup_.libraryFolder);  // without it the library is empty, and says so
            platform::OpenFolderToForeignTexts(setup_.libraryFolder);
        }
    }
    block_.Init(tree, {.owner = this,
                       .enabledTitle = "Play",
                       .sampleRate = sampleRate,
                       .maxBlockFrames = kMaxBlockFrames,
                       .root = setup_.libraryFolder,
                       .wideSamples = true,
                       .displayText = HasServer() ? kUploadText
                                      : isOpen_   ? kNoPasswordText
                                                  : kOutsideText,
                       .stationIdMode = true,
                       .pageTitle = "Internal Playback Log",
                       .startDelayS = kStartDelayS});
    if (GetSwitch()) input_.JoinPlayback(*this);
}

void CCorvexInternalPlayback::OnAddParametersBeforeEnable(CNfBuilder& tree) {
    input_.DeclareAutoPlay(tree);
}

quayserve::CQuayserveConfig CCorvexInternalPlayback::MakeServerConfig() const {
    using quayserve::QuoteDirectiveArg;
    quayserve::CQuayserveConfig config{
        .lines = {"BindInterface All", "BindPort 7321", "PasvPort 7322 7331", "CommandTimeout 180", "ConnectTimeout 15",
                  "MaxConnections 3", "LookupHosts Off"},
        .priority = -15,
        .banner = "Corvex version " CORVEX_VERSION,
        .greeting = "Log in as Vireo or Anonymous.",
        .configFileName = "",
        .logFileName = "",
        .checksWhitelist = true,
        .denialText = "For access, add your IP or subnet in System Configuration - HTTP Access.",
        .minimumFreeMiB = 5000};
    for (const char* const user : {"Vireo", "vireo", "VIREO", "Anonymous", "anonymous", "ANONYMOUS"}) {
        config.lines.insert(config.lines.end(),
                            {"<User " + QuoteDirectiveArg(user) + ">",
                             "Mount /music_library/ " + QuoteDirectiveArg(setup_.libraryFolder),
                             "Mount /log/ " + QuoteDirectiveArg(setup_.logFolder),
                             "Mount /dump/ " + QuoteDirectiveArg(setup_.dumpFolder),
                             "Password " + QuoteDirectiveArg(setup_.ftpPassword), "Allow / Read Write List Admin",
                             "Deny /log/ Write Admin", "Deny /dump/ Write Admin", "</User>"});
    }
    return config;
}

std::string CCorvexInternalPlayback::StartServing(CNfHttp* http) {
    if (setup_.libraryFolder.empty()) return "";
    page_.Enter(http, block_);
    if (setup_.ftpPassword.empty()) return "";
    if (!isOpen_)
        return "No FTP server: the music library must lie on a drive of the settings folder, or be linked there";
    if (!HasServer()) return "No FTP server: its password needs 8 characters or more";
    server_.AddCallback(this);
    return server_.Start(MakeServerConfig()) ? "" : "No FTP server: " + server_.GetError();
}

// A folder on the way may have been replaced by a link since the start.
bool CCorvexInternalPlayback::OnFtpEvent(quayserve::FtpEvent event, const std::string& path,
                                         const std::string& secondPath) {
    const bool isInLibrary = path.starts_with(setup_.libraryFolder);
    const auto isOpen = [this] {
        return platform::IsOpenToOthers(setup_.libraryFolder) && !platform::LeadsToClosedFile(setup_.libraryFolder);
    };
    if (event == quayserve::FtpEvent::MayDownload && !MayDownload(path)) return false;
    return (!isInLibrary || isOpen()) && block_.HandleFileServerEvent(event, path, secondPath);
}

// A memory dump may hold passwords. So where the web pages ask for the administrator's password before they give one
// away, the FTP password is not enough.
bool CCorvexInternalPlayback::MayDownload(const std::string& path) const {
    const bool isDump = path.starts_with(setup_.dumpFolder) && !WildcardMatchNoCase("*.txt", path);
    const CNfParameter* const password = tree_->FindParameterByName("security_password");
    return !isDump || !password || password->MayChange(kNfNoLogin);
}

void CCorvexInternalPlayback::RequestStop() {
    block_.RequestStop();
    server_.SignalStop();
}

void CCorvexInternalPlayback::Stop() {
    page_.Leave();
    server_.Stop();
    block_.Stop();
}
