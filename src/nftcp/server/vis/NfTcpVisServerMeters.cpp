#include "nftcp/server/vis/NfTcpVisServerMeters.h"

#include <algorithm>
#include <span>

#include "newframeworklib/wire/NfMeterForm.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"
#include "nftcp/server/NfTcpSrvConn.h"

namespace {

struct Stride {
    int belowRate, stride;  // bytes per second
};
constexpr Stride kStrides[] = {{2048, 8}, {3072, 6}, {8192, 4}, {16384, 3}, {65536, 2}};
constexpr Stride kFastSetStrides[] = {{2048, 16}, {3072, 10}, {4096, 8}, {5120, 6}, {8192, 4}, {16384, 3}, {65536, 2}};

}  // namespace

int CNfTcpVisServerMeters::ChooseStride(int linkRate, bool isFastSet) {
    const std::span<const Stride> table = isFastSet ? std::span<const Stride>(kFastSetStrides) : kStrides;
    const auto row = std::ranges::upper_bound(table, linkRate, {}, &Stride::belowRate);
    return row != table.end() ? row->stride : 1;
}

void CNfTcpVisServerMeters::Start(uint32_t windowMs) {
    Stop();
    ResetData();
    stride_ = ChooseStride(connection_.GetLinkRate(), meters_.fastSet);
    CSerialize history;
    WriteHistory(history, windowMs);
    const auto payload = connection_.PackPayload(history.GetWritten());
    const auto number = static_cast<uint32_t>(meters_.index);
    if (payload && connection_.SendPackage(NfTcpPackage(eNfTcp_MeterHistory, {number}, *payload))) {
        meters_.RegisterVisClient(this);
    }
}

void CNfTcpVisServerMeters::WriteHistory(CSerialize& out, uint32_t windowMs) {
    const int size = meters_.GetRingSize(), newest = meters_.GetWritePosition() - 1;
    const auto positionOf = [=](int age) { return (newest - age + size) % size; };
    const uint32_t newestTime = meters_.GetFrameTime(positionOf(0));
    int oldestAge = 0;
    for (; oldestAge + 2 < size; ++oldestAge) {
        const uint32_t time = meters_.GetFrameTime(positionOf(oldestAge + 1));
        if (time == 0 || newestTime - time > windowMs) break;
    }

    out.AddInt32(NfTcpMeterTag::VisNumber, meters_.index);
    sent_ = {};
    CNfMeterData frame;
    CSerialize form;
    for (int age = oldestAge; age >= 0; age -= stride_) {
        // The vis thread may have written a newer frame over the oldest meanwhile.
        if (!meters_.CopyFrame(positionOf(age), frame) || newestTime - frame.time > windowMs) continue;
        const bool isFirst = sent_.time == 0;
        isFirst ? WriteMeterStart(form, frame) : WriteMeterUpdate(form, frame, sent_);
        out.AddSerialize(isFirst ? NfTcpMeterTag::Start : NfTcpMeterTag::Update, form);
        std::swap(sent_, frame);
    }
}

void CNfTcpVisServerMeters::OnVisUpdated(CNfVis*) {
    if (++framesPassed_ < stride_) return;
    framesPassed_ = 0;
    meters_.FetchDelayed(this, 0);
    CSerialize update;
    WriteMeterUpdate(update, data, sent_);
    sent_ = data;
    SimpleComm::CPackage package(eNfTcp_MeterUpdate);
    package.AppendU16(static_cast<uint16_t>(meters_.index));
    package.Append(update.GetWritten());
    connection_.SendPackage(std::move(package));
}
