#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/files/ExclusiveDevice.h"

// Devices of the processing-pipeline driver. The engine holds them open so that nobody else takes them; a computer
// without the driver has none, and nothing is missing then.
struct PipelineInterfaceClass {
    uint32_t data1;
    uint16_t data2, data3;
    std::array<uint8_t, 8> data4;
};

inline constexpr PipelineInterfaceClass kPipelineClasses[] = {
    {0x6c1f7a10, 0x52d3, 0x4b0e, {0x9a, 0x41, 0x0d, 0x7e, 0x35, 0xc8, 0x11, 0x01}},
    {0x6c1f7a10, 0x52d3, 0x4b0e, {0x9a, 0x41, 0x0d, 0x7e, 0x35, 0xc8, 0x11, 0x02}},
};

std::string FormatGuidText(const PipelineInterfaceClass& interfaceClass);
platform::CExclusiveDevice OpenPipelineDevice(const PipelineInterfaceClass& interfaceClass);  // closed when absent
