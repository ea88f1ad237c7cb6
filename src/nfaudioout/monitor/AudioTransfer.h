#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "glisseo/mixing/ChannelRows.h"
#include "nfcommonlib/audio/resamplers/FifoResampler.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Carries blocks from the thread that produces an audio set to a thread that plays them, in the cheapest way that the
// two allow. The playing side chooses anew with every block. Neither side waits or allocates; what cannot be played is
// silence.
class CAudioTransfer {
public:
    enum class Mode {
        None,      // nothing has come from the source yet
        Direct,    // one thread, equal blocks: no delay
        Fifo,      // one clock
        Resampler  // two clocks, or two rates
    };

    struct Setup {
        std::string name;
        int channels = 2;
        int rate = 48000;  // Hz, of the playing side
        int maxBlockFrames = 2048;
        int fifoFrames = 24000;
        bool hasOneClock = false;  // other threads follow the playing side's clock, so a FIFO will do
        bool isComposite = false;
        int resamplerLatency = 4096, resamplerCapacity = 32768;  // frames
    };
    struct Report {
        Mode mode;
        int framesIn, framesOut;  // of the last blocks
        int overruns, underruns;  // of the FIFO, since the mode or the source changed
    };

    void Init(const Setup& setup);
    // Any thread but audio threads.
    void Forget();                 // the source has gone
    void Restart(int sourceRate);  // and the next one has this rate

    void Put(const int32_t* const* rows, int frames);  // the producer; a longer block than the maximum is cut
    void Get(int32_t* const* rows, int frames);        // the player

    // An output that rests does not ask for blocks, and would keep its last mode.
    Report GetReport() const {
        return {framesIn_ == 0 ? Mode::None : mode_.load(), framesIn_, framesOut_, overruns_, underruns_};
    }
    void GetResamplerTexts(CStringAbbr& status, CStringAbbr& ratio);

private:
    Mode ChooseMode(uint32_t thread, int frames) const;
    void EmptyFifo();
    void PutFifo(const int32_t* const* rows, int frames);
    bool GetDirect(int32_t* const* rows, int frames);
    bool GetFifo(int32_t* const* rows, int frames);
    bool GetResampled(int32_t* const* rows, int frames);

    Setup setup_;
    std::atomic<Mode> mode_{Mode::None};
    std::atomic<uint32_t> producer_{0}, player_{0};  // threads
    std::atomic<int> framesIn_{0}, framesOut_{0};
    std::atomic<int> overruns_{0}, underruns_{0};
    std::atomic<bool> isNewSource_{false}, isRateForeign_{false};

    // Touched only by a thread that is both producer and player.
    std::optional<CChannelRows> direct_;
    bool hasDirectBlock_ = false;

    CMultiFifo fifo_;
    std::atomic<bool> wantsHeadStart_{false};
    bool isPrimed_ = false;  // this and the next are the player's
    int primedFramesIn_ = 0;

    // All locks are held while it is set up; each side only tries its own.
    CFifoResampler resampler_;
    std::mutex setUpLock_;  // for those who are no audio thread
    CSimpleCritSec feedLock_{"CNfAudioOut::mutexResamplerFeed"}, getLock_{"CNfAudioOut::mutexResamplerGet"};
};
