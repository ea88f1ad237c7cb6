#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "nfaudioout/SoundFixtures.h"
#include "nfaudioout/files/PlanarSamples.h"
#include "nfaudioout/files/SoundFilePlayer.h"
#include "nfaudioout/files/writers/WavRecorder.h"
#include "support/TempFolder.h"

namespace {

class SoundFiles : public CTempFolderTest {
protected:
    static std::vector<int32_t> ReadAll(std::string_view path, int chunk = 1000) {
        const auto reader = OpenSoundFile(path);
        std::vector<int32_t> samples;
        for (int got = reader ? chunk : 0; got == chunk;) {
            std::vector<int32_t> next(static_cast<size_t>(chunk * reader->GetChannelCount()));
            got = reader->Read(next.data(), chunk);
            samples.insert(samples.end(), next.begin(), next.begin() + got * reader->GetChannelCount());
        }
        return samples;
    }
};

std::string Number(uint64_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> (8 * i));
    return text;
}

struct WavCase {
    const char* name;
    int tag, channels, bits, frameBytes;
    std::string data;
    uint32_t dataBytes;  // as the header says
    std::vector<int32_t> samples;
};

std::string MakeWav(const WavCase& wav) {
    return "RIFF" + Number(36 + wav.dataBytes, 4) + "WAVELIST" + Number(3, 4) + "odd" + Number(0, 1) + "fmt " +
           Number(16, 4) + Number(static_cast<uint64_t>(wav.tag), 2) + Number(static_cast<uint64_t>(wav.channels), 2) +
           Number(48000, 4) + Number(48000u * static_cast<uint32_t>(wav.frameBytes), 4) +
           Number(static_cast<uint64_t>(wav.frameBytes), 2) + Number(static_cast<uint64_t>(wav.bits), 2) + "data" +
           Number(wav.dataBytes, 4) + wav.data;
}

TEST_F(SoundFiles, ReadsWavFilesAndRefusesBrokenOnes) {
    const std::string bytes = "\x01\x02\x03\x04\x05\x06\x07\x88";
    const std::string halfAndTooLoud = Number(0x3F000000, 4) + Number(0xC0000000, 4);
    const WavCase cases[] = {
        {"16 bits", 1, 2, 16, 4, bytes, 8, {0x02010000, 0x04030000, 0x06050000, static_cast<int32_t>(0x88070000)}},
        {"24 bits, last frame cut", 1, 1, 24, 3, bytes, 8, {0x03020100, 0x06050400}},
        {"32 bits, longer than the file", 1, 1, 32, 4, bytes, 4000, {0x04030201, static_cast<int32_t>(0x88070605)}},
        {"float", 3, 1, 32, 4, halfAndTooLoud, 8, {1 << 30, std::numeric_limits<int32_t>::min()}},
        {"no channels", 1, 0, 16, 0, bytes, 8, {}},
        {"frames of another size", 1, 2, 24, 4, bytes, 8, {}},
        {"compressed", 2, 1, 16, 2, bytes, 8, {}},
        {"double", 3, 1, 64, 8, bytes, 8, {}},
    };
    for (const WavCase& wav : cases) {
        const std::string file = MakeWav(wav);
        ASSERT_TRUE(platform::WriteWholeFile("a.wav", file));
        EXPECT_EQ(ReadAll("a.wav"), wav.samples) << wav.name;
        EXPECT_EQ(OpenSoundFile("a.wav") == nullptr, wav.samples.empty()) << wav.name;
        for (const size_t length : {3u, 11u, 30u, 45u}) {
            ASSERT_TRUE(platform::WriteWholeFile("a.wav", file.substr(0, length)));
            EXPECT_EQ(OpenSoundFile("a.wav"), nullptr) << wav.name << " cut to " << length;
        }
    }
}

