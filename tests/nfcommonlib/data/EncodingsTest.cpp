#include <numeric>
#include <random>

#include <gmock/gmock.h>

#include "nfcommonlib/data/encodings/BufferEncryption.h"
#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/text/Base64.h"

using testing::ElementsAre;

namespace {

using Bytes = std::vector<uint8_t>;

Bytes RandomData(size_t n) {
    std::minstd_rand random;
    Bytes data(n);
    for (uint8_t& byte : data) byte = static_cast<uint8_t>(random() >> 8);
    return data;
}

Bytes KeyOf(uint8_t first) {
    Bytes key(32);
    std::iota(key.begin(), key.end(), first);
    return key;
}

Bytes Decrypted(const CEncryption& encryption) {
    return {encryption.GetDecrypted(), encryption.GetDecrypted() + encryption.GetDecryptedLength()};
}

}  // namespace

// "gain=-6" behind 64 random bytes and its length, encrypted by openssl (aes-256-cbc, no padding).
TEST(BufferEncryption, ReadsStoredBlocks) {
    const Bytes block = {0x21, 0xBD, 0x7C, 0xA7, 0xE8, 0x4C, 0x64, 0x18, 0x49, 0xCA, 0x89, 0x4A, 0x7F, 0xAA, 0xFC,
                         0x15, 0x81, 0x59, 0x6A, 0x44, 0xAD, 0xBC, 0xD1, 0x86, 0xCC, 0xB1, 0x00, 0x82, 0x7E, 0xF8,
                         0x9F, 0xA9, 0x77, 0xB2, 0x49, 0x3B, 0x64, 0x4A, 0xA5, 0xF0, 0xFC, 0xF3, 0x70, 0x86, 0x5D,
                         0xB6, 0x8D, 0xF8, 0x08, 0x6F, 0xA4, 0x53, 0xB7, 0x9E, 0x19, 0xD1, 0xD5, 0x2C, 0xE8, 0xD2,
                         0x27, 0x2E, 0xCB, 0xF5, 0xAF, 0x19, 0x3A, 0xD9, 0x6E, 0xA9, 0xB1, 0xFE, 0xA7, 0x0E, 0x46,
                         0x12, 0xEE, 0x4C, 0x06, 0xE7, 0x8F, 0x1A, 0xE0, 0x84, 0xDB, 0x39, 0x18, 0xB9, 0xC9, 0x3C,
                         0x42, 0x6F, 0xAF, 0x4F, 0xB8, 0x0A, 0x83, 0x6E, 0xB7, 0x53, 0x40, 0x79, 0x5F, 0x00, 0x08,
                         0x31, 0xB0, 0xEA, 0x23, 0x0C, 0x17, 0xAD, 0x81, 0x8C, 0x72, 0xFE, 0xA9, 0x8D, 0x19, 0x8B,
                         0xE4, 0xD7, 0xE0, 0x76, 0xCD, 0xFB, 0x6F, 0x08};
    CEncryption encryption;
    EXPECT_FALSE(encryption.Decrypt(block.data(), block.size()));  // no key yet
    ASSERT_TRUE(encryption.SetKey(KeyOf(0).data(), 256));
    EXPECT_TRUE(encryption.Decrypt(block.data(), block.size()));
    const std::string text = "gain=-6";
    EXPECT_EQ(Decrypted(encryption), Bytes(text.begin(), text.end()));
}

TEST(BufferEncryption, CarriesUpTo64KiB) {
    const struct {
        size_t dataBytes, blockBytes;
        bool valid;
    } cases[] = {{0, 128, true}, {52, 128, true}, {53, 192, true}, {65536, 65664, true}, {65537, 65664, false}};
    CEncryption encryption;
    ASSERT_TRUE(encryption.SetKey(KeyOf(7).data(), 192));
    for (const auto& each : cases) {
        const Bytes data = RandomData(each.dataBytes);
        ASSERT_TRUE(encryption.Encrypt(data.data(), data.size()));
        const Bytes block(encryption.GetEncrypted(), encryption.GetEncrypted() + encryption.GetEncryptedLength());
        EXPECT_EQ(block.size(), each.blockBytes);
        EXPECT_EQ(encryption.Decrypt(block.data(), block.size()), each.valid);
        EXPECT_EQ(Decrypted(encryption), each.valid ? data : Bytes(65536, 1)) << each.dataBytes;

        ASSERT_TRUE(encryption.Encrypt(data.data(), data.size()));
        EXPECT_NE(block, Bytes(encryption.GetEncrypted(), encryption.GetEncrypted() + encryption.GetEncryptedLength()));
    }
}

