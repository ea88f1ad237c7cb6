#include "glisseo/filters/NewBiquad.h"

void CNewBiquad::Load(const BiquadRow* denominators, const BiquadRow* numerators, double gain, int order) {
    sectionGain_ = cascade_.Load(denominators, numerators, order);
    SetGain(gain);
}
