#include <cerrno>
#include <utility>

#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <gtest/gtest.h>

#include "platform/sound/AlsaLibrary.h"

namespace platform {
namespace {

// A card that has recorded nothing and whose state the test sets. Its descriptor is no open file, so poll returns at
// once with an error, as it does for a real card that has stopped.
class AlsaWait : public testing::Test {
protected:
    void SetUp() override {
        callbacks_.start = callbacks_.stop = [](snd_pcm_ioplug_t*) { return 0; };
        callbacks_.pointer = [](snd_pcm_ioplug_t*) -> snd_pcm_sframes_t { return 0; };
        card_.version = SND_PCM_IOPLUG_VERSION;
        card_.callback = &callbacks_;
        card_.poll_fd = 1 << 30;
        card_.poll_events = POLLIN;
        ASSERT_EQ(snd_pcm_ioplug_create(&card_, "card", SND_PCM_STREAM_CAPTURE, SND_PCM_NONBLOCK), 0);
        ASSERT_EQ(snd_pcm_ioplug_set_param_minmax(&card_, SND_PCM_IOPLUG_HW_PERIODS, 2, 4), 0);
        ASSERT_EQ(
            snd_pcm_set_params(card_.pcm, SND_PCM_FORMAT_S16_LE, SND_PCM_ACCESS_RW_INTERLEAVED, 2, 48000, 0, 40'000),
            0);
    }
    void TearDown() override {
        if (card_.pcm) snd_pcm_close(card_.pcm);
    }

    snd_pcm_ioplug_callback_t callbacks_{};
    snd_pcm_ioplug_t card_{};
};

// An answer of 0 would have the caller wait again, and so spin at real-time priority.
TEST_F(AlsaWait, TellsWhyACardHasStopped) {
    constexpr std::pair<snd_pcm_state_t, int> kCases[] = {{SND_PCM_STATE_RUNNING, 0},
                                                          {SND_PCM_STATE_XRUN, -EPIPE},
                                                          {SND_PCM_STATE_SUSPENDED, -ESTRPIPE},
                                                          {SND_PCM_STATE_DISCONNECTED, -ENODEV}};
    for (const auto& [state, answer] : kCases) {
        snd_pcm_ioplug_set_state(&card_, state);
        EXPECT_EQ(WaitForAlsaFrames(card_.pcm, 480, 100), answer) << snd_pcm_state_name(state);
    }
}

}  // namespace
}  // namespace platform
