#include "nfcommonlib/archive/ZipReader.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>
#include <vector>

#include <zlib.h>

#include "nfcommonlib/archive/ZipFormat.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/FileRights.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint64_t kEndRecordRegion = 65535;  // at the end, where the end record is looked for
constexpr uint32_t kNormalAttribute = 0x80;

// The archive's bytes, at absolute positions.
class CInput {
public:
    bool Open(const ZipFileName& input) {
        return ownFile_.Open(input.path, platform::CFile::Mode::Read) && Open(ZipStream{ownFile_});
    }
    bool Open(const ZipStream& input) {
        if (!input.file.GetInfo()) return false;
        file_ = &input.file;
        start_ = file_->GetPosition();
        size_ = file_->GetSize();
        return true;
    }
    bool Open(const std::span<const uint8_t>& input) {
        memory_ = input;
        size_ = input.size();
        return true;
    }

    uint64_t GetStart() const { return start_; }
    uint64_t GetSize() const { return size_; }

    // False unless all of it is there.
    bool Read(uint64_t position, std::span<uint8_t> out) {
        if (position > size_ || out.size() > size_ - position) return false;
        if (file_) return file_->Seek(position) && file_->Read(out) == static_cast<int64_t>(out.size());
        std::copy_n(memory_.begin() + static_cast<ptrdiff_t>(position), out.size(), out.begin());
        return true;
    }

private:
    platform::CFile ownFile_;
    platform::CFile* file_ = nullptr;
    std::span<const uint8_t> memory_;
    uint64_t start_ = 0, size_ = 0;
};

// An entry as the central directory has it.
struct StoredEntry {
    uint16_t method = 0;
    uint32_t dosTime = 0;
    uint32_t crc = 0;
    uint32_t compressedBytes = 0;
    uint32_t bytes = 0;
    uint16_t nameLength = 0;
    uint32_t attributes = 0;
    uint64_t headerAt = 0;
    std::string name;
};

// An entry's data on their way out.
class CEntryData {
public:
    CEntryData(CInput& input, const StoredEntry& entry, uint64_t position)
        : input_(input),
          position_(position),
          compressedLeft_(entry.compressedBytes),
          left_(entry.bytes),
          expectedCrc_(entry.crc),
          isDeflated_(entry.method == kZipDeflated) {
        constexpr int kRawWindow = -15;
        isFailed_ = isDeflated_ && inflateInit2(&stream_, kRawWindow) != Z_OK;
    }
    ~CEntryData() {
        if (isDeflated_) inflateEnd(&stream_);
    }
    CEntryData(const CEntryData&) = delete;
    CEntryData& operator=(const CEntryData&) = delete;

    uint32_t GetLeft() const { return left_; }

    // Bytes delivered, fewer than asked only at the end; -1 when they are damaged.
    int64_t Read(std::span<uint8_t> out) {
        out = out.first(std::min<size_t>(out.size(), left_));
        size_t done = 0;
        while (done < out.size() && !isFailed_) {
            if (stream_.avail_in == 0) ReadInput();
            // Without input the inflater may still hold output back from the call before.
            const uInt before = stream_.avail_in;
            const size_t count = isDeflated_ ? Inflate(out.subspan(done)) : Copy(out.subspan(done));
            done += count;
            if (count == 0 && stream_.avail_in == before) break;
        }
        crc_ = static_cast<uint32_t>(crc32(crc_, out.data(), static_cast<uInt>(done)));
        left_ -= static_cast<uint32_t>(done);
        // The data ended before the entry did, or are others than those that were packed.
        const bool isShort = done == 0 && !out.empty();
        isFailed_ = isFailed_ || isShort || (left_ == 0 && crc_ != expectedCrc_);
        return isFailed_ ? -1 : static_cast<int64_t>(done);
    }

private:
    void ReadInput() {
        const size_t count = std::min<size_t>(compressedLeft_, piece_.size());
        isFailed_ = !input_.Read(position_, std::span(piece_).first(count));
        position_ += count;
        compressedLeft_ -= static_cast<uint32_t>(count);
        stream_.next_in = piece_.data();
        stream_.avail_in = static_cast<uInt>(count);
    }

    size_t Copy(std::span<uint8_t> out) {
        const size_t count = std::min<size_t>(out.size(), stream_.avail_in);
        std::copy_n(stream_.next_in, count, out.begin());
        stream_.next_in += count;
        stream_.avail_in -= static_cast<uInt>(count);
        return count;
    }

    size_t Inflate(std::span<uint8_t> out) {
        stream_.next_out = out.data();
        stream_.avail_out = static_cast<uInt>(out.size());
        const int result = inflate(&stream_, Z_SYNC_FLUSH);
        isFailed_ = result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR;
        return out.size() - stream_.avail_out;
    }

