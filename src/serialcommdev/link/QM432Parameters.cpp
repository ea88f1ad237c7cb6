#include "serialcommdev/link/QM432Parameters.h"

#include <array>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace serialcommdev {
namespace {

constexpr std::array kNumberWidths = {1, 1, 1, 2, 2, 4, 4};  // bytes, by type
constexpr int kRecordLengthBytes = 4;

Bytes BeginRecord(int category, int parameter, int type, int valueBytes) {
    DebugPrintf("432 debug print:\ncategory=%i\nparameter=%i\ntype=%i\nlength=%i\n", category, parameter, type,
                valueBytes);
    Bytes record{static_cast<uint8_t>(category), static_cast<uint8_t>(parameter), static_cast<uint8_t>(type)};
    AppendBigEndian(record, static_cast<uint32_t>(valueBytes + kRecordLengthBytes), kRecordLengthBytes);
    return record;
}

}  // namespace

CQM432_SetParameter CQM432_SetParameter::Set(int category, int parameter, int type, int32_t value) {
    if (type < 0 || type >= std::ssize(kNumberWidths)) return {};
    const int width = kNumberWidths[static_cast<size_t>(type)];
    Bytes record = BeginRecord(category, parameter, type, width);
    DebugPrintf("*((int *) value)=%x\n", value);
    AppendBigEndian(record, static_cast<uint32_t>(value), width);
    return {record};
}

CQM432_SetParameter CQM432_SetParameter::Set(int category, int parameter, std::string_view text) {
    Bytes record = BeginRecord(category, parameter, kTextType, static_cast<int>(text.size() + 1));
    record.insert(record.end(), text.begin(), text.end());
    record.push_back(0);
    return {record};
}

void CQM432_SetParameterHandler::Add(const CQM432_SetParameter& parameter) {
    if (parameter.record.empty()) return;
    payload_.insert(payload_.end(), parameter.record.begin(), parameter.record.end());
    ++count_;
}

}  // namespace serialcommdev
