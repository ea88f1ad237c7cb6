#pragma once

// FFT plans that were measured on this machine halve the cost of the long transforms. They lie in the user's data
// folder; without them the engine runs on estimated ones.

bool LoadFftPlans();  // before the first transform is set up; false when there are none that fit this machine

// "Corvex -measure_fft_plans": takes some seconds, best on an idle machine, and none when the plans are there already.
[[nodiscard]] bool MeasureFftPlansOnce();
