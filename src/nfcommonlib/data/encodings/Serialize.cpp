#include "nfcommonlib/data/encodings/Serialize.h"

#include <cstring>

namespace {

constexpr uint32_t kIdMask = 0x1FFF;
constexpr uint32_t kTypeMask = 0xE000;
constexpr int kUndefinedType = 0xC000;

// Bytes of the value; 0 for types that aren't integers.
int IntegerWidth(int type) {
    switch (type) {
        case kSerializeInt8:
        case kSerializeUInt8:
            return 1;
        case kSerializeInt16:
        case kSerializeUInt16:
            return 2;
        case kSerializeInt32:
            return 4;
        default:
            return 0;
    }
}

int32_t ExtendSign(uint32_t value, int type) {
    if (type == kSerializeInt8) return static_cast<int8_t>(value);
    if (type == kSerializeInt16) return static_cast<int16_t>(value);
    return static_cast<int32_t>(value);
}

}  // namespace

void CSerialize::Clear() {
    written_.clear();
}

void CSerialize::WriteNumber(uint32_t value, int width) {
    for (int i = 0; i < width; i++) written_.push_back(static_cast<uint8_t>(value >> (8 * i)));
}

void CSerialize::AppendBytes(const void* bytes, int n) {
    if (n <= 0) return;
    const auto* first = static_cast<const uint8_t*>(bytes);
    written_.insert(written_.end(), first, first + n);
}

void CSerialize::AddInteger(int id, int type, int value) {
    const int width = IntegerWidth(type);
    if (width == 0) return;
    WriteNumber((id & kIdMask) | type, 2);
    WriteNumber(static_cast<uint32_t>(value), width);
}

void CSerialize::AddString(int id, const std::string& text) {
    WriteNumber((id & kIdMask) | kSerializeString, 2);
    WriteNumber(static_cast<uint32_t>(text.size() + 1), 4);
    AppendBytes(text.c_str(), static_cast<int>(text.size() + 1));
}

void CSerialize::AddBinary(int id, const void* bytes, int n) {
    if (n < 0) n = 0;
    WriteNumber((id & kIdMask) | kSerializeBlob, 2);
    WriteNumber(static_cast<uint32_t>(n), 4);
    AppendBytes(bytes, n);
}

void CSerialize::AddSerialize(int id, const CSerialize& other) {
    AddBinary(id, other.written_.data(), static_cast<int>(other.written_.size()));
}

void CSerialize::SetData(const void* bytes, int n) {
    data_ = {static_cast<const uint8_t*>(bytes), static_cast<size_t>(n > 0 ? n : 0)};
    blob_ = data_;
    position_ = 0;
    error_ = false;
    state_ = data_.empty() ? State::End : State::Blob;
}

void CSerialize::Parse(const void* bytes, int n) {
    SetData(bytes, n);
    Next();
}

bool CSerialize::ReadNumber(int width, uint32_t& value) {
    if (!Fits(width)) {
        error_ = true;
        return false;
    }
    value = 0;
    for (int i = 0; i < width; i++) value |= uint32_t{data_[position_ + i]} << (8 * i);
    position_ += width;
    return true;
}

void CSerialize::Next() {
    if (error_) return;
    if (position_ >= static_cast<int64_t>(data_.size())) {
        state_ = State::End;
        return;
    }
    uint32_t tag = 0;
    if (!ReadNumber(2, tag)) return;
    id_ = static_cast<int>(tag & kIdMask);
    const int type = static_cast<int>(tag & kTypeMask);
    if (type == kSerializeString) {
        ReadString();
    } else if (type == kSerializeBlob) {
        ReadBlob();
    } else if (type == kUndefinedType) {
        state_ = State::UndefinedType;
        error_ = true;
    } else if (uint32_t value = 0; ReadNumber(IntegerWidth(type), value)) {
        intValue_ = ExtendSign(value, type);
        state_ = State::Integer;
    }
}

void CSerialize::ReadString() {
    state_ = State::String;
    uint32_t length = 0;
    if (!ReadNumber(4, length)) return;
    if (length < 1 || !Fits(length) || data_[position_ + length - 1] != 0) {
        error_ = true;
        return;
    }
    stringValue_.assign(static_cast<const char*>(static_cast<const void*>(&data_[position_])));
    position_ += length;
}

void CSerialize::ReadBlob() {
    uint32_t length = 0;
    if (!ReadNumber(4, length)) return;
    // A blob that was cut off ends the run without an error, as all readers of the format do.
    if (!Fits(length)) {
        position_ = static_cast<int64_t>(data_.size());
        state_ = State::End;
        return;
    }
    blob_ = data_.subspan(position_, length);
    position_ += length;
    state_ = State::Blob;
}

void CSerialize::EndRawRead(State state) {
    state_ = position_ >= static_cast<int64_t>(data_.size()) ? State::End : state;
}

void CSerialize::ReadRawInteger(int width) {
    uint32_t value = 0;
    if (!ReadNumber(width, value)) return;
    intValue_ = static_cast<int32_t>(value);
    EndRawRead(State::Integer);
}

void CSerialize::ReadRawInt32() {
    ReadRawInteger(4);
}
void CSerialize::ReadRawUInt16() {
    ReadRawInteger(2);
}

// --- Idle: no program switches these on ---

bool CSerialize::GetBlobInt32(int* out) const {
    if (state_ != State::Blob || blob_.size() != 4) return false;
    *out = static_cast<int32_t>(blob_[0] | blob_[1] << 8 | blob_[2] << 16 | uint32_t{blob_[3]} << 24);
    return true;
}

void CSerialize::ReadRawByte() {
    ReadRawInteger(1);
}

const uint8_t* CSerialize::ReadRawBlock(int n) {
    if (!Fits(n)) {
        error_ = true;
        return nullptr;
    }
    const uint8_t* block = data_.data() + position_;
    position_ += n;
    EndRawRead(State::Blob);
    return block;
}

void CSerialize::ReadRawBytes(void* dest, int n) {
    if (const uint8_t* block = ReadRawBlock(n); block && n > 0) memcpy(dest, block, static_cast<size_t>(n));
}
