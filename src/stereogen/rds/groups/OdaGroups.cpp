#include "stereogen/rds/groups/OdaGroups.h"

#include <algorithm>

OdaGroupGenerator::OdaGroupGenerator(const RdsService& service)
    : RdsGroupGenerator(service), channels_(std::make_unique<std::array<Channel, kRdsGroupCodes>>()) {}

void OdaGroupGenerator::QueueOda(int type, int version, const OdaMessage& message) {
    std::lock_guard lock(queueMutex_);
    Channel& channel = (*channels_)[RdsGroupCode(type, version)];
    const uint32_t written = channel.written;
    // A full queue gives up its oldest message, unless the encoder takes it at this moment.
    uint32_t read = channel.read;
    if (written - read == kMessages) channel.read.compare_exchange_strong(read, read + 1);
    channel.queue[written % kMessages] = message;
    channel.written.store(written + 1, std::memory_order_release);
}

void OdaGroupGenerator::QueueForgetAllRepeats() {
    for (int code = 0; code < kRdsGroupCodes; ++code) QueueOda(code / 2, code % 2, {.kind = OdaMessage::ForgetRepeats});
}

bool OdaGroupGenerator::OdaDue(int code) {
    if (code != kAnyCode) return TakeQueued(code) || TakeRepeated(code);
    const int last = code_;
    for (int step = 1; step <= kRdsGroupCodes; ++step) {
        if (TakeQueued((last + step) % kRdsGroupCodes)) return true;
    }
    for (int step = 1; step <= kRdsGroupCodes; ++step) {
        if (TakeRepeated((last + step) % kRdsGroupCodes)) return true;
    }
    return false;
}

bool OdaGroupGenerator::TakeQueued(int code) {
    Channel& channel = (*channels_)[code];
    uint32_t read = channel.read;
    while (read != channel.written.load(std::memory_order_acquire)) {
        const OdaMessage message = channel.queue[read % kMessages];
        if (!channel.read.compare_exchange_strong(read, read + 1)) continue;  // dropped meanwhile
        ++read;
        if (message.kind == OdaMessage::ForgetRepeats) channel.repeatCount = 0;
        if (message.kind != OdaMessage::SendOnce && message.kind != OdaMessage::Repeat) continue;
        if (message.kind == OdaMessage::Repeat) AddRepeat(channel, message);
        code_ = code;
        message_ = message;
        return true;
    }
    return false;
}

void OdaGroupGenerator::AddRepeat(Channel& channel, const OdaMessage& message) {
    const auto end = channel.repeats.begin() + channel.repeatCount;
    if (channel.repeatCount == kMessages || std::find(channel.repeats.begin(), end, message) != end) return;
    channel.repeats[channel.repeatCount++] = message;
}

bool OdaGroupGenerator::TakeRepeated(int code) {
    Channel& channel = (*channels_)[code];
    if (channel.repeatCount == 0) return false;
    if (channel.repeatIndex >= channel.repeatCount) channel.repeatIndex = 0;
    code_ = code;
    message_ = channel.repeats[channel.repeatIndex++];
    return true;
}

bool OdaGroupGenerator::BuildGroup(RdsGroup& group) {
    group = MakeGroup(code_ / 2, code_ % 2, message_.b, message_.c, message_.d);
    return true;
}
