#include "nfaudioout/files/SoundFile.h"

#include <algorithm>
#include <new>

#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr uint64_t kMaxShortDataSize = 0xFFFFFFFF - 46;  // the size of the whole must fit into 32 bits as well

SoundFile::Type TypeOfName(std::string_view path) {
    const std::string extension = ToLowerString(GetExtensionPart(path, 1));
    if (extension == "wav" || extension == "wave") return SoundFile::Type::Wav;
    if (extension == "aif" || extension == "aiff") return SoundFile::Type::Aiff;
    return extension == "mp3" ? SoundFile::Type::Mp3 : SoundFile::Type::FromName;
}

}  // namespace

SoundFile::SoundFile(std::string_view path, Type type)
    : path_(path), type_(type == Type::FromName ? TypeOfName(path) : type) {}

// Its own reverse.
void SoundFile::SwapForAiff(std::span<uint8_t> samples) const {
    const auto width = static_cast<size_t>(layout_->format.GetSampleBytes());
    for (size_t i = 0; i + width <= samples.size(); i += width) {
        std::ranges::reverse(samples.subspan(i, width));
        if (width == 1) samples[i] ^= 0x80;
    }
}

// --- Reading ---

SoundResult SoundFile::Open(bool parseHeader, bool keepOpen, bool loadToMemory) {
    (void)Close();
    layout_.reset();
    position_ = 0;
    if (type_ == Type::FromName) return SoundResult::UnknownType;
    if (!file_.Open(path_, platform::CFile::Mode::Read)) return SoundResult::CannotOpen;
    if (type_ == Type::Mp3 || !(parseHeader || loadToMemory)) return SoundResult::Ok;

    SoundResult result = ParseHeader();
    if (result == SoundResult::Ok && loadToMemory) result = LoadToMemory();
    if (result != SoundResult::Ok || !keepOpen) file_.Close();
    return result;
}

SoundResult SoundFile::ParseHeader() {
    SoundLayout layout;
    const SoundResult result = type_ == Type::Wav ? ParseWavHeader(file_, layout) : ParseAiffHeader(file_, layout);
    if (result == SoundResult::Ok) layout_ = layout;
    return result;
}

SoundResult SoundFile::LoadToMemory() {
    std::vector<uint8_t> all;
    try {
        all.resize(layout_->dataSize);
    } catch (const std::bad_alloc&) {
        return SoundResult::NoMemory;
    }
    size_t got = 0;
    if (Read(all, got) != SoundResult::End || got < all.size()) return SoundResult::ReadFailed;
    memory_ = std::move(all);
    Rewind();
    return SoundResult::Ok;
}

SoundResult SoundFile::Read(std::span<uint8_t> buffer, size_t& bytesRead) {
    bytesRead = 0;
    if (isWriting_ || (!file_.IsOpen() && memory_.empty())) return SoundResult::NotOpen;
    if (!layout_) return SoundResult::End;
    buffer = buffer.first(std::min<uint64_t>(buffer.size(), layout_->dataSize - position_));
    if (!memory_.empty()) {
        std::copy_n(memory_.data() + position_, buffer.size(), buffer.data());
        bytesRead = buffer.size();
    } else {
        const int64_t got = file_.Seek(layout_->dataStart + position_) ? file_.Read(buffer) : -1;
        if (got < 0) return SoundResult::ReadFailed;
        bytesRead = static_cast<size_t>(got);
        if (type_ == Type::Aiff) SwapForAiff(buffer.first(bytesRead));
    }
    position_ += bytesRead;
    const bool isCut = bytesRead < buffer.size();  // meanwhile, by somebody else
    return isCut || position_ == layout_->dataSize ? SoundResult::End : SoundResult::Ok;
}

// --- Writing ---

std::string SoundFile::MakeHeader(uint64_t dataSize) const {
    if (type_ == Type::Aiff) return MakeAiffHeader(layout_->format, dataSize);
    return isLong_ ? MakeLongWavHeader(layout_->format, dataSize) : MakeWavHeader(layout_->format, dataSize);
}

SoundResult SoundFile::Create(uint64_t dataSize, const SoundFormat& format) {
    if (type_ == Type::FromName) return SoundResult::UnknownType;
    if (format.blockAlign == 0 || format.bitsPerSample == 0) return SoundResult::UnknownFormat;
    layout_ = {.format = format, .dataSize = dataSize};
    position_ = 0;
    if (type_ == Type::Mp3) return SoundResult::Ok;
    if (!file_.Open(path_, platform::CFile::Mode::Write)) return SoundResult::CannotCreate;
    const std::string header = MakeHeader(dataSize);
    layout_->dataStart = header.size();
    isWriting_ = file_.Write(header);
    return isWriting_ ? SoundResult::Ok : SoundResult::WriteFailed;
}

SoundResult SoundFile::CreateLong(const SoundFormat& format) {
    if (type_ != Type::Wav) return SoundResult::UnknownType;
    isLong_ = true;
    return Create(0, format);
}

SoundResult SoundFile::Write(std::span<const uint8_t> samples, size_t* bytesWritten) {
    if (bytesWritten) *bytesWritten = 0;
    if (type_ == Type::Mp3) return SoundResult::Ok;
    if (!isWriting_) return SoundResult::NotOpen;
    const uint64_t total = position_ + samples.size();
    if ((maxDataSize_ > 0 && total > maxDataSize_) || (!isLong_ && total > kMaxShortDataSize)) {
        return SoundResult::TooBig;
    }
    std::vector<uint8_t> swapped;
    if (type_ == Type::Aiff) {
        const auto width = static_cast<size_t>(layout_->format.GetSampleBytes());
        if (samples.empty() || samples.size() % width != 0) return SoundResult::WriteFailed;
        swapped.assign(samples.begin(), samples.end());
        SwapForAiff(swapped);
        samples = swapped;
    }
    if (!file_.Seek(layout_->dataStart + position_) || !file_.Write(samples)) return SoundResult::WriteFailed;
    position_ = total;
    if (bytesWritten) *bytesWritten = samples.size();
    return SoundResult::Ok;
}

SoundResult SoundFile::UpdateHeader() {
    if (!isWriting_) return SoundResult::NotOpen;
    return file_.Seek(0) && file_.Write(MakeHeader(position_)) ? SoundResult::Ok : SoundResult::WriteFailed;
}

SoundResult SoundFile::Close() {
    SoundResult result = SoundResult::Ok;
    if (isWriting_ && (type_ == Type::Aiff || layout_->dataSize == 0)) {
        const uint64_t padding = isLong_ ? position_ % 2 : 0;
        (void)file_.Truncate(layout_->dataStart + position_ + padding);  // a full disk leaves half a block behind
        result = UpdateHeader();
    }
    isWriting_ = isLong_ = false;
    file_.Close();
    memory_ = {};
    return result;
}
