#include "snmp/agent/MibwrightGenerator.h"

#include <memory>
#include <optional>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/net/packages/ClientThread.h"
#include "platform/files/File.h"
#include "snmp/items/XMLFile.h"

namespace snmp {
namespace {

using SimpleComm::CPackage;

constexpr uint32_t kPassMs = 200;
constexpr uint32_t kSilenceLimitMs = 30000;
constexpr int kKeepAlivesPerHeartbeat = 15;

// Whoever listens on the engine's port must not be able to fill snmpd's memory.
constexpr int kMaxPayloadBytes = 1 << 20;
constexpr size_t kMaxTextBytes = 4096;  // longer texts are cut

void ParsePayload(CSerialize& reader, const CPackage& package) {
    reader.Parse(package.GetPayload().data(), package.GetPayloadSize());
}

bool IsAt(const CSerialize& reader, CSerialize::State state, LinkField field) {
    return reader.GetState() == state && reader.GetId() == field;
}

// None for a damaged package: its missing value would read as 0 and clear an alarm.
std::optional<UpdateRecord> ReadUpdate(const CPackage& package) {
    UpdateRecord record;
    CSerialize reader;
    for (ParsePayload(reader, package); reader.HasItem(); reader.Next()) {
        if (IsAt(reader, CSerialize::State::String, kFieldHumanPath)) record.humanPath = reader.GetString();
        if (IsAt(reader, CSerialize::State::Integer, kFieldInteger)) record.integer = reader.GetInteger();
        if (IsAt(reader, CSerialize::State::String, kFieldText)) {
            record.text = reader.GetString().substr(0, kMaxTextBytes);
            record.isText = true;
        }
    }
    if (reader.HasError()) return std::nullopt;
    return record;
}

}  // namespace

// One attempt to connect to the engine, and the connection that comes of it.
class CMibwright_TcpClient final : public SimpleComm::CClientThread {
public:
    explicit CMibwright_TcpClient(CMibwright_Generator& owner)
        : CClientThread(owner.settings_.host, owner.settings_.port), owner_(owner) {}
    ~CMibwright_TcpClient() override { Stop(); }

private:
    bool OnConnected() override {
        GetClient()->SetMaxPayload(kMaxPayloadBytes);
        return true;
    }
    void OnDisconnected() override { owner_.OnClosed(); }
    bool HandlePackage(CPackage& package) override { return owner_.HandlePackage(package); }

    CMibwright_Generator& owner_;
};

bool CMibwright_Generator::Setup(const GeneratorSettings& settings) {
    settings_ = settings;
    if (!platform::FileExists(settings_.itemFile)) return false;
    ReadItemFile();
    lastReceiveTick_ = platform::TickCount();
    thread_.Start();
    return true;
}

void CMibwright_Generator::ReadItemFile() {
    CXMLFile file;
    if (file.Load(settings_.itemFile)) items_.Read(file.GetRoot());
}

void CMibwright_Generator::ThreadProc(CSimpleThread& thread) {
    std::unique_ptr<CMibwright_TcpClient> connection;
    while (thread.WaitForStop(kPassMs)) {
        if (connection && connection->IsFinished()) {
            InvalidateItems();
            connection.reset();
        }
        if (!connection) {
            connection = std::make_unique<CMibwright_TcpClient>(*this);
            if (!connection->StartSimpleThread()) connection.reset();
        }
        CheckSilence();
    }
}

void CMibwright_Generator::InvalidateItems() {
    const CGrabSimpleMutex guard(&valueLock_, "InvalidateItems");
    for (const auto& item : items_.GetItems()) item->isValid = false;
}

void CMibwright_Generator::CheckSilence() {
    const CGrabSimpleMutex guard(&valueLock_, "CheckSilence");
    const platform::TickMs now = platform::TickCount();
    if (now - lastReceiveTick_ <= kSilenceLimitMs) return;
    lastReceiveTick_ = now;
    SetLinkItem(items_.GetLinkItems().softwareLinkFailure, 1);
}

void CMibwright_Generator::OnClosed() {
    const CGrabSimpleMutex guard(&valueLock_, "OnClosed");
    CMibwright_Item* const link = items_.GetLinkItems().softwareLink;
    if (link && link->integer != 1) link->SetValue(1, owner_);  // one trap, however often an engine turns us away
}

bool CMibwright_Generator::HandlePackage(const CPackage& package) {
    const CGrabSimpleMutex guard(&valueLock_, "HandlePackage");
    if (package.type == kPackageListStart) return HandleListStart(package);
    if (package.type == kPackageKeepAlive) HandleKeepAlive();
    if (package.type == kPackageValue) HandleValue(package);
    return true;
}

bool CMibwright_Generator::HandleListStart(const CPackage& package) {
    CSerialize reader;
    for (ParsePayload(reader, package); reader.HasItem(); reader.Next()) {
        if (!IsAt(reader, CSerialize::State::Integer, kFieldVersion)) continue;
        if (reader.GetInteger() != kLinkVersion) return false;
        for (const auto& item : items_.GetItems()) {
            if (item->isInternal) continue;
            item->integer = -1;
            item->text.clear();
            item->isValid = true;
        }
    }
    SetLinkItem(items_.GetLinkItems().softwareLink, 0);
    NoteSignOfLife();
    return true;
}

void CMibwright_Generator::HandleKeepAlive() {
    NoteSignOfLife();
    if (++keepAliveCount_ < kKeepAlivesPerHeartbeat) return;
    keepAliveCount_ = 0;
    SetLinkItem(items_.GetLinkItems().heartbeat, 0);
}

void CMibwright_Generator::HandleValue(const CPackage& package) {
    const std::optional<UpdateRecord> record = ReadUpdate(package);
    if (!record) return;
    if (owner_.WantsUpdateRecords()) owner_.OnUpdateRecord(*record);
    CMibwright_Item* const item = items_.FindByHumanPath(record->humanPath);
    if (!item) {
        owner_.OnItemNotFound(record->humanPath);
        return;
    }
    if (item->isText) {
        item->SetText(record->text, owner_);
    } else {
        item->SetValue(record->integer, owner_);
    }
    owner_.OnItemUpdated(*item);
}

void CMibwright_Generator::NoteSignOfLife() {
    lastReceiveTick_ = platform::TickCount();
    CMibwright_Item* const failure = items_.GetLinkItems().softwareLinkFailure;
    if (failure && failure->integer != 0) failure->SetValue(0, owner_);
}

void CMibwright_Generator::SetLinkItem(CMibwright_Item* item, int32_t value) {
    if (item) item->SetValue(value, owner_);
}

}  // namespace snmp
