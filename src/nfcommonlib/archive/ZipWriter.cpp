#include "nfcommonlib/archive/ZipWriter.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <vector>

#include <zlib.h>

#include "nfcommonlib/archive/ZipFormat.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint16_t kVersionMadeBy = 0x0B17;
constexpr uint16_t kVersionNeeded = 20;
constexpr uint16_t kFlagLevel = 2;  // of a deflated entry: strong compression
constexpr int kLevel = 8;
constexpr size_t kMostEntries = 65535;
constexpr uint64_t kMostBytes = 0xFFFFFFFF;  // of an entry, and before one
constexpr int64_t kDay = 86400;

// Where the archive goes. Positions count from where it begins.
class COutput {
public:
    ZipResult Open(const ZipFileName& target) {
        if (!ownFile_.Open(target.path, platform::CFile::Mode::Write)) return ZipResult::FileError;
        file_ = &ownFile_;
        return ZipResult::Ok;
    }
    ZipResult Open(const ZipStream& target) {
        if (!target.file.IsOpen()) return ZipResult::BadArgs;
        file_ = &target.file;
        startOffset_ = file_->GetPosition();
        canSeek_ = file_->Seek(startOffset_);
        return ZipResult::Ok;
    }
    ZipResult Open(const ZipMemory& target) {
        if (target.size == 0 && target.block.empty()) return ZipResult::MemorySize;
        block_ = target.block;
        if (block_.empty()) Grow(target.size);
        return ZipResult::Ok;
    }

    bool Write(std::span<const uint8_t> bytes) {
        if (file_) {
            isBroken_ = isBroken_ || !file_->Write(bytes);
            if (isBroken_) return false;
        } else {
            if (position_ + bytes.size() > block_.size()) Grow(std::max(position_ + bytes.size(), 2 * block_.size()));
            std::copy(bytes.begin(), bytes.end(), block_.begin() + static_cast<ptrdiff_t>(position_));
        }
        position_ += bytes.size();
        return true;
    }
    bool Write(std::string_view bytes) { return Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}); }

    bool Seek(uint64_t position) {
        if (file_ && !file_->Seek(startOffset_ + position)) return false;
        isBroken_ = false;
        position_ = position;
        return true;
    }

    // What failed entries left behind the end.
    void CutHere() {
        if (file_ && canSeek_) file_->Truncate(startOffset_ + position_);
    }

    bool CanSeek() const { return canSeek_; }
    uint64_t GetPosition() const { return position_; }
    uint64_t GetOffset() const { return startOffset_ + position_; }
    bool IsMemory() const { return !file_; }
    std::span<const uint8_t> GetMemory() const { return block_.first(position_); }

private:
    void Grow(size_t size) {
        std::vector<uint8_t> larger(size);
        std::copy_n(block_.begin(), position_, larger.begin());
        ownBlock_ = std::move(larger);
        block_ = ownBlock_;
    }

    platform::CFile ownFile_;
    platform::CFile* file_ = nullptr;
    uint64_t startOffset_ = 0;
    bool canSeek_ = true;
    bool isBroken_ = false;  // nobody knows how much of the last write arrived
    std::vector<uint8_t> ownBlock_;
    std::span<uint8_t> block_;
    uint64_t position_ = 0;
};

// What one entry is made from.
class CSource {
public:
    ZipResult Open(const ZipFileName& source) {
        if (!ownFile_.Open(source.path, platform::CFile::Mode::Read)) return ZipResult::FileError;
        return Open(ZipStream{ownFile_});
    }
    ZipResult Open(const ZipStream& source) {
        if (!source.file.IsOpen()) return ZipResult::BadArgs;
        file_ = &source.file;
        if (source.size > 0) announcedBytes = source.size;
        const auto info = file_->GetInfo();
        if (!info) return ZipResult::Ok;
        if (!file_->Seek(0)) return ZipResult::FileError;
        announcedBytes = static_cast<int64_t>(info->size);
        writeTime = info->writeTime;
        accessTime = info->accessTime;
        createTime = info->createTime;
        attributes |= kZipArchived | kZipUnixOwnerRead | (info->isReadOnly ? kZipReadOnly : kZipUnixOwnerWrite);
        if (IsWindowsProgram(info->size)) attributes |= kZipUnixOwnerExecute;
        return file_->Seek(0) ? ZipResult::Ok : ZipResult::FileError;
    }
    ZipResult Open(const std::span<const std::byte>& source) {
        memory_ = {reinterpret_cast<const uint8_t*>(source.data()), source.size()};
        announcedBytes = static_cast<int64_t>(source.size());
        return ZipResult::Ok;
    }
    ZipResult Open(const ZipFolder&) {
        attributes = 0x41C00010;
        announcedBytes = 0;
        return ZipResult::Ok;
    }

