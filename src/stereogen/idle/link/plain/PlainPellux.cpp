#include "stereogen/idle/link/plain/PlainPellux.h"

#include <algorithm>
#include <charconv>
#include <random>
#include <stdexcept>
#include <string>
#include <utility>

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/framework/QuillonExternalCallbacks.h"

namespace {

constexpr int kQueuedPackets = 512;  // eight blocks
constexpr double kPilotHz = 19000;
constexpr uint32_t kErrorMessage = 4;

}  // namespace

PlainPellux::PlainPellux(QuillonExternalCallbacks* callbacks, uint64_t affinity)
    : callbacks_(callbacks), affinity_(affinity), queue_(kQueuedPackets * sizeof(PartsPacket)) {
    queue_.SetFrameBytes(sizeof(PartsPacket));
    next_.source = std::random_device()();
}

PlainPellux::~PlainPellux() {
    stop_ = true;
    wake_.Set();
    thread_.Join();
}

void PlainPellux::initialize() {
    if (!socket_.Open(platform::CSocket::Kind::Udp) || !thread_.Start("PlainPellux::thread", [this] { run(); })) {
        throw std::runtime_error("no socket or thread for the link");
    }
}

void PlainPellux::setInternalSetting(InternalSettings::IntegerSetting setting, int32_t value) {
    if (setting == InternalSettings::IntegerSetting::kCompositeRate) next_.rate = static_cast<uint32_t>(value);
}

int PlainPellux::addDestination(std::string_view host, std::string_view port, std::string_view, bool) {
    Destination destination{host};
    std::from_chars(port.begin(), port.end(), destination.port);
    const auto free = std::find(destinations_.begin(), destinations_.end(), Destination());
    if (destination.port == 0 || free == destinations_.end()) return -1;
    *free = destination;
    handover_.Publish(destinations_);
    return static_cast<int>(free - destinations_.begin());
}

void PlainPellux::removeDestination(int handle) {
    destinations_.at(handle) = {};
    handover_.Publish(destinations_);
}

// A packet that finds no room still counts, so that receivers see the gap.
bool PlainPellux::feedDemodulatedAudio(const Parts& parts) {
    bool all_queued = true;
    for (int first = 0; first < parts.count; first += next_.count) {
        next_.count = std::min(PartsPacket::kMostSamples, parts.count - first);
        next_.pilot_phase = static_cast<float>(parts.pilot_phase + first * kPilotHz / next_.rate);
        next_.pilot_level = parts.pilot_level;
        for (int i = 0, k = first; i < next_.count; ++i, ++k) {
            next_.samples[i] = {parts.left[k], parts.right[k], parts.rds[k], parts.quadrature[k]};
        }
        all_queued &= queue_.Put(&next_, sizeof(next_)) > 0;
        ++next_.sequence;
        next_.timestamp += static_cast<uint32_t>(next_.count);
    }
    wake_.Set();
    return all_queued;
}

void PlainPellux::run() {
    uint64_t applied = 0;
    KeepAffinity(applied, affinity_);
    for (bool last_round = false; !last_round;) {
        wake_.Wait();
        last_round = stop_;
        for (PartsPacket packet; queue_.Get(&packet, sizeof(packet));) {
            if (handover_.Refresh()) resolve(handover_.Front());
            send(packet);
        }
    }
}

// A name is looked up once, when its destination is added.
void PlainPellux::resolve(const Destinations& wanted) {
    for (size_t i = 0; i < peers_.size(); ++i) {
        if (peers_[i].destination == wanted[i]) continue;
        peers_[i] = {wanted[i]};
        if (wanted[i].port == 0) continue;
        const std::vector<uint32_t> addresses = platform::ResolveHost(wanted[i].host.c_str());
        if (addresses.empty()) {
            report(wanted[i], "host not found");
        } else {
            peers_[i].address = {addresses.front(), wanted[i].port};
        }
    }
}

void PlainPellux::send(const PartsPacket& packet) {
    PartsPacket::Bytes bytes;
    const std::span<const uint8_t> datagram = packet.Write(bytes);
    for (Peer& peer : peers_) {
        if (peer.address.port == 0 || socket_.SendTo(datagram, peer.address) >= 0) continue;
        if (!std::exchange(peer.has_failed, true)) report(peer.destination, "sending failed");
    }
}

void PlainPellux::report(const Destination& destination, const char* problem) const {
    if (!callbacks_) return;
    const std::string text = std::string("Composite to ") + destination.host.c_str() + ":" +
                             std::to_string(destination.port) + ": " + problem;
    callbacks_->OnLogMessage(kErrorMessage, text.c_str());
}