TEST_F(SoundFiles, WritesHeadersAndReadsThemBack) {
    const std::vector<uint8_t> samples = {1, 2, 3, 4, 5, 6};
    struct Case {
        const char* path;
        int bits;
        std::string file;
    };
    using namespace std::string_literals;
    const std::string rate = "\x40\x0E\xAC\x44\0\0\0\0\0\0SSND\0\0\0\x0E\0\0\0\0\0\0\0\0"s;
    const Case cases[] = {
        {"a.WAV", 16,
         "RIFF" + Number(42, 4) + "WAVEfmt " + Number(16, 4) + Number(1, 2) + Number(1, 2) + Number(44100, 4) +
             Number(88200, 4) + Number(2, 2) + Number(16, 2) + "data" + Number(6, 4) + "\1\2\3\4\5\6"},
        {"a.aiff", 16,
         "FORM\0\0\0\x34"
         "AIFFCOMM\0\0\0\x12\0\1\0\0\0\3\0\x10"s +
             rate + "\2\1\4\3\6\5"},
        {"a.aif", 8,
         "FORM\0\0\0\x34"
         "AIFFCOMM\0\0\0\x12\0\1\0\0\0\6\0\x08"s +
             rate + "\x81\x82\x83\x84\x85\x86"},
    };
    for (const Case& c : cases) {
        SoundFile file(c.path);
        ASSERT_EQ(file.Create(0, SoundFormat::Make(SoundFormat::kPcm, 1, 44100, c.bits)), SoundResult::Ok);
        file.SetMaxDataSize(10);
        EXPECT_EQ(file.Write(samples), SoundResult::Ok);
        EXPECT_EQ(file.Write(samples), SoundResult::TooBig);
        EXPECT_EQ(file.Close(), SoundResult::Ok);
        EXPECT_EQ(platform::ReadWholeFile(c.path), c.file);
        for (const bool fromMemory : {false, true}) {
            ASSERT_EQ(file.Open(true, true, fromMemory), SoundResult::Ok);
            EXPECT_EQ(file.GetFormat()->sampleRate, 44100u);
            std::vector<uint8_t> back(6);
            size_t got = 0;
            EXPECT_EQ(file.Read(std::span(back).first(4), got), SoundResult::Ok);
            EXPECT_EQ(file.Read(std::span(back).subspan(4), got), SoundResult::End);
            EXPECT_EQ(back, samples) << c.path;
        }
    }
    EXPECT_EQ(SoundFile("a.txt").Open(), SoundResult::UnknownType);
    EXPECT_EQ(SoundFile("a.aiff", SoundFile::Type::Wav).Open(), SoundResult::NotWave);
}

TEST(PlanarSamples, ConvertLimitAndFade) {
    int32_t left[4] = {}, right[4] = {7, 7, 7, 7};
    int32_t* const planes[] = {left, right};
    const float floats[] = {1, -0.5F, 9, NAN};
    ConvertToPlanar(reinterpret_cast<const uint8_t*>(floats), planes,
                    SoundFormat::Make(SoundFormat::kFloat, 1, 48000, 32), 2, 4, 24);
    EXPECT_EQ(std::to_array(left), (std::array{8388607, -4194303, 8388607, 0}));

    left[0] = 9437184;
    left[1] = -9000000;
    uint8_t packed[2 * 3 * 3];
    PlanarToInt24(planes, packed, 2, 3, 2, 0);
    ConvertToPlanar(packed, planes, SoundFormat::Make(SoundFormat::kPcm, 3, 48000, 24), 2, 2, 24);
    EXPECT_EQ(std::to_array(left), (std::array{8388607, -8388608, 8388607, 0}));
    EXPECT_EQ(std::to_array(right), (std::array{7, 7, 7, 7}));

    std::ranges::fill(left, 4096);
    FadePlanar(planes, 1, 4, true);
    EXPECT_EQ(std::to_array(left), (std::array{4096, 3072, 2048, 1024}));
}

