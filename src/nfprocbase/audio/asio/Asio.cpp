#include "nfprocbase/audio/asio/Asio.h"

#include "nfaudioout/AlsaAudio.h"
#include "nfaudioout/simulated/SimulatedAudio.h"

CAsio::~CAsio() = default;

std::vector<std::string> CAsio::GetDriverNames() {
    return platform::ListSoundDrivers();
}

bool CAsio::LoadDriver(const std::string& name) {
    InstallAlsaAudio();
    InstallSimulatedAudio();
    driver_.reset();  // first, as both may be the same device
    driver_ = platform::CreateSoundDriver(name);
    return driver_ != nullptr;
}

bool CAsio::ASIOInit() {
    return driver_ && driver_->Init();
}

void CAsio::ASIOExit() {
    driver_.reset();
}

bool CAsio::ASIOStart() {
    return driver_ && driver_->Start();
}

void CAsio::ASIOStop() {
    if (driver_) driver_->Stop();
}

std::string CAsio::GetDriverTitle() const {
    return driver_ ? driver_->GetName() : "No ASIO Driver";
}

int CAsio::GetDriverVersion() const {
    return driver_ ? driver_->GetVersion() : 0;
}

std::string CAsio::GetDriverError() const {
    return driver_ ? driver_->GetErrorText() : "Not found";
}

std::pair<int, int> CAsio::ASIOGetChannels() const {
    return driver_ ? std::pair(driver_->GetInputCount(), driver_->GetOutputCount()) : std::pair(0, 0);
}

std::pair<int, int> CAsio::ASIOGetLatencies() const {
    return driver_ ? std::pair(driver_->GetInputLatency(), driver_->GetOutputLatency()) : std::pair(0, 0);
}

platform::SoundBufferSizes CAsio::ASIOGetBufferSize() const {
    return driver_ ? driver_->GetBufferSizes() : platform::SoundBufferSizes();
}

double CAsio::ASIOGetSampleRate() const {
    return driver_ ? driver_->GetSampleRate() : 0;
}

bool CAsio::ASIOSetSampleRate(double rate) {
    return driver_ && driver_->SetSampleRate(rate);
}

std::vector<platform::SoundClockSource> CAsio::ASIOGetClockSources() const {
    return driver_ ? driver_->GetClockSources() : std::vector<platform::SoundClockSource>();
}

bool CAsio::ASIOSetClockSource(int index) {
    return driver_ && driver_->SetClockSource(index);
}

platform::SoundChannelInfo CAsio::ASIOGetChannelInfo(bool isInput, int channel) const {
    return driver_ ? driver_->GetChannelInfo(isInput, channel) : platform::SoundChannelInfo{.name = "None"};
}

bool CAsio::ASIOCreateBuffers(std::span<platform::SoundBuffer> buffers, int frames,
                              platform::ISoundDriverCallback& callback) {
    return driver_ && driver_->CreateBuffers(buffers, frames, callback);
}

void CAsio::ASIODisposeBuffers() {
    if (driver_) driver_->DisposeBuffers();
}

void CAsio::ASIOOutputReady() {
    if (driver_) driver_->OutputReady();
}

bool CAsio::IsFreeRunning() const {
    return driver_ && driver_->IsFreeRunning();
}
