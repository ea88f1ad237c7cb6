#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

// Binary UECP (EBU SPB 490): frames between FE and FF, in which FD announces a byte from FD on.
class UecpFrameReader {
public:
    // Calls take for each whole frame, with what stands between its start and stop bytes. Frames may be cut anywhere.
    void Read(std::span<const uint8_t> bytes, const std::function<void(std::span<const uint8_t>)>& take);
    void Reset();

private:
    bool isOpen_ = false;
    std::vector<uint8_t> collected_;
};

struct UecpFrame {
    int site;
    int encoder;
    std::vector<uint8_t> message;  // one or more elements
};

// Null when checksum or length are wrong.
std::optional<UecpFrame> DecodeUecpFrame(std::span<const uint8_t> stuffed);

uint16_t UecpChecksum(std::span<const uint8_t> bytes);  // the frame carries its complement
