#include "newframeworklib/groups/NfAdjLevels.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/data/encodings/Crc32Skip.h"

namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789*-";
constexpr char kPadding = '[';
constexpr int kChecksumBytes = 4;   // over the rest
constexpr size_t kHeaderBytes = 6;  // with the length of the stream; little-endian
constexpr int kMaxTextBytes = 1 << 20;

uint32_t ChecksumOf(const std::vector<uint8_t>& block) {
    return Crc32Skip(block.data(), static_cast<int>(block.size()), 1, kChecksumBytes);
}

void Put(std::vector<uint8_t>& block, size_t at, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) block[at + static_cast<size_t>(i)] = static_cast<uint8_t>(value >> (8 * i));
}

uint32_t Get(const std::vector<uint8_t>& block, size_t at, int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value |= static_cast<uint32_t>(block[at + static_cast<size_t>(i)]) << (8 * i);
    return value;
}

std::string ToLetters(const std::vector<uint8_t>& block) {
    std::string out;
    for (size_t i = 0; i < block.size(); i += 3) {
        const size_t count = std::min<size_t>(block.size() - i, 3);
        uint32_t bits = 0;
        for (size_t k = 0; k < 3; ++k) bits = bits << 8 | (k < count ? block[i + k] : 0U);
        for (size_t k = 0; k < 4; ++k) out += k <= count ? kAlphabet[bits >> (18 - 6 * k) & 63] : kPadding;
    }
    return out;
}

std::optional<std::vector<uint8_t>> FromLetters(std::string_view text) {
    if (text.size() % 4 != 0) return std::nullopt;
    std::vector<uint8_t> out;
    size_t padding = 0;
    for (size_t i = 0; i < text.size(); i += 4) {
        uint32_t bits = 0;
        for (const char c : text.substr(i, 4)) {
            const size_t digit = kAlphabet.find(c);
            if (c == kPadding) ++padding;
            if (c == kPadding ? padding > 2 : digit == std::string_view::npos || padding > 0) return std::nullopt;
            bits = bits << 6 | (c == kPadding ? 0U : static_cast<uint32_t>(digit));
        }
        for (size_t k = 0; k + padding < 3; ++k) out.push_back(static_cast<uint8_t>(bits >> (16 - 8 * k)));
    }
    return out;
}

}  // namespace

std::string CNfAdjLevels::ListToText(const CNfParameterList& list) {
    std::string out;
    for (const CNfParameter* const parameter : list) {
        if (!out.empty()) out += ',';
        out += parameter->shortId + "=" + parameter->GetValueText();
    }
    return out;
}

std::string CNfAdjLevels::Encode(const std::string& text) {
    ZlibUtility zlib;
    if (!zlib.Compress(text.data(), static_cast<int>(text.size())) || zlib.GetOutputLength() > 0xFFFF) return {};
    std::vector<uint8_t> block(kHeaderBytes);
    block.insert(block.end(), zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength());
    Put(block, 4, static_cast<uint32_t>(zlib.GetOutputLength()), 2);
    Put(block, 0, ChecksumOf(block), 4);
    return ToLetters(block);
}

std::string CNfAdjLevels::Decode(const std::string& text) {
    const auto block = FromLetters(text);
    if (!block || block->size() < kHeaderBytes || Get(*block, 4, 2) != block->size() - kHeaderBytes) return {};
    if (Get(*block, 0, 4) != ChecksumOf(*block)) return {};
    ZlibUtility zlib;
    zlib.SetMaxOutput(kMaxTextBytes);
    if (!zlib.Decompress(block->data() + kHeaderBytes, static_cast<int>(block->size() - kHeaderBytes))) return {};
    return std::string(reinterpret_cast<const char*>(zlib.GetOutput()), static_cast<size_t>(zlib.GetOutputLength()));
}

void CNfAdjLevels::CopyValues(const CNfParameterList& from, CNfParameterList& to) {
    for (const CNfParameter* const source : from) {
        CNfParameter* const target = to.FindByShortId(source->shortId.c_str());
        if (!target) continue;
        if (source->dataType == nfstring || source->dataType == nfasciiz) {
            target->SetValueText(nullptr, source->GetValueText());
        } else {
            target->SetValue(nullptr, source->GetValue());
        }
    }
}

bool CNfAdjLevels::ApplyText(const std::string& text, CNfParameterList& list) {
    std::vector<std::pair<std::string, std::string>> items;
    std::string_view rest = text;
    while (!rest.empty()) {
        const std::string_view item = rest.substr(0, rest.find(','));
        rest = item.size() == rest.size() ? std::string_view() : rest.substr(item.size() + 1);
        const size_t equals = item.find('=');
        if (equals == std::string_view::npos) return false;
        items.emplace_back(item.substr(0, equals), item.substr(equals + 1));
    }
    for (const auto& [id, value] : items) {
        if (CNfParameter* const parameter = list.FindByShortId(id.c_str())) parameter->SetValueText(nullptr, value);
    }
    return true;
}
