#include "LinkTools.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "newframeworklib/vis/NfVisInstruments.h"
#include "newframeworklib/vis/NfVisList.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcp/protocol/NfTcpAuth.h"
#include "nftcp/server/NfTcpSnapshot.h"

namespace {

constexpr NfChoiceRow kModes[] = {{"Mono", 0}, {"Stereo|St", 1}};
constexpr NfRow kProcessorRows[] = {
    NfGroup("agc", "Gain Riding|AGC"),
    {.key = "presetname", .title = "Preset", .control = nftext, .type = nfstring, .set = NfFlag::xPreset},
    {.key = "gain", .title = "Gain: %.0f dB", .value = 10},
    {.key = "attack", .title = "Attack: %.1f", .type = nffloat, .scale = 10, .value = 20},
    {.key = "mode", .title = "Mode", .control = nfmultistring, .max = 1, .value = 1, .choices = kModes},
    {.key = "width", .title = "Width: %.0f", .gray = {{NfGray::Equal, "mode", 0}}},
    {.key = "note", .title = "Note", .control = nfedit, .type = nfstring, .text = "first"},
};
constexpr NfRow kSystemRows[] = {
    NfGroup("system", "System"),
    {.key = "admin_pw", .control = nfedit, .type = nfstring, .text = "S3CRET", .editStyle = kNfEditPassword},
    {.key = "power", .title = "Power: %.0f", .value = 50},
    {.key = "reboot", .title = "Reboot", .control = nfcommand, .type = nfnodata},
    {.key = "send", .title = "Send", .control = nfcommand, .type = nfnodata},
    {.key = "placeholder_system_location_string", .control = nfedit, .type = nfstring, .text = "Hilltop"},
    NfLabel("status", "OK"),
};

void DeclareHoldings(CNfBuilder& tree) {
    CNfAudioList& list = *tree.GetCurrentAudioList();
    list.excluded = true;
    CNfAudioSet* const input = list.CreateAudioSet({.title = MakeTitle("Input"), .key = "input", .sampleWidth = 1});
    input->SetDelay(480);
    list.CreateAudioSet({.title = MakeTitle("MPX"), .key = "mpx", .type = eNfAudioSet_MPX, .sampleRate = 192000})
        ->SetMetadata(kNfAudioPreEmphasis, 50);
    list.CreateLinkedSet(input);

    auto meters = std::make_unique<CNfVisMeters>(MakeTitle("Meters", "meters"));
    CNfMeterLayoutCell cell;
    cell.AddGroupRange(2, 5);
    meters->AddLayoutGrid({.minWidth = 300, .maxRatio = 2.5F, .cells = {cell}});
    meters->hideDelay = true;
    tree.AddVis(std::move(meters));
    CNfVis* const scope = tree.AddVis(std::make_unique<CNfVisOscilloscope>());
    tree.GetVisList(0)->AddDefaultConfig({.vis = scope, .display = 1, .settings = {{"scope_zoom", "2"}}});

    tree.AddBitmap(16385, "PNG", 3);
    tree.AddUserInterfaceSetting("ExpertMode", "1");
    tree.GetOnlineHelpMgr().LoadText("%id=gain\nMakes it louder.\n%assign_id=\"gain\",\"gain\"\n");
    tree.GetSxSrcList(0)->Update({{.channel = 0xEFC00005, .name = "Studio", .device = "Desk"}});
}

}  // namespace

void CNotes::Add(const std::string& note) {
    const std::lock_guard guard(lock_);
    notes_.push_back(note);
}

std::vector<std::string> CNotes::Get() {
    const std::lock_guard guard(lock_);
    return notes_;
}

bool CNotes::WaitFor(const std::string& note) {
    return WaitUntil([&] { return std::ranges::count(Get(), note) > 0; });
}

void CFileShelf::DeliverFile(const std::string&, CNfFileTransferJob& job) {
    files.Add(job.fileName + ":" + std::string(job.data.begin(), job.data.end()));
}

bool CFileShelf::ProvideFile(CNfFileTransferJob& job) {
    job.fileName = offeredName;
    job.data.assign(offeredContent.begin(), offeredContent.end());
    return true;
}

