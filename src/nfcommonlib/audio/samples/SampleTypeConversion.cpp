#include "nfcommonlib/audio/samples/SampleTypeConversion.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

template <SampleType kType>
struct Format;

// Storage, width of the value in bits (0 for floats) and the factor that makes it of a float.
template <class T, int kWidthBits>
struct IntegerFormat {
    using Storage = T;
    static constexpr int kBits = kWidthBits;
    static constexpr int64_t kMax = (int64_t{1} << (kWidthBits - 1)) - 1;
    static constexpr int64_t kMin = -kMax - 1;
};
template <class T>
struct FloatFormat {
    using Storage = T;
    static constexpr int kBits = 0;
};

template <>
struct Format<SampleType::Int16> : IntegerFormat<int16_t, 16> {};
template <>
struct Format<SampleType::Int16In32> : IntegerFormat<int32_t, 16> {};
template <>
struct Format<SampleType::Int24In32> : IntegerFormat<int32_t, 24> {};
template <>
struct Format<SampleType::Int32> : IntegerFormat<int32_t, 32> {};
template <>
struct Format<SampleType::Float32> : FloatFormat<float> {};
template <>
struct Format<SampleType::Float64> : FloatFormat<double> {};
template <>
struct Format<SampleType::UInt8> : IntegerFormat<uint8_t, 8> {};

constexpr int kUInt8Zero = 127;

template <SampleType kTo>
using StorageOf = typename Format<kTo>::Storage;

// Truncates and keeps the low bits of the target, as a shift of an integer does. Values beyond 64 bits, and those that
// are no number, give 0.
template <class Storage>
Storage TruncateTo(double value) {
    const bool fits = value > -9.2e18 && value < 9.2e18;
    return static_cast<Storage>(fits ? static_cast<int64_t>(value) : 0);
}

template <SampleType kFrom, SampleType kTo>
StorageOf<kTo> ConvertInteger(StorageOf<kFrom> stored) {
    using From = Format<kFrom>;
    using To = Format<kTo>;
    constexpr bool kFromByte = kFrom == SampleType::UInt8;
    const int32_t value = kFromByte ? stored - kUInt8Zero : stored;
    if constexpr (To::kBits == 0) {
        using Float = StorageOf<kTo>;
        return static_cast<Float>(value) * (Float{1} / static_cast<Float>(int64_t{1} << (From::kBits - 1)));
    } else if constexpr (kTo == SampleType::UInt8) {
        return static_cast<uint8_t>(std::clamp((value >> (From::kBits - 8)) + kUInt8Zero, 0, 255));
    } else if constexpr (kFromByte) {
        // 255 stands for one step more than the nominal range has.
        return static_cast<StorageOf<kTo>>(std::min(static_cast<int64_t>(value) << (To::kBits - 8), To::kMax));
    } else if constexpr (To::kBits >= From::kBits) {
        return static_cast<StorageOf<kTo>>(static_cast<int64_t>(value) << (To::kBits - From::kBits));
    } else {
        return static_cast<StorageOf<kTo>>(value >> (From::kBits - To::kBits));
    }
}

template <SampleType kFrom, SampleType kTo>
StorageOf<kTo> ConvertFloat(StorageOf<kFrom> value, bool clip) {
    constexpr bool kSingle = kFrom == SampleType::Float32;
    if constexpr (Format<kTo>::kBits == 0) {
        return static_cast<StorageOf<kTo>>(value);
    } else if constexpr (kTo == SampleType::UInt8) {
        // Clipped floats round towards the zero of 127, all others down, as 8-bit files have always been written here.
        const double scaled = kSingle && clip ? std::trunc(value * 127.0) + 127.0 : (value + 1.0) * 127.0;
        return static_cast<uint8_t>(std::clamp(scaled, 0.0, 255.0));
    } else if constexpr (kTo == SampleType::Int32 && kSingle) {
        return TruncateTo<int32_t>(std::min(value * 2147483648.0, 2147483647.0));
    } else {
        return TruncateTo<StorageOf<kTo>>(value * static_cast<double>(Format<kTo>::kMax));
    }
}

template <SampleType kFrom, SampleType kTo>
StorageOf<kTo> ConvertOne(StorageOf<kFrom> value, bool clip) {
    if constexpr (kFrom == kTo && Format<kTo>::kBits != 0) {
        return value;
    } else if constexpr (Format<kFrom>::kBits == 0) {
        return ConvertFloat<kFrom, kTo>(value, clip);
    } else {
        return ConvertInteger<kFrom, kTo>(value);
    }
}

