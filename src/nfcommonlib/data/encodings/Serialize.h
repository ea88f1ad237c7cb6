#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Type bits of a tag, as AddInteger takes them.
enum SerializeType : int {
    kSerializeString = 0x0000,
    kSerializeInt8 = 0x2000,
    kSerializeUInt8 = 0x4000,
    kSerializeInt16 = 0x6000,
    kSerializeUInt16 = 0x8000,
    kSerializeInt32 = 0xA000,
    kSerializeBlob = 0xE000,
};

// Writes and reads runs of tagged items, the binary form of everything that programs of the system send each other or
// store: a 16-bit tag (13 bits identifier, 3 bits type) and a value, little-endian, without padding, header or count.
//
// One object either writes (Clear, Add..., GetWritten) or reads:
//
//     for (reader.Parse(bytes, size); reader.HasItem(); reader.Next()) { ... reader.GetState(), reader.GetId() ... }
//     if (reader.HasError()) ...
//
// Data from outside may be anything: no read leaves it, and a damaged run ends the loop with the error flag set.
class CSerialize {
public:
    enum class State { End = 1, UndefinedType = 2, String = 3, Integer = 4, Blob = 5 };

    CSerialize() = default;
    virtual ~CSerialize() = default;
    CSerialize(const CSerialize&) = delete;
    CSerialize& operator=(const CSerialize&) = delete;

    // Writing. Clear comes first, before each new run.
    void Clear();
    void AddInteger(int id, int type, int value);
    void AddInt32(int id, int value) { AddInteger(id, kSerializeInt32, value); }
    void AddString(int id, const std::string& text);
    void AddBinary(int id, const void* bytes, int n);
    void AddSerialize(int id, const CSerialize& other);  // what the other one wrote, as a blob
    void AppendBytes(const void* bytes, int n);          // without a tag
    std::span<const uint8_t> GetWritten() const { return written_; }

    // Reading. The bytes are not copied.
    void Parse(const void* bytes, int n);    // and reads the first item
    void SetData(const void* bytes, int n);  // for data that begins with raw fields
    void Next();
    bool HasItem() const {
        return !error_ && (state_ == State::String || state_ == State::Integer || state_ == State::Blob);
    }
    bool HasError() const { return error_; }
    void SetError() { error_ = true; }
    State GetState() const { return state_; }
    int GetId() const { return id_; }
    int GetInteger() const { return intValue_; }
    const std::string& GetString() const { return stringValue_; }
    std::span<const uint8_t> GetBlob() const { return blob_; }
    const uint8_t* GetBlobData() const { return blob_.data(); }
    int GetBlobLength() const { return static_cast<int>(blob_.size()); }

    // Fields without a tag, at the reading position; the error flag is set when they don't lie inside the data.
    void ReadRawInt32();
    void ReadRawUInt16();
    int GetPosition() const { return static_cast<int>(position_); }

    // --- Idle: no program switches these on ---
    bool GetBlobInt32(int* out) const;  // false unless the blob has four bytes
    void ReadRawByte();
    const uint8_t* ReadRawBlock(int n);
    void ReadRawBytes(void* dest, int n);

private:
    void WriteNumber(uint32_t value, int width);
    bool ReadNumber(int width, uint32_t& value);
    bool Fits(int64_t n) const { return n >= 0 && position_ + n <= static_cast<int64_t>(data_.size()); }
    void ReadRawInteger(int width);
    void EndRawRead(State state);
    void ReadString();
    void ReadBlob();

    std::vector<uint8_t> written_;
    std::span<const uint8_t> data_;
    int64_t position_ = 0;
    bool error_ = true;
    State state_ = State::End;
    int id_ = 0;
    int32_t intValue_ = 0;
    std::string stringValue_;
    std::span<const uint8_t> blob_;
};