// --- The engine ------------------------------------------------------------------------------------------------------

CTestEngine::CTestEngine() {
    tree.usesVisualisation = false;
    tree.SetProductInfo({.productName = MakeTitle("Engine|Eng"), .hostName = "tx1", .version = "1.2"});
    CNfBuilderContext context{MakeTitle("Unit"), MakeTitle("Processor"), MakeTitle("Audio"), 0, 0, 0};
    tree.SetContext(context);
    CNfTableDeclarer(tree, this).Declare(kProcessorRows);
    tree.AddPresetManager(std::make_unique<CNfPresetFileManager>(MakeTitle("Presets"), "amx", "Proc", "presets"));
    protection.AddParameters(&tree);
    DeclareHoldings(tree);

    context.coreTitle = MakeTitle("System");
    context.core = 1;
    tree.SetContext(context);
    CNfTableDeclarer(tree, this).Declare(kSystemRows);
    tree.AddParameter(CNfParameter::ConstructLinked(this, &(*this)["power"]));
    CNfFileTransfer& files = *tree.GetFileTransfer();
    tree.AddParameter(files.CreateRequestParameter(&downloads, {}));
    tree.AddParameter(files.CreateRequestParameter(&uploads, {.direction = CNfFileTransferDescriptor::Upload, .kb = 1}))
        ->userMask = 0;
    tree.Finalize();
    for (const char* const key : {"admin_pw", "power", "power_link", "reboot"}) (*this)[key].userMask = 0;

    settings.objectMgr = &tree;
    settings.basePort = 0;
    settings.passwords = {kAdminPassword, "", kOperatorPassword};
    settings.handshakeSettleMs = 0;
}

void CTestEngine::Start() {
    ASSERT_TRUE(server.Init(settings));
}

void CTestEngine::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* data) {
    if (kind == NfKind::Command) commands.Add(parameter->key + ":" + (data ? static_cast<const char*>(data) : ""));
}

// --- The client ------------------------------------------------------------------------------------------------------

NfTcpLinkState CTestClient::Connect(CNfTcpConnectInfo info) {
    tree.Connect(info);
    WaitUntil([this] { return !IsUnderWay(tree.CheckHandshakeTimeout()); });
    return tree.GetState();
}

bool CTestClient::LogIn(const CTestEngine& engine, const char* password) {
    return Connect({.port = engine.server.GetPort(), .password = password, .forcedBandwidth = 1000000}) ==
           NfTcpLinkState::Connected;
}

bool CTestClient::Sync() {
    tree.RequestParameterByName("nothing", ++lastSync_);
    return answers.WaitFor(FormatString("%i: 1 nothing=", lastSync_));
}

int CTestClient::OnStatusReport(CNfTcpClient&, const CNfTcpStatusReport& report) {
    reports.Add(report.text);
    return 0;
}

void CTestClient::OnGetAnswer(int status, int id, const std::string& key, const std::string& value) {
    answers.Add(FormatString("%i: %i %s=%s", id, status, key.c_str(), value.c_str()));
}

void CTestClient::OnSetAnswer(int status, int id, const std::string& key) {
    answers.Add(FormatString("%i: %i %s", id, status, key.c_str()));
}

bool CTestClient::OnCollectSettings(std::vector<std::string>& texts) {
    texts = {"skin=2", "lock=0"};
    return true;
}

// --- A raw peer ------------------------------------------------------------------------------------------------------

CRawPeer::CRawPeer(int port, uint32_t fromAddress) {
    platform::CSocket socket;
    EXPECT_TRUE(socket.Open(platform::CSocket::Kind::Tcp) && socket.Bind({fromAddress, 0}) &&
                socket.Connect({0x7F000001, static_cast<uint16_t>(port)}));
    socket.SetNoDelay(true);
    client_ = std::make_unique<SimpleComm::CClient>(std::move(socket), "engine", port, SimpleComm::HeaderForm::Compact,
                                                    SimpleComm::CClient::Origin::Outgoing);
}