TEST(BufferEncryption, RefusesWhatIsNoBlock) {
    CEncryption encryption;
    EXPECT_FALSE(encryption.SetKey(KeyOf(0).data(), 100));
    ASSERT_TRUE(encryption.SetKey(KeyOf(0).data(), 128));
    const Bytes garbage = RandomData(4096);
    for (size_t length : {0, 16, 64, 67, 80, 100, 4096}) {
        encryption.Decrypt(garbage.data(), length);
        EXPECT_LE(encryption.GetDecryptedLength(), 65536u);
    }
}

TEST(Compression, ReadsAndWritesZlibStreams) {
    const Bytes stored = {0x78, 0x9C, 0x73, 0xCE, 0x2F, 0x2A, 0x4B, 0xAD, 0x50, 0x70, 0x1E,
                          0xA5, 0x46, 0xA9, 0xA1, 0x46, 0x01, 0x00, 0xD4, 0x90, 0x03, 0x0C};  // by another program
    std::string text;
    for (int i = 0; i < 100; i++) text += "Corvex ";
    ZlibUtility zlib;
    ASSERT_TRUE(zlib.Decompress(stored.data(), static_cast<int>(stored.size())));
    EXPECT_EQ(std::string(zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength()), text);

    for (const bool yield : {false, true}) {
        for (const Bytes& data : {Bytes(), Bytes(1000000, 7), RandomData(yield ? 50000 : 1000000)}) {
            zlib.SetYield(yield);
            ASSERT_TRUE(zlib.Compress(data.data(), static_cast<int>(data.size())));
            if (data.empty()) {
                EXPECT_EQ(zlib.GetOutputLength(), 8);
            }
            const Bytes packed(zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength());
            ASSERT_TRUE(zlib.Decompress(packed.data(), static_cast<int>(packed.size())));
            EXPECT_TRUE(
                std::equal(data.begin(), data.end(), zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength()));
        }
    }
}

TEST(Compression, RefusesDamagedAndOversizedStreams) {
    ZlibUtility zlib;
    const Bytes data(100000, 7);
    ASSERT_TRUE(zlib.Compress(data.data(), static_cast<int>(data.size())));
    Bytes packed(zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength());
    const int length = static_cast<int>(packed.size());
    for (int cut = 0; cut < length; cut++) EXPECT_FALSE(zlib.Decompress(packed.data(), cut)) << cut;
    zlib.SetMaxOutput(99999);
    EXPECT_FALSE(zlib.Decompress(packed.data(), length));
    zlib.SetMaxOutput(100000);
    EXPECT_TRUE(zlib.Decompress(packed.data(), length));
    packed.back() ^= 1;
    EXPECT_FALSE(zlib.Decompress(packed.data(), length));
    EXPECT_EQ(zlib.GetOutputLength(), 0);
}

TEST(Base64, UsesTheAlphabetOfStoredValues) {
    const struct {
        Bytes data;
        const char* text;
    } cases[] = {{{}, ""}, {{'a', 'b', 'c'}, "YWJj"}, {{'a', 'b'}, "YWI["}, {{'a'}, "YQ[["}, {{0xFB, 0xFF}, "*-8["}};
    for (const auto& each : cases) {
        EXPECT_EQ(EncodeBase64(each.data), each.text);
        EXPECT_EQ(DecodeBase64(each.text), each.data);
    }
    EXPECT_THAT(DecodeBase64("YWJjYWJ"), ElementsAre('a', 'b', 'c'));  // no padding: the rest is dropped
    EXPECT_THAT(DecodeBase64("YWI[YWJj"), ElementsAre('a', 'b'));
    EXPECT_THAT(DecodeBase64("Y[WJ"), ElementsAre());
    EXPECT_THAT(DecodeBase64("\xFF+=/"), ElementsAre(0, 0, 0));
    const Bytes data = RandomData(1000);
    EXPECT_EQ(DecodeBase64(EncodeBase64(data, '.'), '.'), data);
}
