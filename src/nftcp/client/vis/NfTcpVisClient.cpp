#include "nftcp/client/vis/NfTcpVisClient.h"

#include <algorithm>
#include <vector>

#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfMeterForm.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"

using SimpleComm::CPackage;
using SimpleComm::CPackageReader;

namespace {

constexpr int kMeterDelayOption = 1;

// Without the two top bits, which no time has, so that sums cannot overflow.
int64_t ReadTime64(CPackageReader& reader) {
    const int64_t high = reader.ReadU32() & 0x3FFFFFFF;
    return high << 32 | reader.ReadU32();
}

}  // namespace

void CNfTcpVisClient::Watch(CNfVisClient& watcher) {
    const CGrabSimpleCritSec guard(&lock_, "Watch");
    if (watchCount_++ == 0) StartStreaming(watcher);
}

void CNfTcpVisClient::Unwatch() {
    const CGrabSimpleCritSec guard(&lock_, "Unwatch");
    if (watchCount_ > 0 && --watchCount_ == 0) StopStreaming();
}

// --- Meters ----------------------------------------------------------------------------------------------------------

void CNfTcpVisClientMeters::StartStreaming(CNfVisClient& watcher) {
    int32_t delayMs = 0;
    if (!watcher.QueryOption(kMeterDelayOption, &delayMs)) delayMs = 0;
    const auto windowMs = static_cast<uint32_t>(std::max(delayMs, 0));
    client_.SendPackage(NfTcpPackage(eNfTcp_StartMeterData, {static_cast<uint32_t>(meters_.index), windowMs}));
}

void CNfTcpVisClientMeters::StopStreaming() {
    client_.SendPackage(NfTcpPackage(eNfTcp_StopMeterData, {static_cast<uint32_t>(meters_.index)}));
}

bool CNfTcpVisClientMeters::OnHistory(std::span<const uint8_t> payload, std::string& error) {
    const auto run = client_.InflatePayload(payload);
    if (!run) return true;  // has failed the link already
    meters_.ClearHistory();
    frame_ = {};
    unacknowledged_ = 0;
    static_cast<void>(NfForEachItem(*run, [&](const CSerialize& in) {
        const bool isStart = IsBlob(in, NfTcpMeterTag::Start);
        if (!isStart && !IsBlob(in, NfTcpMeterTag::Update)) return true;
        if ((isStart ? ReadMeterStart : ReadMeterUpdate)(in.GetBlobData(), in.GetBlobLength(), frame_)) {
            meters_.AppendFrame(frame_);
            return true;
        }
        error = isStart ? "NfTcpVisClientMeters serStartMeterData serialization error"
                        : "NfTcpVisClientMeters serStartMeterDataUpdate serialization error";
        return false;
    }));
    return error.empty();
}

void CNfTcpVisClientMeters::OnUpdate(std::span<const uint8_t> form) {
    if (!ReadMeterUpdate(form.data(), static_cast<int>(form.size()), frame_)) return;
    if (++unacknowledged_ > client_.GetMeterAckThreshold()) {
        CPackage acknowledgement(eNfTcp_MeterAck);
        acknowledgement.AppendByte(static_cast<uint8_t>(unacknowledged_));
        client_.SendPackage(std::move(acknowledgement));
        unacknowledged_ = 0;
    }
    meters_.AppendFrame(frame_);
}

void CNfTcpVisClientMeters::EmptyBars() {
    meters_.EmptyBars(client_.GetSyncedTickCount());
}

// --- Graphs ----------------------------------------------------------------------------------------------------------

CNfTcpVisClientGraph::CNfTcpVisClientGraph(CNfTcpClient& client, CNfVisGraph& graph)
    : CNfTcpVisClient(client), graph_(graph) {
    graph_.SetRequestHandler(this);
}

void CNfTcpVisClientGraph::StartStreaming(CNfVisClient&) {
    client_.SendPackage(NfTcpGraphPackage(kNfTcpGraphStart, graph_.index));
}

void CNfTcpVisClientGraph::StopStreaming() {
    client_.SendPackage(NfTcpGraphPackage(kNfTcpGraphStop, graph_.index));
}

void CNfTcpVisClientGraph::RequestData(const CNfVisGraph_DataRequest& request) {
    CSerialize run;
    NfTcpWriteGraphRange(run, request);
    client_.SendPackage(NfTcpGraphPackage(kNfTcpGraphRequest, graph_.index, run.GetWritten()));
}

void CNfTcpVisClientGraph::HandleCommand(int command, std::span<const uint8_t> run) {
    if (command == kNfTcpGraphGradient) {
        CNfGradient gradient;
        if (NfRead(run.data(), static_cast<int>(run.size()), gradient)) graph_.SetGradient(gradient);
    }
    if (command == kNfTcpGraphHistory) {
        CNfVisGraph_DataRequest range;
        std::vector<uint16_t> codes;
        if (!NfTcpReadGraphRange(run, range, codes)) return;
        DebugPrintf("Received Data: L%i %i-%i\n", range.level, range.first, range.end);
        graph_.DeliverHistory(range, codes);
    }
}

bool CNfTcpClientGraphTimeBase::ReadTime(CPackageReader& reader) {
    const uint8_t form = reader.ReadByte();
    const int stampKind = form & ~kNfTcpFullStamps;
    if (stampKind > kNfTcpWithLocalTime) return false;
    if (form & kNfTcpFullStamps) {
        const int64_t counter = ReadTime64(reader), utc = ReadTime64(reader);
        timeBase_.SetStamps(counter, utc, stampKind == kNfTcpWithLocalTime ? ReadTime64(reader) : FileTimeToLocal(utc));
    } else {
        const int64_t interval = timeBase_.GetInterval() * CNfVisGraph_TimeBase::kStampUnitsPerMs;
        timeBase_.SetStamps(timeBase_.GetCounter() + 1, timeBase_.GetStamp(CNfVisGraph_TimeBase::Utc) + interval,
                            timeBase_.GetStamp(CNfVisGraph_TimeBase::EngineLocal) + interval);
    }
    return true;
}

bool CNfTcpClientGraphTimeBase::OnTick(CPackageReader& reader) {
    if (!ReadTime(reader)) return true;
    std::vector<std::vector<uint16_t>> values(static_cast<size_t>(timeBase_.GetGraphCount()));
    while (reader.GetRemaining() > 0) {
        const int position = NfTcpReadIndex(reader).value_or(-1);
        const CNfVisGraph* const graph = timeBase_.GetGraph(position);
        if (!graph) return false;
        std::vector<uint16_t>& codes = values[static_cast<size_t>(position)];
        codes.resize(static_cast<size_t>(graph->GetTraceCount()));
        for (uint16_t& code : codes) code = reader.ReadU16();
    }
    int position = 0;
    for (const std::vector<uint16_t>& codes : values) {
        timeBase_.GetGraph(position++)->StoreTick(codes.empty() ? nullptr : codes.data(), &timeBase_);
    }
    return true;
}
