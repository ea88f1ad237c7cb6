#pragma once

#include <cstdint>
#include <span>

namespace platform {
class CEvent;
}

// Keeps bulk transfers out of the way of audio: long sends go out in pieces, and each piece first waits a moment for
// the pacing event, which stands while audio processing rests. The application sets it once at start; the event must
// outlive all senders.
void SetTcpThrottle(platform::CEvent* event, int minLength, int pieceBytes, uint32_t waitMs, bool enabled);
bool IsTcpThrottleEnabled();
bool HasTcpThrottleEvent();
int GetTcpThrottleChunk();  // piece size, or no limit (0x7FFFFFFF)
void WaitTcpThrottle();

// Walks a sender through its data:
//
//     for (TcpThrottleCursor cursor(data); cursor.Next();) cursor.Advance(Send(cursor.Current()));
//
// What a piece did not send goes out with the next one.
class TcpThrottleCursor {
public:
    explicit TcpThrottleCursor(std::span<const uint8_t> data) { Init(data); }

    void Init(std::span<const uint8_t> data);
    bool Next();  // may wait; false at the end
    int Chunk() const { return static_cast<int>(piece_.size()); }
    std::span<const uint8_t> Current() const { return piece_; }
    void Advance(int sentBytes);

private:
    std::span<const uint8_t> remaining_;
    std::span<const uint8_t> piece_;
    bool throttled_ = false;
};

// --- Idle: no program switches these on ---

void EnableTcpThrottle(bool enabled);
