#include "nfcommonlib/data/buffers/MemoryBuffer.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

CMemoryBuffer::CMemoryBuffer(const CMemoryBuffer& other) {
    Copy(other);
}

CMemoryBuffer::CMemoryBuffer(CMemoryBuffer&& other) noexcept
    : growth(other.growth),
      data_(std::exchange(other.data_, nullptr)),
      size_(std::exchange(other.size_, 0)),
      capacity_(std::exchange(other.capacity_, 0)) {}

CMemoryBuffer& CMemoryBuffer::operator=(const CMemoryBuffer& other) {
    Copy(other);
    return *this;
}

CMemoryBuffer& CMemoryBuffer::operator=(CMemoryBuffer&& other) noexcept {
    std::swap(growth, other.growth);
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    std::swap(capacity_, other.capacity_);
    return *this;
}

CMemoryBuffer::~CMemoryBuffer() {
    std::free(data_);
}

uint8_t* CMemoryBuffer::Alloc(int n) {
    if (capacity_ >= n) return data_;
    const int64_t wanted = n + int64_t{n} * std::max(growth, 0) / 100;
    const int capacity = static_cast<int>(std::min<int64_t>(wanted, INT_MAX));
    const bool fresh = data_ == nullptr;
    void* block = std::realloc(data_, static_cast<size_t>(capacity));
    if (!block) {
        Free();
        return nullptr;
    }
    data_ = static_cast<uint8_t*>(block);
    if (fresh) std::memset(data_, 0, static_cast<size_t>(n));
    size_ = n;
    capacity_ = capacity;
    return data_;
}

void* CMemoryBuffer::Free() {
    std::free(data_);
    data_ = nullptr;
    size_ = capacity_ = 0;
    return nullptr;
}

void CMemoryBuffer::Fill(int byteValue) {
    if (data_) std::memset(data_, byteValue, static_cast<size_t>(size_));
}

void** CMemoryBufferSet::Alloc(int rowBytes, int rows) {
    rowLength_ = rowBytes;
    if (maxRows_ >= rows && stride_ >= rowBytes) return table_.get();

    const int newRows = std::max(maxRows_, rows);
    const int64_t newStride = std::max<int64_t>(stride_, (int64_t{rowBytes} + 4) & ~int64_t{3});
    const int64_t bytes = newRows * newStride;
    uint8_t* block = bytes <= INT_MAX ? buffer_.Alloc(static_cast<int>(bytes)) : nullptr;
    table_.reset(block ? new (std::nothrow) void*[static_cast<size_t>(newRows)] : nullptr);
    if (!table_) {
        buffer_.Free();
        maxRows_ = stride_ = 0;
        return nullptr;
    }
    maxRows_ = newRows;
    stride_ = static_cast<int>(newStride);
    for (int i = 0; i < maxRows_; ++i) table_[i] = block + i * newStride;
    return table_.get();
}

void* CMemoryBufferSet::GetRow(int i) const {
    return i >= 0 && i < maxRows_ ? table_[i] : nullptr;
}

void CMemoryBufferSet::Fill(int byteValue) {
    buffer_.Fill(byteValue);
}

// --- Idle: no program switches these on ---

void CMemoryBuffer::Copy(const CMemoryBuffer& other) {
    if (this == &other || other.size_ == 0) return;
    if (Alloc(other.size_)) std::memcpy(data_, other.data_, static_cast<size_t>(other.size_));
}

uint8_t* CMemoryBuffer::Reserve(int n) {
    if (size_ >= n) return data_;
    constexpr unsigned kLargestPower = 1u << 30;
    const auto wanted = static_cast<unsigned>(n);
    return Alloc(wanted > kLargestPower ? n : static_cast<int>(std::bit_ceil(wanted)));
}

void** CMemoryBufferSet::CopyRows(const void* const* source, int rowBytes, int rows) {
    void** table = Alloc(rowBytes, rows);
    if (!table) return nullptr;
    for (int i = 0; i < rows; ++i) std::memcpy(table[i], source[i], static_cast<size_t>(rowBytes));
    return table;
}

void** CMemoryBufferSet::CopyFloats(const void* const* source, int samples, int rows) {
    return CopyRows(source, samples * static_cast<int>(sizeof(float)), rows);
}
