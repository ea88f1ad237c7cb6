#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>

#include "stereogen/rds/groups/RdsGroupGenerator.h"

struct OdaMessage {
    enum Kind : uint8_t { SendOnce = 0, Repeat = 2, ForgetRepeats = 3 };
    uint8_t kind = SendOnce;
    uint8_t b = 0;  // free bits of block B
    uint16_t c = 0;
    uint16_t d = 0;
    uint16_t unused = 0;
    bool operator==(const OdaMessage&) const = default;
};

// Groups of open data applications, as automation hands them over. Each group code has a queue, of which the newest
// 1024 messages are kept, and a list of messages that are sent again and again. That holds each message once, since
// automation may send its own anew with every connection.
class OdaGroupGenerator : public RdsGroupGenerator {
public:
    explicit OdaGroupGenerator(const RdsService& service);

    // Any thread but the encoder's.
    void QueueOda(int type, int version, const OdaMessage& message);
    void QueueForgetAllRepeats();

    // Chooses the next message of one group code, or of all in turn.
    static constexpr int kAnyCode = -1;
    bool OdaDue(int code);
    bool BuildGroup(RdsGroup& group) override;

private:
    static constexpr uint32_t kMessages = 1024;

    struct Channel {
        std::array<CNfShared<OdaMessage>, kMessages> queue;
        std::atomic<uint32_t> written{0};
        std::atomic<uint32_t> read{0};
        std::array<OdaMessage, kMessages> repeats;
        uint32_t repeatCount = 0;
        uint32_t repeatIndex = 0;
    };
    bool TakeQueued(int code);
    bool TakeRepeated(int code);
    static void AddRepeat(Channel& channel, const OdaMessage& message);

    std::mutex queueMutex_;  // between those who queue
    const std::unique_ptr<std::array<Channel, kRdsGroupCodes>> channels_;
    int code_ = 0;
    OdaMessage message_;
};
