#include "nfcommonlib/text/Base64.h"

#include <algorithm>

namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789*-";

}  // namespace

std::string EncodeBase64(std::span<const uint8_t> data, char padding) {
    std::string text;
    for (size_t i = 0; i < data.size(); i += 3) {
        const size_t n = std::min<size_t>(3, data.size() - i);
        uint32_t group = 0;
        for (size_t k = 0; k < n; k++) group |= uint32_t{data[i + k]} << (16 - 8 * k);
        for (size_t k = 0; k < 4; k++) text += k <= n ? kAlphabet[group >> (18 - 6 * k) & 63] : padding;
    }
    return text;
}

std::vector<uint8_t> DecodeBase64(std::string_view text, char padding) {
    std::vector<uint8_t> data;
    uint32_t group = 0;
    for (size_t i = 0; i < text.size(); i++) {
        const size_t place = i % 4;
        const bool isEnd = text[i] == padding;
        if (!isEnd) {
            const size_t value = kAlphabet.find(text[i]);
            if (value != std::string_view::npos) group |= static_cast<uint32_t>(value) << (18 - 6 * place);
        }
        // Two characters make one byte, three make two.
        const size_t bytes = isEnd ? (place > 1 ? place - 1 : 0) : (place == 3 ? 3 : 0);
        for (size_t k = 0; k < bytes; k++) data.push_back(static_cast<uint8_t>(group >> (16 - 8 * k)));
        if (isEnd) break;
        if (place == 3) group = 0;
    }
    return data;
}
