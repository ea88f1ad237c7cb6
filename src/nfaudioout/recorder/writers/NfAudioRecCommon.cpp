#include "nfaudioout/recorder/writers/NfAudioRecCommon.h"

#include <algorithm>
#include <mutex>

#include "newframeworklib/audio/NfAudioSet.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace {

constexpr int kSampleBytes = sizeof(int32_t);
constexpr int kSettleMs = 100;               // at the start, in which nothing ends a pause
constexpr int64_t kMaxQueueBytes = 1 << 28;  // whatever rate and channels the source claims

std::string FindFreeName(const std::string& path, const char* extension) {
    std::string name = path + extension;
    for (int number = 2; platform::GetFileInfo(name); ++number) {
        name = FormatString("%s (%i)%s", path.c_str(), number, extension);
    }
    return name;
}

int64_t FramesOf(int ms, int sampleRate) {
    return int64_t{sampleRate} * ms / 1000;
}

}  // namespace

bool CNfAudioRecCommon::Start(const CNfAudioRecStartParams& params) {
    params_ = params;
    group = traits_.channelGroup;
    if (params.source) TakeSourceFormat();
    Fail(params_.channels > 0 && params_.sampleRate > 0 ? Prepare() : Fault::Encoder);
    if (!IsStopped()) BeginFile(params.path);
    if (IsStopped()) return false;

    const int64_t queueBytes = FramesOf(params.bufferMs, params_.sampleRate) * kSampleBytes;
    fifo_.CreateUnnamed(params_.channels, static_cast<int>(std::min(queueBytes, kMaxQueueBytes / params_.channels)));
    samples_.resize(static_cast<size_t>(params_.channels) * traits_.blockFrames);
    for (size_t first = 0; first < samples_.size(); first += traits_.blockFrames) block_.push_back(&samples_[first]);
    gain_.SetHighPrecision(params_.samples24);
    gain_.SetDither(CDitheredVolumeControl::Dither::Random);
    gain_.SetGainDb(params.gainDb);
    delay_.SetSizeAndDelay(traits_.delayFrames, params_.channels);
    delayedFrames_ = -(traits_.delayFrames + traits_.shapeDelayFrames);
    ConnectToAudioSet(params.source);
    return true;
}

void CNfAudioRecCommon::TakeSourceFormat() {
    const CNfAudioChannel* const first = params_.source->GetChannel(group, 0);
    params_.channels = params_.source->GetChannelCount(group);
    params_.sampleRate = first ? first->GetRate() : 0;
    params_.samples24 = params_.source->Is24Bit();
}

void CNfAudioRecCommon::Stop() {
    Disconnect();
    while (CanWrite() && (GetQueuedFrames() > 0 || delayedFrames_ < takenFrames_)) ProcessBlock();
    EndFile(true);
}

// --- The queue -------------------------------------------------------------------------------------------------------

void CNfAudioRecCommon::OnAudio(const int32_t* const* buffers, int channels, int frames) {
    PushAudio(buffers, channels, frames);
}

void CNfAudioRecCommon::PushAudio(const int32_t* const* channels, int channelCount, int frames) {
    if (IsStopped() || channelCount != fifo_.GetChannels()) return;
    if (fifo_.GetFreeSpace() < frames * kSampleBytes) return Fail(Fault::Overrun);
    fifo_.PutSamples(channels, frames * kSampleBytes, false);
    if (params_.thread && GetQueuedFrames() >= traits_.blockFrames) params_.thread->Wake();
}

int CNfAudioRecCommon::GetQueuedFrames() const {
    return fifo_.GetFill() / kSampleBytes;
}

// Any thread.
void CNfAudioRecCommon::Fail(Fault fault) {
    Fault none = Fault::None;
    if (fault != none && fault_.compare_exchange_strong(none, fault) && params_.thread) params_.thread->Wake();
}

// --- Blocks ----------------------------------------------------------------------------------------------------------

// What was queued before an overrun is good audio all the same.
bool CNfAudioRecCommon::CanWrite() const {
    return !fileName_.empty() && !fileFailed_;
}

// Only what waits now, so that the caller has its turn also when the disk is hardly faster than the audio.
void CNfAudioRecCommon::Process() {
    for (int blocks = GetQueuedFrames() / traits_.blockFrames; blocks > 0 && CanWrite(); --blocks) {
        if (params_.thread && !params_.thread->IsRunning()) return;
        ProcessBlock();
    }
}