    CInput& input_;
    uint64_t position_;
    uint32_t compressedLeft_;
    uint32_t left_;
    uint32_t crc_ = 0;
    const uint32_t expectedCrc_;
    const bool isDeflated_;
    bool isFailed_ = false;
    z_stream stream_ = {};
    ZipPiece piece_;
};

int64_t FileTimeOfDosTime(uint32_t dosTime) {
    const auto field = [dosTime](int shift, int bits) {
        return static_cast<int>(dosTime >> shift & ((1u << bits) - 1));
    };
    return platform::SystemTimeToFileTime({.year = 1980 + field(25, 7),
                                           .month = field(21, 4),
                                           .day = field(16, 5),
                                           .hour = field(11, 5),
                                           .minute = field(5, 6),
                                           .second = field(0, 5) * 2});
}

uint32_t AttributesOf(uint32_t external) {
    uint32_t out = kNormalAttribute | (external & (kZipReadOnly | kZipHidden | kZipSystem | kZipFolder | kZipArchived));
    if (external & kZipUnixFolder) out |= kZipFolder;
    if (!(external & kZipUnixOwnerWrite)) out |= kZipReadOnly;
    return out;
}

// Times of the extra field of an entry, where it has them.
void ReadUnixTimes(std::span<const uint8_t> extra, ZipItemInfo& info) {
    CZipRecordReader fields(extra);
    while (fields.GetLeft() >= 4) {
        const uint16_t id = fields.Take16();
        const size_t claimedBytes = fields.Take16();
        const size_t size = std::min(claimedBytes, fields.GetLeft());
        if (id != kZipExtraUnixTimes) {
            fields.Skip(size);
            continue;
        }
        CZipRecordReader times(fields.GetRest().first(size));
        const uint8_t present = times.Take8();
        int64_t* const targets[] = {&info.writeTime, &info.accessTime, &info.createTime};
        for (int i = 0; i < 3; ++i) {
            if ((present >> i & 1) == 0 || times.GetLeft() < 4) continue;
            *targets[i] =
                platform::kUnixEpochAsFileTime + static_cast<int32_t>(times.Take32()) * platform::kFileTimePerSecond;
        }
        return;
    }
}

bool IsAbsolute(std::string_view path) {
    return path.starts_with('/') || path.starts_with('\\') || (path.size() > 1 && path[1] == ':');
}

bool HasParentPart(std::string_view path) {
    const std::vector<std::string> parts = SplitString(BackslashesToSlashes(path), '/');
    return std::find(parts.begin(), parts.end(), "..") != parts.end();
}

class ZipReader : public ZipArchive {
public:
    bool Open(const ZipInput& input) {
        return std::visit([this](const auto& place) { return input_.Open(place); }, input) && ReadDirectory();
    }

    ZipResult GetItem(int number, ZipItemInfo& info) {
        info = {};
        info.number = number;
        if (number == -1) {
            info.number = entryCount_;
            return ZipResult::Ok;
        }
        if (number < 0 || number >= entryCount_) return ZipResult::BadArgs;
        openData_.reset();
        const StoredEntry* const entry = FindEntry(number);
        if (!entry) return ZipResult::Corrupt;
        const auto local = ReadLocalHeader(*entry);
        if (!local) return ZipResult::Corrupt;
        std::vector<uint8_t> extra(local->extraBytes);
        if (!input_.Read(local->dataAt - extra.size(), extra)) return ZipResult::ReadError;

        info.name = entry->name;
        info.attributes = AttributesOf(entry->attributes);
        info.writeTime = info.accessTime = info.createTime = FileTimeOfDosTime(entry->dosTime);
        ReadUnixTimes(extra, info);
        info.compressedSize = static_cast<int32_t>(entry->compressedBytes);
        info.uncompressedSize = static_cast<int32_t>(entry->bytes);
        return ZipResult::Ok;
    }

    ZipResult Extract(int number, std::span<uint8_t> buffer) {
        if (number < 0 || number >= entryCount_) return ZipResult::BadArgs;
        if (!openData_ || openNumber_ != number) {
            const ZipResult result = OpenEntry(number);
            if (result != ZipResult::Ok) return result;
        }
        const uint32_t whole = FindEntry(number)->bytes;
        const int64_t count = openData_->Read(buffer);
        const bool hasMore = count == 0 && openData_->GetLeft() > 0;
        if (hasMore || (count > 0 && count != whole)) return ZipResult::MoreData;
        openData_.reset();
        return count < 0 ? ZipResult::InflateError : ZipResult::Ok;
    }

