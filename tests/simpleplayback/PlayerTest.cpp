#include <bit>
#include <cmath>
#include <numbers>
#include <random>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "nfaudioout/SoundFixtures.h"
#include "nfaudioout/files/writers/WavRecorder.h"
#include "nfcommonlib/logs/FreezeTerminate.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/Clock.h"
#include "simpleplayback/SimplePlayback.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace {

constexpr int kRate = 8000, kBlock = 400;
constexpr int32_t kStep = 100000;  // songs are constant, and told apart by how many of these they have

// Takes audio as fast as it comes. Where the player falls behind, that is not kept as silence.
class Player : public CTempFolderTest, private CSimplePlayback_Callback {
protected:
    Player() { EXPECT_TRUE(platform::MakeFolders("m/A/Station IDs")); }
    void TearDown() override {
        player_.reset();
        SetGlobalLogMgr(nullptr);
    }

    static void WriteSong(const std::string& name, int number, double seconds) {
        WriteFlac("m/A/" + name + ".flac", std::vector<int32_t>(static_cast<size_t>(seconds * kRate), number * kStep),
                  1, 24, kRate);
    }
    CSimplePlayback& Make(PlaybackMode mode, int rate = kRate) {
        CSimplePlayback_Callback& callback = *this;
        player_.emplace(
            PlaybackConfig{
                .root = "m", .outputRate = rate, .fifoMs = 30000, .wideSamples = true, .stationIdMode = true},
            callback);
        player_->SetMode(mode);
        return *player_;
    }
    template <class Condition>
    bool ListenUntil(Condition isDone) {
        return WaitUntil([&] {
            int32_t left[kBlock], right[kBlock];
            int32_t* const planes[] = {left, right};
            for (int i = 0; i < 20 && !isDone() && player_->ReadBlock(planes, kBlock); ++i) {
                left_.insert(left_.end(), left, left + kBlock);
                right_.insert(right_.end(), right, right + kBlock);
                const int32_t middle = left[kBlock / 2];
                const bool isSteady = middle != 0 && middle == left[kBlock / 2 + 1] && middle % kStep == 0;
                if (isSteady && (songs_.empty() || songs_.back() != middle / kStep)) songs_.push_back(middle / kStep);
            }
            return isDone();
        });
    }
    std::vector<int> Hear(size_t count) {
        EXPECT_TRUE(ListenUntil([&] { return songs_.size() >= count; }));
        return songs_;
    }
    void PlayOnce(PlaybackMode mode, int rate) {
        Make(mode, rate).StartThread();
        EXPECT_TRUE(ListenUntil([&] { return timesPlayed_ > 0; }));
        while (!left_.empty() && left_.back() == 0 && right_.back() == 0) left_.pop_back(), right_.pop_back();
    }

    void KeepLog() {
        logs_.Configure({.logs = {{.name = "Event"}}, .programName = "Corvex", .folder = folder_});
        SetGlobalLogMgr(&logs_);
    }
    std::string ReadLog() {
        logs_.Flush();
        std::string text;
        for (const auto& file : platform::ListFolder("Event logs"))
            text += platform::ReadWholeFile("Event logs/" + file.name).value_or("");
        return text;
    }

    CLogMgr logs_;
    std::optional<CSimplePlayback> player_;
    std::vector<int32_t> left_, right_;
    std::vector<int> songs_;
    std::atomic<int> timesPlayed_{0};
    std::atomic<bool> isHeldUp_{false};

private:
    void OnFolderChanged(const std::string&) override {}
    void OnFileChanged(const std::string& text) override {
        EXPECT_NE(text, "");
        while (isHeldUp_) platform::SleepMs(1);
    }
    void OnPlayedOnce() override { ++timesPlayed_; }
    void OnFolderListChanged(const std::vector<std::string>&) override {}
    void OnAvailabilityChanged(bool) override {}
};

TEST_F(Player, AShortFileIsHeardWholeAndBitForBit) {
    std::minstd_rand random(1);
    std::vector<int32_t> samples(2 * 70001), left, right;
    for (int32_t& sample : samples) sample = static_cast<int32_t>(random() % 65536) - 32768;
    for (size_t i = 0; i < samples.size(); ++i) (i % 2 ? right : left).push_back(samples[i] * 256);
    WriteFlac("m/a.flac", samples, 2, 16, 48000, 65535);
    PlayOnce(PlaybackMode::SingleFile, 48000);
    EXPECT_TRUE(left_ == left && right_ == right);

    player_->Resume();
    EXPECT_TRUE(ListenUntil([&] { return timesPlayed_ == 2; }));
}

