#pragma once

inline constexpr int kMaxBlockFrames = 2048;  // of programme; the sound device refuses longer blocks