    ZipResult Extract(int number, const ZipFileName& target) {
        ZipItemInfo info;
        ZipResult result = number < 0 ? ZipResult::BadArgs : GetItem(number, info);
        if (result != ZipResult::Ok) return result;
        const bool isFolder = (info.attributes & kZipFolder) != 0;
        if (isFolder) {
            const bool isSafe = !IsAbsolute(info.name) && !HasParentPart(info.name);
            if (isSafe) (void)MakeFoldersInRoot(info.name);
            return ZipResult::Ok;
        }
        const bool isArchivesChoice = BackslashesToSlashes(target.path) == BackslashesToSlashes(info.name);
        if (target.path.empty() || HasParentPart(target.path)) return ZipResult::BadArgs;
        if (IsAbsolute(target.path) && isArchivesChoice) return ZipResult::BadArgs;
        std::string path = target.path;
        if (!IsAbsolute(path)) {
            path = root_ + path;
            std::string folder;
            SplitPath(target.path, &folder, nullptr);
            if (!platform::LiesBelow(path, root_) || !MakeFoldersInRoot(folder)) return ZipResult::BadArgs;
        }
        {
            platform::CFile file;
            if (!file.Open(path, platform::CFile::Mode::Write)) return ZipResult::FileError;
            result = ExtractTo(number, file);
        }
        if (result != ZipResult::Ok) return result;
        const bool isMarked = platform::SetFileTimes(path, info.writeTime) &&
                              ((info.attributes & kZipReadOnly) == 0 || platform::MakeReadOnly(path));
        return isMarked ? ZipResult::Ok : ZipResult::WriteError;
    }

    ZipResult Extract(int number, const ZipStream& target) {
        ZipItemInfo info;
        const ZipResult result = number < 0 ? ZipResult::BadArgs : GetItem(number, info);
        if (result != ZipResult::Ok || (info.attributes & kZipFolder) != 0) return result;
        return ExtractTo(number, target.file);
    }

private:
    struct LocalHeader {
        uint64_t dataAt;
        uint16_t extraBytes;
    };

    std::optional<uint64_t> FindEndRecord() {
        const uint64_t start =
            std::max(input_.GetStart(), input_.GetSize() - std::min(input_.GetSize(), kEndRecordRegion));
        std::vector<uint8_t> region(input_.GetSize() - std::min(input_.GetSize(), start));
        if (!input_.Read(start, region)) return {};
        const auto found = std::find_end(region.begin(), region.end(), kZipEndRecord.begin(), kZipEndRecord.end());
        const uint64_t position = start + static_cast<uint64_t>(found - region.begin());
        // One at the very start belongs to an archive without entries.
        if (found == region.end() || position == input_.GetStart()) return {};
        return position;
    }

    bool ReadDirectory() {
        const auto end = FindEndRecord();
        std::array<uint8_t, kZipEndRecordBytes> record;
        if (!end || !input_.Read(*end, record)) return false;
        CZipRecordReader fields(record);
        fields.Skip(4);
        const bool isFirstDisk = fields.Take16() == 0 && fields.Take16() == 0;
        entryCount_ = fields.Take16();
        if (!isFirstDisk || entryCount_ != fields.Take16()) return false;
        const uint64_t bytes = fields.Take32();
        const uint64_t offset = fields.Take32();
        if (offset + bytes > *end) return false;
        // Data in front of the archive, a program that unpacks it for example, shift all offsets.
        shift_ = *end - bytes - offset;
        uint64_t at = offset + shift_;
        while (static_cast<int>(entries_.size()) < entryCount_ && ReadCentralHeader(at)) {
        }
        return true;
    }

    bool ReadCentralHeader(uint64_t& at) {
        std::array<uint8_t, kZipCentralHeaderBytes> header;
        if (!input_.Read(at, header)) return false;
        CZipRecordReader fields(header);
        if (!fields.TakeSignature(kZipCentralHeader)) return false;
        StoredEntry entry;
        fields.Skip(6);  // versions and flags
        entry.method = fields.Take16();
        entry.dosTime = fields.Take32();
        entry.crc = fields.Take32();
        entry.compressedBytes = fields.Take32();
        entry.bytes = fields.Take32();
        entry.nameLength = fields.Take16();
        const uint32_t restBytes = fields.Take16() + uint32_t{fields.Take16()};
        fields.Skip(4);  // disk number and internal attributes
        entry.attributes = fields.Take32();
        entry.headerAt = fields.Take32() + shift_;
        std::vector<uint8_t> name(std::min<size_t>(entry.nameLength, kZipMostNameBytes));
        if (!input_.Read(at + header.size(), name)) return false;
        entry.name.assign(name.begin(), std::find(name.begin(), name.end(), 0));
        entries_.push_back(std::move(entry));
        at += header.size() + entries_.back().nameLength + restBytes;
        return true;
    }

