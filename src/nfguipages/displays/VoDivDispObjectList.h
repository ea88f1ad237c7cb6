#pragma once

#include <functional>
#include <memory>
#include <vector>

class CNfVis;

namespace nfgui {

class CVoDivDispObject;

// Serves vis objects that the program draws by itself (eNfVis_LocalCustom); null for one that is not its own.
using DisplayFactory = std::function<std::unique_ptr<CVoDivDispObject>(CNfVis&)>;

// The display objects of one display area, a slot for each display. GUI thread only.
class CVoDivDispObjectList {
public:
    CVoDivDispObjectList();
    ~CVoDivDispObjectList();

    static std::unique_ptr<CVoDivDispObject> CreateForVis(CNfVis& vis);  // a blank display for an unknown kind

    void Resize(int count);
    int GetCount() const { return static_cast<int>(objects_.size()); }
    CVoDivDispObject* GetAt(int index) const;  // null for an empty slot and out of range
    // The slot's object if it shows that vis, else a new one in its place. Null empties the slot.
    CVoDivDispObject* SetAt(int index, CNfVis* vis);
    void DestroyAll();
    void RedrawAll(bool present);

    // --- Idle: no program switches these on ---
    static void RegisterDisplayFactory(DisplayFactory factory);  // they are asked in this order

private:
    std::vector<std::unique_ptr<CVoDivDispObject>> objects_;
};

}  // namespace nfgui