// At the end of a recording, silence fills the block up and drives the rest out of the delay.
void CNfAudioRecCommon::ProcessBlock() {
    const int frames = traits_.blockFrames, taken = std::min(frames, GetQueuedFrames());
    if (taken < frames) std::ranges::fill(samples_, 0);
    if (taken > 0) fifo_.GetSamples(block_.data(), taken * kSampleBytes, false);
    takenFrames_ += taken;

    gain_.Process(block_.data(), params_.channels, frames);
    isPaused_ = IsPaused();
    Shape(block_.data(), frames);
    delay_.ProcessInPlace(block_.data(), frames);
    if (!isPaused_) WriteBlock();
    delayedFrames_ += frames;
}

// Listens also while the pause is switched off, so that switching it on finds the time running.
bool CNfAudioRecCommon::IsPaused() {
    const bool isAudible = IsAudible(block_.data(), traits_.blockFrames);
    const int64_t holdFrames = FramesOf(params_.voxDelayMs, params_.sampleRate);
    if (isAudible && takenFrames_ > FramesOf(kSettleMs, params_.sampleRate)) framesUntilPause_ = holdFrames;
    const bool isPaused = params_.voxDelayMs > 0 && framesUntilPause_ == 0;
    framesUntilPause_ = std::max<int64_t>(framesUntilPause_ - traits_.blockFrames, 0);
    return isPaused;
}

// Without the silence that stood in the delay before the audio and that follows it.
void CNfAudioRecCommon::WriteBlock() {
    const int64_t begin = std::max<int64_t>(-delayedFrames_, 0);
    const int64_t end = std::min<int64_t>(takenFrames_ - delayedFrames_, traits_.blockFrames);
    if (begin >= end) return;
    std::vector<const int32_t*> channels;
    for (const int32_t* const channel : block_) channels.push_back(channel + begin);
    const Fault fault = Write(channels.data(), static_cast<int>(end - begin));
    fileFailed_ = fault != Fault::None;
    if (fileFailed_) return Fail(fault);
    fileFrames_ += end - begin;
    allFrames_ += end - begin;
}

// --- Files -----------------------------------------------------------------------------------------------------------

void CNfAudioRecCommon::NewFile(const std::string& path) {
    if (IsStopped()) return;
    EndFile(false);
    BeginFile(path);
}

void CNfAudioRecCommon::BeginFile(const std::string& path) {
    static std::mutex nameLock;  // recorders of one name start in the same instant
    const std::lock_guard guard(nameLock);
    fileName_ = FindFreeName(path, traits_.extension);
    fileFrames_ = 0;
    const Fault fault = OpenFile(fileName_);
    fileFailed_ = fault != Fault::None;
    Fail(fault);
}

void CNfAudioRecCommon::EndFile(bool isLast) {
    if (fileName_.empty()) return;
    Fail(CloseFile(isLast));
    if (fileFrames_ == 0) {
        (void)platform::DeleteFile(fileName_);
    } else if (platform::CFile file; isLast && file.Open(fileName_, platform::CFile::Mode::Read)) {
        (void)file.Flush();  // the medium may be pulled next
    }
    fileName_.clear();
}

CStringAbbr CNfAudioRecCommon::GetStatusText() const {
    switch (fault_) {
        case Fault::Overrun:
            return MakeTitle(
                "Buffer Overrun! Recording media too slow.|Buffer Overrun!\nRecording media too slow.|"
                "Buffer Overrun! Media too slow.|Buffer Overrun!\nMedia too slow.|Buffer Overrun!|Buffer\nOverrun!|"
                "Buf Overrun!");
        case Fault::Write:
            return MakeTitle("Error Writing|Error\nWriting|Error");
        case Fault::SizeLimit:
            return MakeTitle("File Size Limit Reached|File Size\nLimit Reached|Size Limit Reached|Limit Reached");
        case Fault::Multichannel:
            return MakeTitle("MP3 does not support multichannel");
        case Fault::CannotOpen:
            return MakeTitle("Can't open file");
        case Fault::Encoder:
            return MakeTitle("Error opening encoder");
        case Fault::RateChanged:  // the next file is about to begin
            return MakeTitle("Starting...");
        case Fault::None:
            break;
    }
    if (takenFrames_ == 0) return MakeTitle("Starting...");
    const auto seconds = static_cast<int>((traits_.timeRunsOn ? allFrames_ : fileFrames_) / params_.sampleRate);
    CStringAbbr text = MakeTitle(isPaused_ ? "Paused: |Paused:\n|Pau: |P: " : "Recording: |Recording:\n|Rec: |R: ");
    text.AppendToAll(FormatString("%02i:%02i:%02i", seconds / 3600, seconds / 60 % 60, seconds % 60));
    return text;
}