    // Null behind a damaged part of the directory.
    const StoredEntry* FindEntry(int number) const {
        return static_cast<size_t>(number) < entries_.size() ? &entries_[static_cast<size_t>(number)] : nullptr;
    }

    std::optional<LocalHeader> ReadLocalHeader(const StoredEntry& entry) {
        std::array<uint8_t, kZipLocalHeaderBytes> header;
        const bool isTooLarge = entry.compressedBytes > INT32_MAX || entry.bytes > INT32_MAX;
        if (isTooLarge || !input_.Read(entry.headerAt, header)) return {};
        CZipRecordReader fields(header);
        if (!fields.TakeSignature(kZipLocalHeader)) return {};
        fields.Skip(2);
        const uint16_t flags = fields.Take16();
        const uint16_t method = fields.Take16();
        fields.Skip(4);
        const bool isSame =
            fields.Take32() == entry.crc && fields.Take32() == entry.compressedBytes && fields.Take32() == entry.bytes;
        if (method != entry.method || (method != kZipStored && method != kZipDeflated)) return {};
        if (!isSame && (flags & kZipFlagDescriptor) == 0) return {};
        CZipRecordReader lengths(std::span<const uint8_t>(header).subspan(26));
        if (lengths.Take16() != entry.nameLength) return {};
        const uint16_t extraBytes = lengths.Take16();
        return LocalHeader{entry.headerAt + header.size() + entry.nameLength + extraBytes, extraBytes};
    }

    ZipResult OpenEntry(int number) {
        openData_.reset();
        const StoredEntry* const entry = FindEntry(number);
        const auto local = entry ? ReadLocalHeader(*entry) : std::nullopt;
        if (!local) return ZipResult::Corrupt;
        openData_ = std::make_unique<CEntryData>(input_, *entry, local->dataAt);
        openNumber_ = number;
        return ZipResult::Ok;
    }

    ZipResult ExtractTo(int number, platform::CFile& file) {
        const ZipResult result = OpenEntry(number);
        if (result != ZipResult::Ok) return result;
        const std::unique_ptr<CEntryData> data = std::move(openData_);
        ZipPiece piece;
        for (;;) {
            const int64_t count = data->Read(piece);
            if (count == 0) return ZipResult::Ok;
            if (count < 0 || !file.Write(std::span<const uint8_t>(piece).first(static_cast<size_t>(count)))) {
                return ZipResult::WriteError;
            }
        }
    }

    // Links may lead out of the root folder; nothing is made behind them.
    bool MakeFoldersInRoot(const std::string& folder) const {
        if (folder.empty()) return true;
        return platform::LiesBelow(root_ + folder, root_) && platform::MakeFolders(root_ + folder);
    }

    CInput input_;
    const std::string root_ = platform::HomeFolder() + "/";
    int entryCount_ = 0;
    uint64_t shift_ = 0;
    std::vector<StoredEntry> entries_;
    std::unique_ptr<CEntryData> openData_;
    int openNumber_ = -1;
};

template <class Action>
ZipResult WithReader(const ZipHandle& handle, Action action) {
    if (!handle) return ZipResult::BadArgs;
    auto* const reader = dynamic_cast<ZipReader*>(handle.get());
    return reader ? action(*reader) : ZipResult::WrongMode;
}

}  // namespace

bool ZipIsReader(const ZipHandle& handle) {
    return !handle || dynamic_cast<ZipReader*>(handle.get());
}

ZipHandle ZipReaderOpen(const ZipInput& input) {
    auto reader = std::make_unique<ZipReader>();
    if (!reader->Open(input)) return nullptr;
    return reader;
}

ZipResult ZipReaderGetItem(const ZipHandle& handle, int entry, ZipItemInfo& info) {
    return WithReader(handle, [&](ZipReader& reader) { return reader.GetItem(entry, info); });
}

ZipResult ZipReaderExtract(const ZipHandle& handle, int entry, std::span<uint8_t> buffer) {
    return WithReader(handle, [&](ZipReader& reader) { return reader.Extract(entry, buffer); });
}

ZipResult ZipReaderExtract(const ZipHandle& handle, int entry, const ZipFileName& target) {
    return WithReader(handle, [&](ZipReader& reader) { return reader.Extract(entry, target); });
}

ZipResult ZipReaderExtract(const ZipHandle& handle, int entry, const ZipStream& target) {
    return WithReader(handle, [&](ZipReader& reader) { return reader.Extract(entry, target); });
}

ZipResult ZipReaderClose(ZipHandle& handle) {
    const ZipResult result = WithReader(handle, [](ZipReader&) { return ZipResult::Ok; });
    if (result != ZipResult::WrongMode) handle.reset();
    return result;
}