    // Bytes read, 0 at the end, -1 on failure.
    int64_t Read(std::span<uint8_t> piece) {
        if (file_) return file_->Read(piece);
        const size_t count = std::min(piece.size(), memory_.size());
        std::copy_n(memory_.begin(), count, piece.begin());
        memory_ = memory_.subspan(count);
        return static_cast<int64_t>(count);
    }

    int64_t announcedBytes = -1;  // unknown
    uint32_t attributes = kZipUnixFile;
    int64_t writeTime = platform::FileTimeNow();
    int64_t accessTime = writeTime;
    int64_t createTime = writeTime;

private:
    // Unpacked on a Unix system they can be started through a helper.
    bool IsWindowsProgram(uint64_t size) {
        std::array<uint8_t, 64> start = {};
        if (size <= 40 || file_->Read(start) < 40 || start[0] != 'M' || start[1] != 'Z') return false;
        const uint64_t headerAt = CZipRecordReader(std::span(start).subspan(0x3C)).Take32();
        std::array<uint8_t, 4> kind = {};
        if (headerAt + 52 >= size || !file_->Seek(headerAt) || file_->Read(kind) != 4) return false;
        const std::string_view text(reinterpret_cast<const char*>(kind.data()), kind.size());
        return text.substr(2) == std::string_view("\0\0", 2) &&
               (text.starts_with("MZ") || text.starts_with("NE") || text.starts_with("LE") || text.starts_with("PE"));
    }

    platform::CFile ownFile_;
    platform::CFile* file_ = nullptr;
    std::span<const uint8_t> memory_;
};

uint32_t DosTimeOf(int64_t fileTime) {
    const platform::SystemTime time = platform::FileTimeToSystemTime(fileTime + platform::LocalOffsetFileTime());
    const int year = std::clamp(time.year, 1980, 2107) - 1980;
    return static_cast<uint32_t>(year << 25 | time.month << 21 | time.day << 16 | time.hour << 11 | time.minute << 5 |
                                 time.second / 2);
}

// Days that 32 bits cannot hold become the first or last one, with their time of day.
uint32_t UnixTimeOf(int64_t fileTime) {
    constexpr int64_t kLastDay = 24836 * kDay;  // 2037-12-31
    const int64_t seconds = (fileTime - platform::kUnixEpochAsFileTime) / platform::kFileTimePerSecond;
    const int64_t timeOfDay = (seconds % kDay + kDay) % kDay;
    if (seconds < 0) return static_cast<uint32_t>(timeOfDay);
    return static_cast<uint32_t>(seconds < kLastDay + kDay ? seconds : kLastDay + timeOfDay);
}

bool IsCompressedFormat(std::string_view name) {
    const size_t dot = name.rfind('.');
    if (dot == name.npos) return false;
    constexpr std::array<std::string_view, 8> kExtensions = {".z",   ".zip", ".zoo", ".arc",
                                                             ".lzh", ".arj", ".gz",  ".tgz"};
    return std::any_of(kExtensions.begin(), kExtensions.end(),
                       [&](std::string_view extension) { return EqualNoCase(name.substr(dot), extension); });
}

struct Entry {
    std::string name;
    uint16_t method = kZipDeflated;
    uint16_t flags = kZipFlagDescriptor;
    uint32_t dosTime = 0;
    uint32_t crc = 0;
    uint64_t compressedBytes = 0;
    uint64_t bytes = 0;
    uint32_t attributes = 0;
    uint64_t offset = 0;
    uint32_t writeTime = 0, accessTime = 0, createTime = 0;

