#pragma once

namespace serialcommdev {

inline constexpr char kCardMode[] = "115200,n,8,1";   // unless a setting says otherwise
inline constexpr char kProcessorCardPort[] = "COM3";  // for programs that have no settings

}  // namespace serialcommdev