TEST_F(SoundFiles, FlacComesOutAsItWentIn) {
    std::minstd_rand random(3);
    std::vector<int32_t> samples(2 * 10000);
    for (int32_t& sample : samples) sample = static_cast<int32_t>(random() % (1 << 24)) - (1 << 23);
    WriteFlac("a.flac", samples, 2, 24, 44100);

    for (int32_t& sample : samples) sample *= 256;
    EXPECT_EQ(ReadAll("a.flac"), samples);

    // Around the end and back to the start.
    CSoundFilePlayer player;
    ASSERT_TRUE(player.Open("a.flac", 44100, true));
    player.Advance(9999);
    player.Advance(3);
    const int32_t* const right = player.GetChannel(1);
    EXPECT_EQ(std::vector<int32_t>(right, right + 3), (std::vector<int32_t>{samples[19999], samples[1], samples[3]}));

    // Somebody writes a file with more channels in its place: it ends, within the buffers that the player has.
    WriteFlac("a.flac", std::vector<int32_t>(8 * 10000, 1000), 8, 24, 44100);
    for (int again = 0; again < 2; ++again) {
        player.Advance(20000);
        EXPECT_EQ(player.GetChannel(1)[19999], 0);
    }
}

TEST_F(SoundFiles, OtherRatesAreConvertedWithoutASeam) {
    constexpr int kFileRate = 44100, kRate = 192000, kBlock = 1024;
    const auto sine = [](int i, int rate) { return 0x1p30 * std::sin(2 * std::numbers::pi * 1000 * i / rate); };
    std::vector<int32_t> second(kFileRate);
    for (int i = 0; i < kFileRate; ++i) second[static_cast<size_t>(i)] = static_cast<int32_t>(sine(i, kFileRate));
    CWavRecorder recorder;
    const int32_t* const rows[] = {second.data()};
    ASSERT_TRUE(recorder.Open("a.wav", 1, kFileRate) && recorder.Write(rows, kFileRate));
    recorder.Close();

    CSoundFilePlayer player;
    ASSERT_TRUE(player.Open("a.wav", kRate, true));
    double largest = 0;
    for (int position = 0; position < 3 * kRate; position += kBlock) {
        player.Advance(kBlock);
        if (position < kBlock) continue;  // begins out of nothing
        for (int i = 0; i < kBlock; ++i) {
            largest = std::max(largest, std::abs(player.GetChannel(0)[i] - sine(position + i, kRate)));
        }
    }
    EXPECT_LT(20 * std::log10(largest / 0x1p30), -100);
}

TEST_F(SoundFiles, RecordingIsReadableWhileItGrows) {
    const std::vector<int32_t> samples(48000, 0x12345600);
    const int32_t* const rows[] = {samples.data()};
    CWavRecorder recorder;
    ASSERT_TRUE(recorder.Open("a.wav", 1, 48000));
    for (const int frames : {40000, 40001, 10000}) ASSERT_TRUE(recorder.Write(rows, frames));
    EXPECT_EQ(ReadAll("a.wav"), std::vector<int32_t>(80001, 0x12345600));
    recorder.Close();
    EXPECT_EQ(ReadAll("a.wav"), std::vector<int32_t>(90001, 0x12345600));
    EXPECT_EQ(platform::GetFileInfo("a.wav")->size, CWavRecorder::kHeaderBytes + 90001 * 3 + 1);
}

TEST_F(SoundFiles, LongRecordingsBecomeRf64) {
    constexpr uint64_t kBytes = 6'000'000'000;
    const auto header = MakeLongWavHeader(SoundFormat::Make(SoundFormat::kPcm, 2, 192000, 24), kBytes);
    const std::string golden = "RF64\xFF\xFF\xFF\xFFWAVEds64" + Number(28, 4) + Number(kBytes + 72, 8) +
                               Number(kBytes, 8) + Number(kBytes / 6, 8) + Number(0, 4) + "fmt " + Number(16, 4) +
                               Number(1, 2) + Number(2, 2) + Number(192000, 4) + Number(192000 * 6, 4) + Number(6, 2) +
                               Number(24, 2) + "data\xFF\xFF\xFF\xFF";
    EXPECT_EQ(header, golden);

    // A file with a hole takes no room on the disk.
    platform::CFile file;
    ASSERT_TRUE(file.Open("long.wav", platform::CFile::Mode::Write) && file.Write(header) &&
                file.Truncate(header.size() + kBytes - 6) && file.Seek(header.size() + kBytes - 6) &&
                file.Write("\1\2\3\4\5\6"));
    const auto reader = OpenSoundFile("long.wav");
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->GetSampleRate(), 192000);
}

}  // namespace