    void AddCommon(CZipRecordWriter& record) const {
        record.Add16(kVersionNeeded).Add16(flags).Add16(method).Add32(dosTime).Add32(crc);
        record.Add32(static_cast<uint32_t>(compressedBytes)).Add32(static_cast<uint32_t>(bytes));
        record.Add16(static_cast<uint32_t>(name.size()));
    }
    std::string MakeLocalHeader() const {
        CZipRecordWriter record(kZipLocalHeader);
        AddCommon(record);
        record.Add16(17).AddBytes(name);
        record.Add16(kZipExtraUnixTimes).Add16(13).Add8(7).Add32(writeTime).Add32(accessTime).Add32(createTime);
        return record.Get();
    }
    std::string MakeCentralHeader() const {
        CZipRecordWriter record(kZipCentralHeader);
        record.Add16(kVersionMadeBy);
        AddCommon(record);
        record.Add16(9).Add16(0).Add16(0).Add16(0).Add32(attributes).Add32(static_cast<uint32_t>(offset));
        record.AddBytes(name).Add16(kZipExtraUnixTimes).Add16(5).Add8(7).Add32(writeTime);
        return record.Get();
    }
    std::string MakeDescriptor() const {
        CZipRecordWriter record(kZipDataDescriptor);
        record.Add32(crc).Add32(static_cast<uint32_t>(compressedBytes)).Add32(static_cast<uint32_t>(bytes));
        return record.Get();
    }
};

class ZipWriter : public ZipArchive {
public:
    ZipResult Open(const ZipTarget& target) {
        return std::visit([this](const auto& place) { return output_.Open(place); }, target);
    }

    ZipResult Add(std::string_view name, const ZipSource& from) {
        if (isFailed_) return ZipResult::AlreadyFailed;
        if (isEnded_) return ZipResult::AlreadyEnded;
        const bool isFolder = std::holds_alternative<ZipFolder>(from);
        Entry entry;
        entry.name = BackslashesToSlashes(name);
        if (entry.name.empty()) return ZipResult::BadArgs;
        if (isFolder && !entry.name.ends_with('/')) entry.name += '/';
        if (entry.name.size() > kZipMostNameBytes) return ZipResult::BadArgs;
        if (isFolder || IsCompressedFormat(entry.name)) entry.method = kZipStored;

        CSource source;
        const ZipResult opened = std::visit([&source](const auto& place) { return source.Open(place); }, from);
        if (opened != ZipResult::Ok) return opened;
        const uint64_t start = output_.GetPosition();
        const ZipResult result = WriteEntry(entry, source);
        if (result == ZipResult::Ok) {
            entries_.push_back(std::move(entry));
        } else if (output_.CanSeek()) {
            isFailed_ = !output_.Seek(start);
        }
        return result;
    }

    ZipResult Finish() {
        if (isEnded_) return ZipResult::Ok;
        isEnded_ = true;
        const uint64_t start = output_.GetPosition();
        const uint64_t offset = output_.GetOffset();
        for (const Entry& entry : entries_) {
            if (!output_.Write(entry.MakeCentralHeader())) return ZipResult::WriteError;
        }
        const auto count = static_cast<uint32_t>(entries_.size());
        CZipRecordWriter record(kZipEndRecord);
        record.Add16(0).Add16(0).Add16(count).Add16(count);
        record.Add32(static_cast<uint32_t>(output_.GetPosition() - start)).Add32(static_cast<uint32_t>(offset));
        record.Add16(0);
        if (offset > kMostBytes || !output_.Write(record.Get())) return ZipResult::WriteError;
        output_.CutHere();
        return ZipResult::Ok;
    }

    ZipResult GetMemory(std::span<const uint8_t>& bytes) {
        if (!output_.IsMemory()) return ZipResult::NotInMemory;
        const ZipResult result = Finish();
        if (result == ZipResult::Ok) bytes = output_.GetMemory();
        return result;
    }

private:
    ZipResult WriteEntry(Entry& entry, CSource& source) {
        const uint64_t start = output_.GetPosition();
        entry.offset = output_.GetOffset();
        entry.dosTime = DosTimeOf(source.writeTime);
        entry.attributes = source.attributes;
        entry.writeTime = UnixTimeOf(source.writeTime);
        entry.accessTime = UnixTimeOf(source.accessTime);
        entry.createTime = UnixTimeOf(source.createTime);
        const auto announced = static_cast<uint64_t>(std::max<int64_t>(source.announcedBytes, 0));
        if (entry.method == kZipStored) entry.compressedBytes = announced;
        entry.bytes = source.announcedBytes < 0 ? kMostBytes : announced;
        const bool hasRoom = entries_.size() < kMostEntries && entry.offset <= kMostBytes && announced <= kMostBytes;
        if (!hasRoom || !output_.Write(entry.MakeLocalHeader())) return ZipResult::WriteError;

        const uint64_t dataStart = output_.GetPosition();
        entry.bytes = 0;
        const bool isWritten = entry.method == kZipStored ? Store(entry, source) : Deflate(entry, source);
        entry.compressedBytes = output_.GetPosition() - dataStart;
        if (!isWritten || entry.compressedBytes > kMostBytes) return ZipResult::WriteError;

        if (!output_.CanSeek()) {
            // Who reads along finds the end of stored data only by the size in front of them.
            if (entry.method == kZipStored && entry.bytes != announced) return ZipResult::CannotRewrite;
            return output_.Write(entry.MakeDescriptor()) ? ZipResult::Ok : ZipResult::WriteError;
        }
        entry.flags = entry.method == kZipDeflated ? kFlagLevel : 0;
        const uint64_t end = output_.GetPosition();
        if (!output_.Seek(start)) return ZipResult::SeekError;
        if (!output_.Write(entry.MakeLocalHeader())) return ZipResult::WriteError;
        return output_.Seek(end) ? ZipResult::Ok : ZipResult::SeekError;
    }