// The value that a sample beyond the source's range becomes; inside it the usual rules hold.
template <SampleType kTo>
StorageOf<kTo> Extreme(bool high) {
    if constexpr (Format<kTo>::kBits == 0) {
        return high ? StorageOf<kTo>{1} : StorageOf<kTo>{-1};
    } else if constexpr (kTo == SampleType::UInt8) {
        return high ? 255 : 0;
    } else {
        return static_cast<StorageOf<kTo>>(high ? Format<kTo>::kMax : Format<kTo>::kMin);
    }
}

template <SampleType kFrom>
constexpr bool kCanClip = kFrom == SampleType::Int16In32 || kFrom == SampleType::Int24In32 || Format<kFrom>::kBits == 0;

template <SampleType kFrom, SampleType kTo>
void ConvertRun(const void* source, int sourceStride, void* dest, int destStride, bool clip, int count) {
    const auto* from = static_cast<const StorageOf<kFrom>*>(source);
    auto* to = static_cast<StorageOf<kTo>*>(dest);
    const auto run = [=](auto convert) {
        if (sourceStride == 1 && destStride == 1) {
            for (int i = 0; i < count; ++i) to[i] = convert(from[i]);
        } else {
            for (int64_t i = 0; i < count; ++i) to[i * destStride] = convert(from[i * sourceStride]);
        }
    };
    if constexpr (kCanClip<kFrom>) {
        if (clip) {
            run([](StorageOf<kFrom> value) {
                if constexpr (Format<kFrom>::kBits == 0) {
                    if (!(value >= -1)) return Extreme<kTo>(false);  // also what is no number
                    if (value > 1) return Extreme<kTo>(true);
                } else {
                    if (value < Format<kFrom>::kMin) return Extreme<kTo>(false);
                    if (value > Format<kFrom>::kMax) return Extreme<kTo>(true);
                }
                return ConvertOne<kFrom, kTo>(value, true);
            });
            return;
        }
    }
    run([](StorageOf<kFrom> value) { return ConvertOne<kFrom, kTo>(value, false); });
}

using Run = void (*)(const void*, int, void*, int, bool, int);

constexpr int kTypeCount = 7;

template <SampleType kFrom, int... kTo>
constexpr std::array<Run, kTypeCount> MakeRow(std::integer_sequence<int, kTo...>) {
    return {ConvertRun<kFrom, static_cast<SampleType>(kTo + 1)>...};
}
template <int... kFrom>
constexpr std::array<std::array<Run, kTypeCount>, kTypeCount> MakeTable(std::integer_sequence<int, kFrom...> types) {
    return {MakeRow<static_cast<SampleType>(kFrom + 1)>(types)...};
}
constexpr auto kRuns = MakeTable(std::make_integer_sequence<int, kTypeCount>{});

bool IsKnown(SampleType type) {
    return type >= SampleType::Int16 && type <= SampleType::UInt8;
}

}  // namespace

void CSampleTypeConversion::Convert(const void* source, int sourceStride, SampleType sourceType, void* dest,
                                    int destStride, SampleType destType, bool clip, int count) {
    if (!IsKnown(sourceType) || !IsKnown(destType)) return;
    kRuns[static_cast<int>(sourceType) - 1][static_cast<int>(destType) - 1](source, sourceStride, dest, destStride,
                                                                            clip, count);
}

int CSampleTypeConversion::GetSampleSize(SampleType type) {
    constexpr int kSizes[kTypeCount] = {2, 4, 4, 4, 4, 8, 1};
    return IsKnown(type) ? kSizes[static_cast<int>(type) - 1] : 0;
}

void* CSampleTypeConversion::GetSamplePointer(void* interleaved, SampleType type, int channelCount, int frame,
                                              int channel) {
    const int64_t sample = int64_t{channelCount} * frame + channel;
    return static_cast<std::byte*>(interleaved) + sample * GetSampleSize(type);
}

const void* CSampleTypeConversion::GetSamplePointer(const void* interleaved, SampleType type, int channelCount,
                                                    int frame, int channel) {
    const int64_t sample = int64_t{channelCount} * frame + channel;
    return static_cast<const std::byte*>(interleaved) + sample * GetSampleSize(type);
}
