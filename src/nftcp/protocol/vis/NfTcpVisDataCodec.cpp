#include "nftcp/protocol/vis/NfTcpVisDataCodec.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "newframeworklib/vis/data/NfSpectrumDescription.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"

namespace {

constexpr int kSteps[] = {7,     8,     9,     10,    11,    12,    13,    14,    16,    17,    19,   21,    23,
                          25,    28,    31,    34,    37,    41,    45,    50,    55,    60,    66,   73,    80,
                          88,    97,    107,   118,   130,   143,   157,   173,   190,   209,   230,  253,   279,
                          307,   337,   371,   408,   449,   494,   544,   598,   658,   724,   796,  876,   963,
                          1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,  2272,  2499,  2749, 3024,  3327,
                          3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845,  8630,  9493, 10442, 11487,
                          12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
constexpr int kStepIndexChanges[] = {-1, -1, -1, -1, 2, 4, 6, 8};
constexpr int kMaxStepIndex = 88, kKeyFrameStepIndex = 50, kSpectrumMinStepIndex = 20;
static_assert(std::size(kSteps) == kMaxStepIndex + 1);

constexpr int kSignBit = 8, kSizeBits = 7, kCodeBits = 0x0F;
constexpr int kMiddle = 32768;
constexpr size_t kStateBytesPerValue = 4;
constexpr int kMaxSkipFactor = 10000;

// One frame of so many is sent.
int ChooseSkipFactor(const std::string& options, const NfSpectrumDescription& spectrum) {
    constexpr float kKilobitsPerValue = 0.004F;
    const int fpsCap = GetOptionInt(options, "fps_cap", 0), kbpsCap = GetOptionInt(options, "kbps_cap", 0);
    const float excess = fpsCap > 0 ? spectrum.frameRate / static_cast<float>(fpsCap) : 0.0F;
    int skip = excess >= 1 ? static_cast<int>(std::min<float>(excess, kMaxSkipFactor)) : 1;
    if (GetOptionInt(options, "frameskip", 0) != 0) skip *= 2;
    const auto kbps = [&] {
        const float frameRate = spectrum.frameRate / static_cast<float>(skip);
        return std::trunc(frameRate * static_cast<float>(spectrum.binCount) * kKilobitsPerValue);
    };
    while (kbpsCap > 0 && kbps() > static_cast<float>(kbpsCap) && skip < kMaxSkipFactor) ++skip;
    return skip;
}

// The earlier value has the high half of a byte.
int GetCodeShift(size_t valueIndex) {
    return valueIndex % 2 == 0 ? 4 : 0;
}

}  // namespace

std::unique_ptr<CNfTcpVisDataCodec> CNfTcpVisDataCodec::Create(const CNfVisDataCodecConfig& config, CNfVisData& stream,
                                                               Role role) {
    if (config.kind != kNfVisDataAdpcm) return nullptr;
    return std::make_unique<CNfTcpVisDataCodec_ADPCM>(config, stream, role);
}

uint8_t CNfTcpVisDataCodec_ADPCM::Predictor::Quantise(uint16_t target) const {
    const int difference = target - kMiddle - value;
    const int size = std::min(std::abs(difference) * 4 / kSteps[stepIndex], kSizeBits);
    return static_cast<uint8_t>(size | (difference < 0 ? kSignBit : 0));
}

void CNfTcpVisDataCodec_ADPCM::Predictor::Follow(uint8_t code, int minStepIndex) {
    const int size = code & kSizeBits, change = size * kSteps[stepIndex] / 4;
    value = static_cast<int16_t>(std::clamp(value + (code & kSignBit ? -change : change), -kMiddle, kMiddle - 1));
    stepIndex = static_cast<int8_t>(std::clamp(stepIndex + kStepIndexChanges[size], minStepIndex, kMaxStepIndex));
}

CNfTcpVisDataCodec_ADPCM::CNfTcpVisDataCodec_ADPCM(const CNfVisDataCodecConfig& config, CNfVisData& stream, Role role)
    : predictors_(static_cast<size_t>(stream.GetConfig().dataLength / 2)) {
    if (stream.GetConfig().dataKind != kNfVisDataSpectrumKind) return;
    minStepIndex_ = kSpectrumMinStepIndex;
    std::optional<NfSpectrumDescription> spectrum = NfSpectrumDescription::Read(stream.GetDescriptor());
    if (!spectrum) return;
    skipFactor_ = ChooseSkipFactor(config.options, *spectrum);
    if (role == Role::Encoder || skipFactor_ <= 1) return;
    spectrum->effectiveFrameRate = spectrum->frameRate / static_cast<float>(skipFactor_);
    stream.SetDescriptor(spectrum->Write());
}

void CNfTcpVisDataCodec_ADPCM::Reset() {
    std::ranges::fill(predictors_, Predictor());
    isKeyFrameDue_ = true;
    accumulated_ = 0;
}

std::vector<uint16_t> CNfTcpVisDataCodec_ADPCM::ReadValues(Bytes frame) const {
    std::vector<uint16_t> values = NfTcpBytesToWords(frame);
    values.resize(predictors_.size());
    return values;
}

bool CNfTcpVisDataCodec_ADPCM::Accumulate(Bytes frame) {
    if (!IsSkipping()) return true;
    std::vector<uint16_t> values = ReadValues(frame);
    for (size_t i = 0; accumulated_ > 0 && i < values.size(); ++i) values[i] = std::max(values[i], peaks_[i]);
    peaks_ = std::move(values);
    accumulated_ = (accumulated_ + 1) % skipFactor_;
    return accumulated_ == 0;
}

void CNfTcpVisDataCodec_ADPCM::Encode(CSerialize& out, Bytes frame) {
    const bool isKeyFrame = std::exchange(isKeyFrameDue_, false);
    const std::vector<uint16_t> values = IsSkipping() && !isKeyFrame ? peaks_ : ReadValues(frame);
    if (isKeyFrame) {
        std::ranges::transform(values, predictors_.begin(), [](uint16_t value) {
            return Predictor{static_cast<int16_t>(value - kMiddle), kKeyFrameStepIndex};
        });
        return WriteState(out);
    }
    std::vector<uint8_t> codes(GetCodedSize());
    for (size_t i = 0; i < values.size(); ++i) {
        const uint8_t code = predictors_[i].Quantise(values[i]);
        predictors_[i].Follow(code, minStepIndex_);
        codes[i / 2] |= static_cast<uint8_t>(code << GetCodeShift(i));
    }
    NfAddBytes(out, NfTcpFrameTag::CodedData, codes);
}

void CNfTcpVisDataCodec_ADPCM::WriteState(CSerialize& out) const {
    CSerialize state;
    for (const Predictor& predictor : predictors_) NfAppendRaw(state, predictor.value, predictor.stepIndex, uint8_t{0});
    out.AddSerialize(NfTcpFrameTag::CodecState, state);
}

bool CNfTcpVisDataCodec_ADPCM::ReadState(Bytes bytes) {
    if (bytes.size() != predictors_.size() * kStateBytesPerValue) return false;
    for (Predictor& predictor : predictors_) {
        uint8_t stepIndex = 0, unused = 0;
        if (!NfTakeRaw(bytes, predictor.value, stepIndex, unused)) return false;
        predictor.stepIndex = static_cast<int8_t>(std::min<int>(stepIndex, kMaxStepIndex));
    }
    return true;
}

bool CNfTcpVisDataCodec_ADPCM::ReadCodes(Bytes bytes) {
    if (bytes.size() != GetCodedSize()) return false;
    for (size_t i = 0; i < predictors_.size(); ++i) {
        predictors_[i].Follow(static_cast<uint8_t>(bytes[i / 2] >> GetCodeShift(i) & kCodeBits), minStepIndex_);
    }
    return true;
}

bool CNfTcpVisDataCodec_ADPCM::Decode(int itemId, Bytes bytes) {
    const bool isTaken =
        itemId == NfTcpFrameTag::CodecState ? ReadState(bytes) : itemId == NfTcpFrameTag::CodedData && ReadCodes(bytes);
    if (!isTaken) return false;
    std::vector<uint16_t> values(predictors_.size());
    std::ranges::transform(predictors_, values.begin(),
                           [](const Predictor& predictor) { return static_cast<uint16_t>(predictor.value + kMiddle); });
    decoded_ = NfTcpWordsToBytes(values);
    return true;
}