    // The next piece of the source, counted; nothing after a failure.
    std::optional<std::span<uint8_t>> ReadPiece(Entry& entry, CSource& source, ZipPiece& piece) {
        const int64_t got = source.Read(piece);
        if (got < 0) return {};
        entry.crc = static_cast<uint32_t>(crc32(entry.crc, piece.data(), static_cast<uInt>(got)));
        entry.bytes += static_cast<uint64_t>(got);
        if (entry.bytes > kMostBytes) return {};
        return std::span(piece).first(static_cast<size_t>(got));
    }

    bool Store(Entry& entry, CSource& source) {
        for (;;) {
            const auto piece = ReadPiece(entry, source, readBuffer_);
            if (!piece || !output_.Write(*piece)) return false;
            if (piece->empty()) return true;
        }
    }

    bool Deflate(Entry& entry, CSource& source) {
        z_stream stream = {};
        constexpr int kRawWindow = -15, kMemoryLevel = 9;
        if (deflateInit2(&stream, kLevel, Z_DEFLATED, kRawWindow, kMemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK) {
            return false;
        }
        int result = Z_OK;
        while (result == Z_OK) {
            const auto piece = ReadPiece(entry, source, readBuffer_);
            if (!piece) break;
            stream.next_in = piece->data();
            stream.avail_in = static_cast<uInt>(piece->size());
            result = DeflatePiece(stream, piece->empty() ? Z_FINISH : Z_NO_FLUSH);
        }
        deflateEnd(&stream);
        return result == Z_STREAM_END;
    }

    int DeflatePiece(z_stream& stream, int flush) {
        int result = Z_OK;
        do {
            stream.next_out = writeBuffer_.data();
            stream.avail_out = static_cast<uInt>(writeBuffer_.size());
            result = deflate(&stream, flush);
            if (!output_.Write(std::span(writeBuffer_).first(writeBuffer_.size() - stream.avail_out))) return Z_ERRNO;
        } while (stream.avail_out == 0 && result == Z_OK);
        return result == Z_BUF_ERROR ? Z_OK : result;  // there was nothing to do
    }

    COutput output_;
    std::vector<Entry> entries_;
    bool isFailed_ = false;
    bool isEnded_ = false;
    ZipPiece readBuffer_, writeBuffer_;
};

template <class Action>
ZipResult WithWriter(const ZipHandle& handle, Action action) {
    if (!handle) return ZipResult::BadArgs;
    auto* const writer = dynamic_cast<ZipWriter*>(handle.get());
    return writer ? action(*writer) : ZipResult::WrongMode;
}

}  // namespace

ZipHandle ZipWriterOpen(const ZipTarget& target) {
    auto writer = std::make_unique<ZipWriter>();
    if (writer->Open(target) != ZipResult::Ok) return nullptr;
    return writer;
}

ZipResult ZipWriterAdd(const ZipHandle& handle, std::string_view name, const ZipSource& source) {
    return WithWriter(handle, [&](ZipWriter& writer) { return writer.Add(name, source); });
}

ZipResult ZipWriterGetMemory(const ZipHandle& handle, std::span<const uint8_t>& bytes) {
    bytes = {};
    return WithWriter(handle, [&](ZipWriter& writer) { return writer.GetMemory(bytes); });
}

ZipResult ZipWriterClose(ZipHandle& handle) {
    const ZipResult result = WithWriter(handle, [](ZipWriter& writer) { return writer.Finish(); });
    if (result != ZipResult::WrongMode) handle.reset();
    return result;
}
