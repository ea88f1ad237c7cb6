#include "flashferry/firmware/HexImage.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <span>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace flashferry {
namespace {

using Error = std::optional<std::string>;

constexpr char kCutShort[] = "Unexpected end of file!", kBeyondChip[] = "Program data goes beyond chip size!";
constexpr int kAddressSpace = 0x10000;  // of the boot loader's commands
constexpr size_t kHeadBytes = 4, kShortestRecordDigits = 2 * (kHeadBytes + 1);
constexpr uint64_t kLargestFileBytes = 16 << 20;
enum RecordType : uint8_t { kData = 0, kEndOfFile = 1, kSegmentBase = 2, kLinearBase = 4 };

size_t CountHexDigits(std::string_view text) {
    return std::ranges::find_if(text, [](char c) { return HexDigit(c) < 0; }) - text.begin();
}

class CHexReader {
public:
    CHexReader(HexImage& image, const DeviceType& device) : image_(image), device_(device) {}

    Error Read(std::string_view text) {
        if (device_.pageBytes < 1 || device_.pageBytes > kAddressSpace / 2) return "Error allocating memory (1)!";
        while (!text.empty()) {
            const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
            const bool isCut = line.size() == text.size();
            text.remove_prefix(std::min(text.size(), line.size() + 1));
            if (line.empty()) continue;
            ++image_.lineCount;
            if (const Error error = line[0] == ':' ? ReadRecord(line.substr(1), isCut) : SkipRemark(line, isCut))
                return error;
        }
        return hasEnd_ ? Error() : kCutShort;  // a file that was cut between two lines has no other fault
    }

private:
    Error Damaged() const { return FormatString("Checksum failure on line %i!", image_.lineCount); }

    // A record whose colon is damaged or lost must not pass for a remark.
    Error SkipRemark(std::string_view line, bool isCut) const {
        if (isCut) return kCutShort;
        return line.size() >= kShortestRecordDigits && CountHexDigits(line.substr(1)) == line.size() - 1 ? Damaged()
                                                                                                         : Error();
    }

    Error ReadRecord(std::string_view digits, bool isCut) {
        std::vector<uint8_t> record;
        for (size_t at = 0, end = CountHexDigits(digits); at + 1 < end; at += 2) {
            record.push_back(static_cast<uint8_t>(HexDigit(digits[at]) << 4 | HexDigit(digits[at + 1])));
        }
        const size_t length = kHeadBytes + (record.empty() ? 0 : record[0]) + 1;
        if (record.size() < length && isCut) return kCutShort;
        const bool hidesAnother = digits.find(':') != digits.npos;
        if (record.size() != length || hidesAnother || std::accumulate(record.begin(), record.end(), 0) % 256 != 0)
            return Damaged();

        const int address = record[1] << 8 | record[2];
        const auto data = std::span(record).subspan(kHeadBytes, record[0]);
        if (address >= device_.chipBytes) return kBeyondChip;
        if (record[3] == kSegmentBase || record[3] == kLinearBase)
            hasBase_ = std::ranges::any_of(data, std::identity());
        hasEnd_ |= record[3] == kEndOfFile;
        return record[3] == kData ? Place(address, data) : Error();
    }

    Error Place(int address, std::span<const uint8_t> data) {
        if (hasBase_) return "Extended addresses cannot be written!";
        if (address + std::ssize(data) > std::min(device_.chipBytes, kAddressSpace)) return kBeyondChip;
        image_.programBytes += std::ssize(data);
        for (const uint8_t byte : data) {
            const int offset = address % device_.pageBytes;
            HexImage::Page& page = image_.pages[static_cast<uint16_t>(address++ - offset)];
            page.bytes.resize(device_.pageBytes, 0xFF);
            page.bytes[offset] = byte;
            ++page.fill;
        }
        return {};
    }

    HexImage& image_;
    const DeviceType& device_;
    bool hasBase_ = false, hasEnd_ = false;
};

}  // namespace

HexImage ParseHex(std::string_view text, const DeviceType& device) {
    HexImage image{.fileBytes = std::ssize(text)};
    image.error = CHexReader(image, device).Read(text).value_or("");
    if (!image.error.empty()) image.pages.clear();
    return image;
}

HexImage LoadHexFile(const std::string& path, const DeviceType& device) {
    const auto text = platform::ReadWholeFile(path, kLargestFileBytes);
    return text ? ParseHex(*text, device) : HexImage{.error = "Error opening file!"};
}

std::string FormatByteCount(int64_t count) {
    std::string digits = std::to_string(count);
    for (ptrdiff_t at = std::ssize(digits) - 3; at > 0; at -= 3) digits.insert(at, ",");
    return digits + (count == 1 ? " Byte" : " Bytes");
}

}  // namespace flashferry
