#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <span>

#include "nfcommonlib/net/packages/Package.h"

namespace SimpleComm {

// Puts packages together again from the pieces in which a stream arrives. Memory grows with the bytes received, never
// with what a header announces.
class CPackageParser {
public:
    explicit CPackageParser(HeaderForm form = HeaderForm::Compact) : form_(form) {}

    // Longer packages stop the parser; for links whose peer has not logged in yet.
    void SetMaxPayload(int bytes) { maxPayload_ = bytes; }

    void Feed(std::span<const uint8_t> data);
    std::unique_ptr<CPackage> Pop();  // the oldest complete one, or null

    // After an impossible header nothing more can be read from this stream.
    bool IsStopped() const { return stopped_; }

private:
    size_t ReadHeader(std::span<const uint8_t> data);
    bool ReadCompactValue(size_t& position, int32_t& value) const;
    bool DecodeHeader(size_t& headerBytes, int32_t& length, int32_t& type) const;
    void FinishWhenComplete();

    const HeaderForm form_;
    int32_t maxPayload_ = kMaxCompactValue;
    std::array<uint8_t, kMaxHeaderBytes> header_;
    size_t headerUsed_ = 0;
    std::unique_ptr<CPackage> filling_;
    int32_t expectedBytes_ = 0;
    std::deque<std::unique_ptr<CPackage>> complete_;
    bool stopped_ = false;
};

}  // namespace SimpleComm
