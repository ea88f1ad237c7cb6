#include <cmath>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>
#include <lame/lame.h>

#include "nfaudioout/files/SilenceCheck.h"
#include "nfaudioout/files/readers/SoundFileReader.h"
#include "nfaudioout/mpeg/MP3Decoder.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace {

constexpr int kRate = 48000, kFifoBytes = 1920000;

// A tone on the left alone, as loud as it gets, and then silence.
std::string Encode(int channels, bool isVariable, int toneFrames, int silentFrames = 0) {
    std::vector<short> left(static_cast<size_t>(toneFrames + silentFrames)), right(left.size());
    for (int i = 0; i < toneFrames; ++i) {
        left[static_cast<size_t>(i)] = static_cast<short>(32767 * std::sin(2 * std::numbers::pi * 1000 * i / kRate));
    }
    lame_t lame = lame_init();
    lame_set_in_samplerate(lame, kRate);
    lame_set_out_samplerate(lame, kRate);
    lame_set_num_channels(lame, channels);
    lame_set_brate(lame, 128);
    lame_set_VBR(lame, isVariable ? vbr_default : vbr_off);
    lame_set_bWriteVbrTag(lame, isVariable);
    lame_init_params(lame);
    std::vector<unsigned char> bytes(left.size() * 2 + 20000);
    int size = lame_encode_buffer(lame, left.data(), right.data(), static_cast<int>(left.size()), bytes.data(), 0);
    size += lame_encode_flush(lame, bytes.data() + size, 0);
    lame_get_lametag_frame(lame, bytes.data(), bytes.size());
    lame_close(lame);
    return {bytes.begin(), bytes.begin() + size};
}

class Mpeg : public CTempFolderTest {
protected:
    bool Open(const std::string& content) {
        return platform::WriteWholeFile("a.mp3", content) && decoder_->Open("a.mp3");
    }
    std::vector<int16_t> ReadAll() {
        EXPECT_TRUE(WaitUntil([&] { return !decoder_->IsDecoding(); }));
        std::vector<int16_t> all;
        int16_t block[1024];
        while (const int bytes = decoder_->Read({reinterpret_cast<uint8_t*>(block), sizeof block})) {
            all.insert(all.end(), block, block + bytes / 2);
        }
        return all;
    }

    CSilenceCheck check_;
    const std::unique_ptr<IMP3Decoder> decoder_ = CreateMP3Decoder(kFifoBytes);
};

TEST_F(Mpeg, DecodesBehindATagAndFindsTheLength) {
    // Frames inside a tag are no audio.
    const std::string inner = Encode(1, false, kRate).substr(0, 4096);
    const std::string tag = std::string("ID3\3\0\0\0\0\x20\0", 10) + inner;
    for (const bool isVariable : {false, true}) {
        ASSERT_TRUE(Open(tag + Encode(2, isVariable, kRate) + "TAG" + std::string(125, 'x')));
        EXPECT_EQ(decoder_->GetChannels(), 2);
        EXPECT_EQ(decoder_->GetSampleRate(), kRate);
        if (isVariable) {
            EXPECT_NEAR(decoder_->GetDurationMs(), 1040, 30);
        }
        const std::vector<int16_t> samples = ReadAll();
        EXPECT_TRUE(WaitUntil([&] { return decoder_->GetDurationMs() == std::ssize(samples) / 2 * 1000 / kRate; }));
        if (!isVariable) {
            EXPECT_EQ(decoder_->GetBitrateKbps(), 128);
        }

        // The reader gives the same without dither; neither wraps where the tone is above full scale.
        std::vector<int32_t> exact(samples.size());
        ASSERT_EQ(OpenSoundFile("a.mp3")->Read(exact.data(), static_cast<int>(exact.size() / 2)),
                  std::ssize(exact) / 2);
        int differences = 0, peak = 0, step = 0;
        for (size_t i = 2; i < samples.size(); ++i) {
            differences += std::abs(samples[i] - (exact[i] >> 16)) > 4;
            peak = std::max<int>(peak, samples[i]);
            step = std::max(step, std::abs(samples[i] - samples[i - 2]));
        }
        EXPECT_EQ(differences, 0);
        EXPECT_GT(peak, 30000);
        EXPECT_LT(step, 6000);
    }
}

TEST_F(Mpeg, EndsWithItsSoundAndSeeks) {
    decoder_->SetSilenceCheck(&check_);
    ASSERT_TRUE(Open(Encode(1, false, kRate, 3 * kRate)));
    EXPECT_NEAR(std::ssize(ReadAll()), kRate + 1152, 1500);

    const auto small = CreateMP3Decoder(10000);
    ASSERT_TRUE(small->Open("a.mp3"));
    ASSERT_TRUE(WaitUntil([&] { return small->GetBitrateKbps() != 0 && small->GetBytesAvailable() > 7000; }));
    const uint64_t before = small->GetBytesDecoded();
    small->Seek(3000);
    ASSERT_TRUE(WaitUntil([&] { return small->GetBytesDecoded() > before + 2304; }));  // nobody has read
    std::vector<uint8_t> bytes(10000);
    EXPECT_TRUE(WaitUntil([&] { return small->Read(bytes) == 0 && !small->IsDecoding(); }));
    EXPECT_NEAR(static_cast<double>(small->GetBytesDecoded() - before) / 2, kRate, 0.15 * kRate);
}

TEST_F(Mpeg, NonsenseMakesNoNoise) {
    std::minstd_rand random(5);
    std::string noise(300000, '\0'), quietSamples;
    for (char& byte : noise) byte = static_cast<char>(random());
    for (int i = 0; i < 150000; ++i)
        quietSamples += {static_cast<char>(0xE0 | random()), '\xFF'};  // full of sync words
    for (const std::string& content :
         {noise, quietSamples, std::string(), std::string("ID3\3\0\0\x7F\x7F\x7F\x7F", 10)}) {
        EXPECT_FALSE(Open(content));
    }
    EXPECT_FALSE(decoder_->Open("http://localhost/a.mp3"));

    // A hole costs its frames and no more.
    std::string song = Encode(1, false, 2 * kRate);
    song.replace(10000, 2000, 2000, '\0');
    ASSERT_TRUE(decoder_->OpenMemory({reinterpret_cast<const uint8_t*>(song.data()), song.size()}));
    EXPECT_NEAR(std::ssize(ReadAll()), 1.85 * kRate, 0.1 * kRate);
}

}  // namespace
