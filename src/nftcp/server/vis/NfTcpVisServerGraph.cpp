#include "nftcp/server/vis/NfTcpVisServerGraph.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"

using SimpleComm::CPackage;

namespace {

constexpr int kFirstWideIndex = 255;
constexpr int64_t kMinDriftLimit = 3000 * CNfVisGraph_TimeBase::kStampUnitsPerMs;

}  // namespace

// --- A graph ---------------------------------------------------------------------------------------------------------

void CNfTcpVisServerGraph::HandleCommand(int command, std::span<const uint8_t> run) {
    if (command == kNfTcpGraphStop) SetActive(false);
    if (command == kNfTcpGraphRequest) AnswerRequest(run);
    if (command == kNfTcpGraphStart) {
        SetActive(true);
        SendGradientIfChanged();
    }
}

void CNfTcpVisServerGraph::SetActive(bool on) {
    isActive_ = on;
    on ? graph_.RegisterVisClient(this) : graph_.UnregisterVisClient(this);
}

void CNfTcpVisServerGraph::AnswerRequest(std::span<const uint8_t> run) {
    CNfVisGraph_DataRequest request;
    std::vector<uint16_t> codes;
    if (!NfTcpReadGraphRange(run, request, codes)) return;
    const int64_t count = int64_t{request.end} - request.first;
    if (count < CNfVisGraph_DataRequest::kMinCount || count > CNfVisGraph_DataRequest::kMaxCount) return;
    if (!graph_.ReadHistory(request, codes)) return;
    CSerialize answer;
    NfTcpWriteGraphRange(answer, request, codes);
    link_.SendPackage(NfTcpGraphPackage(kNfTcpGraphHistory, graph_.index, answer.GetWritten()));
}

void CNfTcpVisServerGraph::SendGradientIfChanged() {
    const CGrabSimpleCritSec guard(&gradientLock_, "SendGradientIfChanged");
    const int version = graph_.GetGradientVersion();
    if (std::exchange(sentGradientVersion_, version) == version) return;
    CSerialize form;
    NfWrite(form, graph_.GetGradient());
    link_.SendPackage(NfTcpGraphPackage(kNfTcpGraphGradient, graph_.index, form.GetWritten()));
}

// --- A time base -----------------------------------------------------------------------------------------------------

void CNfTcpSrvGraphTimeBase::Attach() {
    if (timeBase_.GetIndex() < kFirstWideIndex) timeBase_.RegisterCallback(this);
}

void CNfTcpSrvGraphTimeBase::OnTimeBaseTick(CNfVisGraph_TimeBase*) {
    CPackage package(eNfTcp_GraphTimeBase);
    package.AppendByte(static_cast<uint8_t>(timeBase_.GetIndex()));
    AppendTime(package);
    for (size_t position = 0; position < servers_.size(); ++position) {
        if (!servers_[position]->IsActive()) continue;
        NfTcpAppendIndex(package, static_cast<int>(position), servers_.size() >= kFirstWideIndex);
        for (const uint16_t code : servers_[position]->GetGraph().GetCurrentValues()) package.AppendU16(code);
    }
    link_.SendPackage(std::move(package));
}

void CNfTcpSrvGraphTimeBase::AppendTime(CPackage& package) {
    const int64_t interval = timeBase_.GetInterval() * CNfVisGraph_TimeBase::kStampUnitsPerMs;
    const int64_t limit = std::max(2 * interval, kMinDriftLimit);
    const int64_t utc = timeBase_.GetStamp(CNfVisGraph_TimeBase::Utc);
    const int64_t local = timeBase_.GetStamp(CNfVisGraph_TimeBase::EngineLocal);
    utc_ += interval;
    local_ += interval;
    if (isClientTold_ && std::abs(utc - utc_) <= limit && std::abs(local - local_) <= limit) {
        return package.AppendByte(kNfTcpWithLocalTime);
    }
    isClientTold_ = true;
    utc_ = utc;
    local_ = local;
    package.AppendByte(kNfTcpFullStamps | kNfTcpWithLocalTime);
    for (const int64_t number : {timeBase_.GetCounter(), utc, local}) {
        package.AppendU32(static_cast<uint32_t>(number >> 32));
        package.AppendU32(static_cast<uint32_t>(number));
    }
}
