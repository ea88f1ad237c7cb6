#include <string>

#include <gtest/gtest.h>

#include "nfcommonlib/data/encodings/Digests.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

template <class Digest>
std::string Hex(const Digest& digest) {
    std::string out;
    for (const uint8_t byte : digest) AppendFormat(out, "%02x", byte);
    return out;
}

// In pieces of this many bytes.
std::string Sha1(const std::string& message, size_t piece) {
    CSHA1 sha;
    for (size_t at = 0; at < message.size(); at += piece) {
        const std::string part = message.substr(at, piece);
        sha.Update(part.data(), static_cast<unsigned>(part.size()));
    }
    sha.Final();
    std::array<uint8_t, CSHA1::kDigestBytes> digest;
    EXPECT_TRUE(sha.GetHash(digest.data()));
    return Hex(digest);
}

std::string Md5(const std::string& message, size_t piece) {
    Md5Context md5;
    Md5Init(md5);
    for (size_t at = 0; at < message.size(); at += piece) {
        const std::string part = message.substr(at, piece);
        Md5Update(md5, part.data(), static_cast<unsigned>(part.size()));
    }
    Md5Final(md5);
    return Hex(md5.digest);
}

}  // namespace

// The published vectors, and sha1sum and md5sum for the lengths around the end of a block.
TEST(Digests, PublishedVectors) {
    const struct {
        std::string message;
        const char* sha1;
        const char* md5;
    } kVectors[] = {
        {"", "da39a3ee5e6b4b0d3255bfef95601890afd80709", "d41d8cd98f00b204e9800998ecf8427e"},
        {"abc", "a9993e364706816aba3e25717850c26c9cd0d89d", "900150983cd24fb0d6963f7d28e17f72"},
        {"abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq", "84983e441c3bd26ebaae4aa1f95129e5e54670f1",
         "8215ef0796a20bcaaae116d3876c664a"},
        {std::string(1'000'000, 'a'), "34aa973cd4c4daa4f61eeb2bdbad27316534016f", "7707d6ae4e027c70eea2a935c2296f21"},
        {std::string(55, 'a'), "c1c8bbdc22796e28c0e15163d20899b65621d65a", "ef1772b6dff9a122358552954ad0df65"},
        {std::string(56, 'a'), "c2db330f6083854c99d4b5bfb6e8f29f201be699", "3b0c8ac703f828b04c6c197006d17218"},
        {std::string(64, 'a'), "0098ba824b5c16427bd7a1122a5a442a25ec644d", "014842d480b571495a4a0363793f7367"},
    };
    for (const auto& vector : kVectors) {
        for (const size_t piece : {1'000'000, 7}) {
            EXPECT_EQ(Sha1(vector.message, piece), vector.sha1) << vector.message.size();
            EXPECT_EQ(Md5(vector.message, piece), vector.md5) << vector.message.size();
        }
    }
}
