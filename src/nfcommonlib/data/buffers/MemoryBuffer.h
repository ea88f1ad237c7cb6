#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// Growable heap block that processing blocks, servers and codecs embed by value as scratch space.
// Not locked: a buffer belongs to one thread at a time.
class CMemoryBuffer {
public:
    CMemoryBuffer() = default;
    explicit CMemoryBuffer(int size) {
        if (size != 0) Alloc(size);
    }
    CMemoryBuffer(const CMemoryBuffer& other);
    CMemoryBuffer(CMemoryBuffer&& other) noexcept;
    CMemoryBuffer& operator=(const CMemoryBuffer& other);
    CMemoryBuffer& operator=(CMemoryBuffer&& other) noexcept;
    ~CMemoryBuffer();

    // Makes room for n bytes; null when there is no memory, and the buffer is empty then. Old contents stay. A block
    // that is new is zeroed; what growing adds to an old one is not.
    uint8_t* Alloc(int n);

    void* Free();

    uint8_t* GetData() const { return data_; }
    template <class T>
    T* GetDataAs() const {
        return static_cast<T*>(static_cast<void*>(data_));
    }

    // Size of the last request that made the block grow; a smaller request leaves it as it is.
    int GetSize() const { return size_; }
    int GetCapacity() const { return capacity_; }

    // Sets all bytes up to the size.
    void Fill(int byteValue);

    // Extra room in per cent of the request, added whenever the block grows.
    int growth = 0;

    // --- Idle: no program switches these on ---
    void Copy(const CMemoryBuffer& other);

    // As Alloc, but in powers of two and only when the size is below n.
    uint8_t* Reserve(int n);

private:
    uint8_t* data_ = nullptr;
    int size_ = 0;
    int capacity_ = 0;
};

// Rows of equal length in one block, usually one row of samples for each audio channel, with the table of row
// pointers that audio code passes around.
class CMemoryBufferSet {
public:
    CMemoryBufferSet() = default;
    CMemoryBufferSet(const CMemoryBufferSet&) = delete;
    CMemoryBufferSet& operator=(const CMemoryBufferSet&) = delete;

    // Returns the row table, or null when there is no memory. Row contents are lost when the row length grows.
    void** Alloc(int rowBytes, int rows);

    void** GetTable() const { return table_.get(); }
    void* GetRow(int i) const;  // null when there is no such row
    template <class T>
    T* GetRowAs(int i) const {
        return static_cast<T*>(GetRow(i));
    }

    int GetRowCount() const { return maxRows_; }
    int GetStride() const { return stride_; }        // bytes from one row to the next
    int GetRowLength() const { return rowLength_; }  // bytes, of the last request

    void Fill(int byteValue);

    // --- Idle: no program switches these on ---
    void** CopyRows(const void* const* source, int rowBytes, int rows);

    // As CopyRows, for rows of 32-bit samples.
    void** CopyFloats(const void* const* source, int samples, int rows);

private:
    int maxRows_ = 0;
    int stride_ = 0;
    CMemoryBuffer buffer_;
    std::unique_ptr<void*[]> table_;
    int rowLength_ = 0;
};
