#include "nftcp/client/vis/NfTcpVisClientService.h"

#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "newframeworklib/wire/NfItems.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/client/vis/NfTcpVisDataClient.h"

using SimpleComm::CPackageReader;

namespace {

constexpr size_t kMaxStreams = 4096;
constexpr int kFirstUnknownGraphVersion = 10;

bool Require(bool condition, std::string& error, const char* text) {
    if (!condition) error = text;
    return condition;
}

}  // namespace

// --- The tree --------------------------------------------------------------------------------------------------------

bool CNfTcpVisClientService::ReadSnapshotItem(CSerialize& in, std::string& error) {
    if (IsBlob(in, NfTcpSnapshotTag::GraphManager)) {
        return Require(client_.GetVisGraphMgr().Read(in.GetBlobData(), in.GetBlobLength()), error,
                       "VisGraphManager Serialization Error");
    }
    return !IsInteger(in, NfTcpSnapshotTag::VisDataCount) || Require(ReadStreams(in), error, "Serialization error");
}

bool CNfTcpVisClientService::ReadStreams(CSerialize& in) {
    for (int left = in.GetInteger(); left > 0; --left) {
        in.Next();
        if (!IsBlob(in, NfTcpSnapshotTag::VisData) || streams_.size() >= kMaxStreams) return false;
        const auto description = CNfTcpVisDataCommon::ParseDescriptor(in.GetBlob());
        if (!description) return false;
        auto stream = std::make_unique<CNfTcpVisDataClient>(*description, static_cast<int>(streams_.size()), client_);
        streams_.push_back(stream.get());
        if (!client_.AddVisData(std::move(stream))) return false;
    }
    return true;
}

void CNfTcpVisClientService::OnTreeComplete() {
    for (int number = 0; number < client_.GetVisCount(); ++number) {
        CNfVis* const vis = client_.GetVis(number);
        if (auto* const meters = dynamic_cast<CNfVisMeters*>(vis)) meters_.try_emplace(number, client_, *meters);
        if (auto* const graph = dynamic_cast<CNfVisGraph*>(vis)) graphs_.try_emplace(number, client_, *graph);
    }
}

void CNfTcpVisClientService::OnSilence() {
    for (auto& [number, meters] : meters_) meters.EmptyBars();
}

void CNfTcpVisClientService::ReleaseTree() {
    meters_.clear();
    graphs_.clear();
    streams_.clear();
}

// --- Watching --------------------------------------------------------------------------------------------------------

CNfTcpVisClient* CNfTcpVisClientService::FindVisClient(const CNfVis& vis) {
    if (const auto found = meters_.find(vis.index); found != meters_.end()) return &found->second;
    const auto found = graphs_.find(vis.index);
    return found != graphs_.end() ? &found->second : nullptr;
}

void CNfTcpVisClientService::OnVisWatched(CNfVis* vis, CNfVisClient* watcher) {
    if (CNfTcpVisClient* const visClient = FindVisClient(*vis)) visClient->Watch(*watcher);
}

void CNfTcpVisClientService::OnVisUnwatched(CNfVis* vis, CNfVisClient*) {
    if (CNfTcpVisClient* const visClient = FindVisClient(*vis)) visClient->Unwatch();
}

// --- Packages --------------------------------------------------------------------------------------------------------

bool CNfTcpVisClientService::HandlePackage(CNfTcpClientInterface&, const SimpleComm::CPackage& package, bool& error,
                                           std::string& errorText) {
    CPackageReader reader(package);
    switch (package.type) {
        case eNfTcp_MeterHistory:
        case eNfTcp_MeterUpdate:
            error = !OnMeterPackage(package.type, reader, errorText);
            return true;
        case eNfTcp_GraphData:
            return OnGraphPackage(reader);
        case eNfTcp_GraphTimeBase:
            error = !OnTick(reader, errorText);
            return true;
        case eNfTcp_VisData:
            error = !OnDataPackage(reader, errorText);
            return true;
        default:
            return false;
    }
}

bool CNfTcpVisClientService::OnMeterPackage(int type, CPackageReader& reader, std::string& error) {
    const bool isHistory = type == eNfTcp_MeterHistory;
    const auto found = meters_.find(isHistory ? static_cast<int>(reader.ReadU32()) : reader.ReadU16());
    if (found == meters_.end()) return true;
    if (isHistory) return found->second.OnHistory(reader.GetCurrent(), error);
    found->second.OnUpdate(reader.GetCurrent());
    return true;
}

bool CNfTcpVisClientService::OnGraphPackage(CPackageReader& reader) {
    const NfTcpGraphHead head = NfTcpGraphHead::Read(reader);
    const auto found = graphs_.find(static_cast<int>(head.visNumber));
    if (head.version >= kFirstUnknownGraphVersion || found == graphs_.end()) return false;
    found->second.HandleCommand(head.command, reader.GetCurrent());
    return true;
}

bool CNfTcpVisClientService::OnTick(CPackageReader& reader, std::string& error) {
    CNfVisGraph_TimeBase* const timeBase = client_.GetVisGraphMgr().GetTimeBase(reader.ReadByte());
    return !timeBase ||
           Require(CNfTcpClientGraphTimeBase(*timeBase).OnTick(reader), error, "eNfTcp_GraphTimeBase invalid list idx");
}

bool CNfTcpVisClientService::OnDataPackage(CPackageReader& reader, std::string& error) {
    const std::optional<int> number = NfTcpReadIndex(reader);
    const int command = reader.ReadByte();
    const bool isSound = number && *number < std::ssize(streams_) &&
                         streams_[static_cast<size_t>(*number)]->HandleCommand(command, reader.GetCurrent());
    return Require(isSound, error, "eNfTcp_VisData serialization error");
}
