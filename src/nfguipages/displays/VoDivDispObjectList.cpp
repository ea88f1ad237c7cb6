#include "nfguipages/displays/VoDivDispObjectList.h"

#include <algorithm>

#include "newframeworklib/vis/NfVis.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfguipages/displays/views/VoDivBlankDisplay.h"
#include "nfguipages/displays/views/VoDivGraph.h"
#include "nfguipages/displays/views/VoDivMeters.h"
#include "nfguipages/displays/views/analysers/VoDivOscilloscope.h"
#include "nfguipages/displays/views/analysers/VoDivPpSpectrum.h"
#include "nfguipages/displays/views/analysers/VoDivRTA.h"
#include "nfguipages/displays/views/data_spectrum/VoDivDataSpectrum.h"

namespace nfgui {
namespace {

template <class Display>
std::unique_ptr<CVoDivDispObject> Make() {
    return std::make_unique<Display>();
}

constexpr struct {
    int visKind;
    std::unique_ptr<CVoDivDispObject> (*make)();
} kKinds[] = {
    {eNfVis_Meters, Make<CVoDivMeters>}, {eNfVis_Oscilloscope, Make<CVoDivOscilloscope>},
    {eNfVis_RTA, Make<CVoDivRTA>},       {eNfVis_PpSpectrum, Make<CVoDivPpSpectrum>},
    {eNfVis_Graph, Make<CVoDivGraph>},   {eNfVis_DataSpectrum, Make<CVoDivDataSpectrum>},
};

std::vector<DisplayFactory>& GetFactories() {
    static CNeverDestroyed<std::vector<DisplayFactory>> factories;
    return factories.Get();
}

}  // namespace

CVoDivDispObjectList::CVoDivDispObjectList() = default;

CVoDivDispObjectList::~CVoDivDispObjectList() {
    DestroyAll();
}

void CVoDivDispObjectList::RegisterDisplayFactory(DisplayFactory factory) {
    GetFactories().push_back(std::move(factory));
}

std::unique_ptr<CVoDivDispObject> CVoDivDispObjectList::CreateForVis(CNfVis& vis) {
    for (const auto& kind : kKinds) {
        if (kind.visKind == vis.GetKind()) return kind.make();
    }
    if (vis.GetKind() == eNfVis_LocalCustom) {
        for (const DisplayFactory& factory : GetFactories()) {
            if (auto display = factory(vis)) return display;
        }
    }
    return Make<CVoDivBlankDisplay>();
}

void CVoDivDispObjectList::Resize(int count) {
    for (int slot = count; slot < GetCount(); ++slot) SetAt(slot, nullptr);
    objects_.resize(static_cast<size_t>(std::max(count, 0)));
}

CVoDivDispObject* CVoDivDispObjectList::GetAt(int index) const {
    return index >= 0 && index < GetCount() ? objects_[static_cast<size_t>(index)].get() : nullptr;
}

CVoDivDispObject* CVoDivDispObjectList::SetAt(int index, CNfVis* vis) {
    if (index < 0 || index >= GetCount()) return nullptr;
    std::unique_ptr<CVoDivDispObject>& object = objects_[static_cast<size_t>(index)];
    if (object && vis && object->GetPlacement().vis == vis) return object.get();
    if (object) object->Detach();
    object.reset();
    if (vis) object = CreateForVis(*vis);
    return object.get();
}

void CVoDivDispObjectList::DestroyAll() {
    for (int slot = 0; slot < GetCount(); ++slot) SetAt(slot, nullptr);
}

void CVoDivDispObjectList::RedrawAll(bool present) {
    for (const auto& object : objects_) {
        if (object) object->Tick(present);
    }
}

}  // namespace nfgui