TEST_F(Player, MonoAtAnotherRateKeepsPitchAndLength) {
    const auto sine = [](size_t i, int rate) {
        return 4e6 * std::sin(2 * std::numbers::pi * 441 * static_cast<double>(i) / rate);
    };
    std::vector<int32_t> samples(11025);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<int32_t>(sine(i, 11025));
    WriteFlac("m/a.flac", samples, 1, 24, 11025);
    PlayOnce(PlaybackMode::SingleFile, 48000);
    ASSERT_NEAR(std::ssize(left_), 48000, 10);
    EXPECT_TRUE(left_ == right_);
    double largest = 0;
    for (size_t i = 1000; i < 47000; ++i) largest = std::max(largest, std::abs(left_[i] - sine(i, 48000)));
    EXPECT_LT(largest, 400);
}

// Most programs write 24 bits that way.
TEST_F(Player, PlaysExtensibleWaveFiles) {
    const auto number = [](uint32_t value, int bytes) {
        std::string text;
        for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> (8 * i));
        return text;
    };
    const auto write = [&](const char* path, uint32_t tag, uint32_t bytes, const std::string& sample) {
        std::string samples;
        for (int i = 0; i < 3200; ++i) samples += sample;
        const auto size = static_cast<uint32_t>(samples.size());
        const std::string file = "RIFF" + number(size + 60, 4) + "WAVEfmt " + number(40, 4) + number(0xFFFE, 2) +
                                 number(1, 2) + number(32000, 4) + number(32000 * bytes, 4) + number(bytes, 2) +
                                 number(8 * bytes, 2) + number(22, 2) + number(8 * bytes, 2) + number(4, 4) +
                                 number(tag, 2) + std::string("\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71", 14) + "data" +
                                 number(size, 4) + samples;
        ASSERT_TRUE(platform::WriteWholeFile(path, file));
    };
    write("m/a.wav", 1, 3, number(kStep, 3));
    write("m/b.wav", 3, 4, number(std::bit_cast<uint32_t>(2 * kStep / 8388608.0f), 4));
    PlayOnce(PlaybackMode::SingleFolder, 32000);
    EXPECT_EQ(songs_, (std::vector<int>{1, 2}));
}

TEST_F(Player, TrimsSilenceAndPassesOverWhatItCannotPlay) {
    KeepLog();
    std::vector<int32_t> samples(13 * 32000, 60000 << 8);  // below the threshold
    std::fill_n(samples.begin() + 2 * 32000, 32000, kStep << 8);
    const int32_t* const rows[] = {samples.data(), samples.data(), samples.data()};
    for (const auto& [name, channels, rate] : {std::tuple{"a", 3, 32000}, {"b", 1, 22050}, {"d", 2, 32000}}) {
        CWavRecorder file;
        ASSERT_TRUE(file.Open(std::string("m/") + name + ".wav", channels, rate) &&
                    file.Write(rows, std::ssize(samples)));
    }
    for (const char* name : {"m/c.mp3", "m/c.flac", "m/c.wav"})
        ASSERT_TRUE(platform::WriteWholeFile(name, std::string(5000, '\xFF')));
    PlayOnce(PlaybackMode::SingleFolder, 32000);
    ASSERT_NEAR(std::ssize(left_), 32000 + 512, 512);
    EXPECT_LT(std::max(left_.front(), left_.back()), 1000);
    ASSERT_EQ(player_->GetHistory().size(), 1u);
    EXPECT_TRUE(player_->GetHistory()[0].ends_with(": d"));
    const std::string log = ReadLog();
    EXPECT_NE(log.find("passes over m/b.wav"), std::string::npos) << log;
}

TEST_F(Player, ADamagedFileDoesNotHoldUpTheRandomChoice) {
    for (const int song : {1, 2}) WriteSong(std::to_string(song), song, 20);
    ASSERT_TRUE(platform::WriteWholeFile("m/A/3.mp3", "no music"));
    Make(PlaybackMode::RandomizeFolder).StartThread();
    EXPECT_GE(Hear(5).size(), 5u);
}

