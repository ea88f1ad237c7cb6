#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"

// A page of the gallery is one file in pages/, which lists itself:
//
//     void Fill(CSheet& sheet) {
//         auto params = sheet.Place<CPushButtonParams>("Locked");
//         params.locked = true;
//         sheet.Add<CPushButton>().Create(params);
//     }
//     const CPageEntry kEntry(10, "Buttons", Fill);
namespace gallery {

using namespace nfgui;

// Hands out labelled cells in rows and owns what a page puts into them. A new one is filled for every page, size and
// skin. Notifications are printed, and shown in the title bar.
class CSheet : public CWindowMessageCallback {
public:
    static constexpr Size kUsualCell = {150, 36};

    CSheet(CVirtualWindowManager& manager, const Rect& area, std::function<void(const std::string&)> report);
    ~CSheet() override;

    // The next cell, with its size at 96 dpi; a width or height of 0 takes what is left.
    Rect NextCell(const std::string& label, Size size = kUsualCell);
    void NewRow();

    // A creation record for the next cell, with the label as its text.
    template <class Params>
    Params Place(const std::string& label, Size size = kUsualCell) {
        Params params;
        params.manager = &manager_;
        params.notifyTarget = this;
        params.rect = NextCell(label, size);
        params.text = label;
        return params;
    }

    // Any object, kept as long as the sheet; the last one added goes first.
    template <class T, class... Arguments>
    T& Add(Arguments&&... arguments) {
        auto object = std::make_unique<T>(std::forward<Arguments>(arguments)...);
        T& added = *object;
        objects_.emplace_back(std::move(object));
        return added;
    }

    using Handler = std::function<void(CControlNotify&)>;
    void OnNotify(const CWindowMessageCallback& control, Handler handler) { handlers_[&control] = std::move(handler); }
    void Report(const std::string& text) const { report_(text); }

    CVirtualWindowManager& GetManager() const { return manager_; }
    const CSkinBase& GetSkin() const { return *manager_.GetSkin(); }

private:
    bool OnControlNotify(CControlNotify& notify) override;

    CVirtualWindowManager& manager_;
    const Rect area_;
    const std::function<void(const std::string&)> report_;
    Point next_;
    int rowBottom_;
    std::vector<std::shared_ptr<void>> objects_;
    std::map<const CWindowMessageCallback*, Handler> handlers_;
};

class CPageEntry {
public:
    CPageEntry(int order, const char* pageTitle, void (*fillSheet)(CSheet&)) : title(pageTitle), fill(fillSheet) {
        GetAll().emplace(order, this);
    }
    static std::multimap<int, const CPageEntry*>& GetAll();

    const char* const title;
    void (*const fill)(CSheet&);
};

}  // namespace gallery