std::unique_ptr<CPackage> CRawPeer::Receive() {
    constexpr int64_t kLimitUs = 30'000'000;
    for (const int64_t start = platform::MonotonicUs(); platform::MonotonicUs() - start < kLimitUs;) {
        if (auto package = client_->ReceivePackage(100)) return package;
        if (client_->IsEndOfStream()) return nullptr;
    }
    ADD_FAILURE() << "neither a package nor the end";
    return nullptr;
}

std::unique_ptr<CPackage> CRawPeer::Await(int type) {
    for (;;) {
        auto package = Receive();
        if (!package || package->type == type) return package;
    }
}

std::vector<int> CRawPeer::ReceiveToEnd() {
    std::vector<int> types;
    while (const auto package = Receive()) types.push_back(package->type);
    return types;
}

void CRawPeer::Answer(const std::string& password) {
    Send(NfTcpPackage(eNfTcp_Handshake, {kNfTcpClientVersion, 0}));
    const auto challenge = Await(eNfTcp_AuthChallenge);
    if (!challenge) return;
    SimpleComm::CPackageReader reader(*challenge);
    EXPECT_EQ(reader.ReadU32(), 516U);
    CNfTcpAuth auth;
    auth.ComputeDigest(password, reader.ReadU32());
    CPackage answer(eNfTcp_Auth);
    answer.AppendByte(1);
    answer.Append(auth.GetDigest());
    Send(answer);
}

Bytes CRawPeer::LogIn(const std::string& password) {
    Answer(password);
    const auto snapshot = Await(eNfTcp_Handshake);
    return snapshot ? Bytes(snapshot->GetPayload().begin(), snapshot->GetPayload().end()) : Bytes();
}

std::optional<std::vector<int>> CRawPeer::Sync() {
    Send(NfTcpPackage(eNfTcp_ClockSync, {0}));
    std::vector<int> types;
    while (const auto package = Receive()) {
        if (package->type == eNfTcp_ClockSync) return types;
        types.push_back(package->type);
    }
    return std::nullopt;
}

CRawPeer CPlayedEngine::Accept(CNfTcpClient& client) {
    client.Connect({.port = GetPort()});
    EXPECT_TRUE(listener_.WaitReadable(20000));
    platform::CSocket socket = listener_.Accept();
    socket.SetNoDelay(true);
    return CRawPeer(std::make_unique<SimpleComm::CClient>(
        std::move(socket), "client", 0, SimpleComm::HeaderForm::Compact, SimpleComm::CClient::Origin::Accepted));
}

CPackage CDamager::Damaged(const CPackage& package) {
    constexpr uint8_t kTelling[] = {0, 1, 2, 0x7F, 0x80, 0xFF};
    Bytes payload(package.GetPayload().begin(), package.GetPayload().end());
    for (size_t hits = Below(4); hits > 0 && !payload.empty(); --hits) {
        payload[Below(payload.size())] = Below(2) ? kTelling[Below(std::size(kTelling))] : Below(256);
    }
    if (Below(10) == 0) payload.resize(Below(payload.size() + 1));
    return {Below(10) == 0 ? static_cast<int>(Below(190)) : package.type, payload};
}

Bytes SnapshotOf(CNfObjectServer& tree, int level) {
    CSerialize snapshot;
    NfTcpWriteSnapshot(snapshot, tree, level);
    return {snapshot.GetWritten().begin(), snapshot.GetWritten().end()};
}

std::string Difference(CNfObjectServer& copy, CNfObjectServer& original) {
    const Bytes a = SnapshotOf(copy), b = SnapshotOf(original);
    if (a == b) return {};
    const auto position = static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
    const auto excerpt = [position](const Bytes& bytes) {
        return std::string(bytes.begin(), bytes.end()).substr(position - std::min<size_t>(position, 10), 200);
    };
    return excerpt(a) + "   IN PLACE OF   " + excerpt(b);
}

bool Contains(const Bytes& bytes, const std::string& text) {
    return std::string(bytes.begin(), bytes.end()).find(text) != std::string::npos;
}

CPackage ValuePackage(const CNfParameter& parameter, int value) {
    CSerialize run;
    run.AddInteger(15, kSerializeUInt8, 0x80);
    run.AddInt32(13, value);
    return NfTcpPackage(eNfTcp_ParameterValue, {static_cast<uint32_t>(parameter.index.load())}, run.GetWritten());
}
