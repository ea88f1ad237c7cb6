#include "nfcommonlib/net/packages/PackageParser.h"

#include <algorithm>
#include <utility>

namespace SimpleComm {
namespace {

constexpr int kMaxFirstReserve = 4096;

}  // namespace

void CPackageParser::Feed(std::span<const uint8_t> data) {
    while (!data.empty() && !stopped_) {
        if (!filling_) {
            data = data.subspan(ReadHeader(data));
            continue;
        }
        const auto missing = static_cast<size_t>(expectedBytes_ - filling_->GetPayloadSize());
        const auto piece = data.first(std::min(missing, data.size()));
        filling_->Append(piece);
        data = data.subspan(piece.size());
        FinishWhenComplete();
    }
}

std::unique_ptr<CPackage> CPackageParser::Pop() {
    if (complete_.empty()) return nullptr;
    auto package = std::move(complete_.front());
    complete_.pop_front();
    return package;
}

// Returns how many of the bytes belong to the header.
size_t CPackageParser::ReadHeader(std::span<const uint8_t> data) {
    const size_t heldBefore = headerUsed_;
    const size_t copied = std::min(data.size(), header_.size() - headerUsed_);
    std::copy_n(data.begin(), copied, header_.begin() + static_cast<ptrdiff_t>(headerUsed_));
    headerUsed_ += copied;

    size_t headerBytes = 0;
    int32_t type = 0;
    if (!DecodeHeader(headerBytes, expectedBytes_, type)) return copied;
    headerUsed_ = 0;
    if (expectedBytes_ < 0 || expectedBytes_ > maxPayload_) {
        stopped_ = true;
        return copied;
    }
    filling_ = std::make_unique<CPackage>(type, std::min(expectedBytes_, kMaxFirstReserve));
    FinishWhenComplete();
    return headerBytes - heldBefore;
}

// These return false while bytes are missing.
bool CPackageParser::ReadCompactValue(size_t& position, int32_t& value) const {
    if (position >= headerUsed_) return false;
    value = header_[position++];
    if (value != kEscape) return true;
    if (position + 3 > headerUsed_) return false;
    value = header_[position] << 16 | header_[position + 1] << 8 | header_[position + 2];
    position += 3;
    return true;
}

bool CPackageParser::DecodeHeader(size_t& headerBytes, int32_t& length, int32_t& type) const {
    if (form_ == HeaderForm::Compact) {
        return ReadCompactValue(headerBytes, length) && ReadCompactValue(headerBytes, type);
    }
    if (headerUsed_ < kMaxHeaderBytes) return false;
    headerBytes = kMaxHeaderBytes;
    length = static_cast<int16_t>(header_[0] | header_[1] << 8) - kMaxHeaderBytes;
    type = static_cast<int32_t>(uint32_t{header_[4]} | uint32_t{header_[5]} << 8 | uint32_t{header_[6]} << 16 |
                                uint32_t{header_[7]} << 24);
    return true;
}

void CPackageParser::FinishWhenComplete() {
    if (filling_->GetPayloadSize() == expectedBytes_) complete_.push_back(std::move(filling_));
}

}  // namespace SimpleComm