TEST_F(Player, ALostDiskIsNoticedBeforeAllItsSongsHaveFailed) {
    KeepLog();
    WriteSong("0", 1, 1);
    const std::string song = platform::ReadWholeFile("m/A/0.flac").value();
    for (int i = 1; i < 1000; ++i) {
        ASSERT_TRUE(platform::WriteWholeFile("m/A/" + std::to_string(i) + ".flac", song));
    }
    Make(PlaybackMode::RandomizeFolder).StartThread();
    Hear(1);
    ASSERT_TRUE(platform::RenameFile("m", "unmounted", false));
    platform::SetTickOffsetForTest(60'000);
    EXPECT_TRUE(ListenUntil([this] { return !player_->HasFolders(); }));
    ASSERT_TRUE(platform::RenameFile("unmounted", "m", false));
    EXPECT_TRUE(WaitUntil([this] { return player_->HasFolders(); }));
    platform::SetTickOffsetForTest(0);
    const std::string log = ReadLog();
    EXPECT_TRUE(log.find("has no music any more") != std::string::npos && log.find("passes over") == std::string::npos)
        << log;
}

TEST_F(Player, SongsThatAreReplacedOnTheDiskAreFoundAtOnce) {
    const auto remove = [](const std::string& name) { EXPECT_TRUE(platform::DeleteFile("m/A/" + name + ".flac")); };
    for (const int song : {1, 2}) WriteSong(std::to_string(song), song, 1);
    Make(PlaybackMode::RepeatFolder).StartThread();
    Hear(2);
    for (const char* const name : {"1", "2"}) remove(name);
    for (const int song : {3, 4}) WriteSong(std::to_string(song), song, 1);
    EXPECT_TRUE(ListenUntil([this] { return std::ranges::count(songs_, 4) > 0; }));

    for (const char* const name : {"3", "4"}) remove(name);
    EXPECT_TRUE(ListenUntil([this] { return !player_->HasFolders(); }));
    WriteSong("5", 5, 1);  // comes later
    EXPECT_TRUE(ListenUntil([this] { return std::ranges::count(songs_, 5) > 0; }));
    WriteSong("6", 6, 1);  // the copying goes on
    // A busy machine may take long to look, and then looks rarely.
    platform::SetTickOffsetForTest(90'000'000);
    EXPECT_TRUE(ListenUntil([this] { return std::ranges::count(songs_, 6) > 0; }));
    platform::SetTickOffsetForTest(0);
}

// As a file on a network drive does that is gone. The watchdog would end the process with its third report.
TEST_F(Player, AHangIsReportedAndEndsNothing) {
    WriteSong("1", 1, 1);
    isHeldUp_ = true;
    Make(PlaybackMode::RepeatFolder).StartThread();

    static std::atomic<int> reports{0};
    SetDebugPrintCallback([](const char* text, int) {
        if (std::string_view(text).find("thread CSimplePlayback::thread") != std::string_view::npos) ++reports;
    });
    CFreezeTerminate watchdog;
    watchdog.Start({});
    EXPECT_TRUE(WaitUntil([&, aheadMs = platform::TickMs{0}]() mutable {
        platform::SetTickOffsetForTest(aheadMs += 60'000);
        watchdog.Wake();
        return reports > 8;
    }));
    watchdog.Stop();
    platform::SetTickOffsetForTest(0);
    SetDebugPrintCallback(nullptr);
    isHeldUp_ = false;
}

TEST_F(Player, StationIdsFollowEverySecondLongSong) {
    for (const int song : {1, 3, 4}) WriteSong(std::to_string(song), song, 21);
    WriteSong("2", 2, 5);
    for (const int id : {8, 9}) WriteSong("Station IDs/" + std::to_string(id), id, 0.5);
    Make(PlaybackMode::RepeatFolder).SetStationIdFrequency(2);
    player_->StartThread();
    EXPECT_EQ(Hear(8), (std::vector{1, 2, 3, 8, 4, 1, 9, 2}));
}

TEST_F(Player, ASkipFadesAndLetsNoProgrammeThrough) {
    for (const int song : {1, 2, 3}) WriteSong(std::to_string(song), song, 100);
    Make(PlaybackMode::RepeatFile).SelectFile("M\\a\\2.flac");
    player_->StartThread();
    Hear(1);
    player_->Skip(-2);
    EXPECT_EQ(Hear(2), (std::vector{2, 3}));
    const auto gap = std::ranges::find(left_, 0);
    ASSERT_NE(gap, left_.end());
    EXPECT_LT(gap[-1], kStep / 100);
}

TEST_F(Player, FilesAreReplacedAndRemovedWhileTheyPlay) {
    WriteSong("1", 1, 100);
    Make(PlaybackMode::RepeatFolder).StartThread();
    Hear(1);
    player_->ReleaseFile("m/A/1.flac");
    WriteSong("1", 5, 20);  // half an upload
    WriteSong("2", 2, 100);
    player_->QueueFileAdded("m/A/2.flac");
    Hear(2);
    player_->Skip(1);
    const size_t heard = left_.size();
    EXPECT_TRUE(ListenUntil([&] { return left_.size() > heard + 60 * kRate && left_.back() != 0; }));

    WriteSong("1", 3, 100);
    player_->QueueFileAdded("m/A/1.flac");
    player_->QueueFileRemoved("m/A/2.flac");
    EXPECT_EQ(Hear(3), (std::vector{1, 2, 3}));

    player_->QueueFileAdded("log/x.flac");
    player_->QueueFileRemoved("m/A/1.flac");
    EXPECT_TRUE(WaitUntil([&] { return !player_->HasFolders(); }));
}

}  // namespace
