#pragma once

#include <optional>
#include <string>
#include <vector>

#include "flashferry/windows/StatusForms.h"

namespace flashferry {

struct Request {
    std::string programPath;  // its profiles lie beside it
    std::string hexPath;      // with one, it is uploaded without a question
    std::string profilePath;  // with one, no other is offered

    std::string GetDefaultProfile() const;
    std::string GetProfileFolder() const;  // ends with "/"
};

Target MakeTarget(const std::string& profilePath);

// Flashferry's own window: which file, which device, and what is known of both.
class TMainForm : public CForm {
public:
    explicit TMainForm(Request request);
    ~TMainForm() override { Destroy(); }

    Result Run();  // until it is closed, or the request's file is uploaded

private:
    struct Choice {
        std::string text;
        int value;
    };

    void ReadRegistry();
    void SaveRegistry() const;
    void ListProfiles();
    void LoadProfile(const std::string& path);
    void ShowControls();
    void ShowChoices(const char* name, const std::vector<Choice>& choices, int selected);
    void ShowChecks();
    std::string GetProfileName();

    void Browse();
    void TakeFile(const std::string& path);
    bool ReadHexFile();
    std::optional<DeviceType> DetectDevice();
    Result ProgramChip();
    void ScanNetwork();

    bool OnItemNotify(const nfgui::CPageLayoutItemNotify& from) override;
    void OnClick(const std::string& name);
    void OnChoice(const std::string& name);
    void OnEscape() override {}
    bool IsInteractive() const { return request_.hexPath.empty() && request_.profilePath.empty(); }

    const Request request_;
    Target target_;
    HexImage image_;
    std::string imagePath_;  // empty while no sound file is loaded
    std::string profilePath_, lastFolder_;
    std::vector<std::string> profiles_;  // the first is the default one
    bool isBusy_ = false;
    TLogForm log_{[this] { ShowChecks(); }};
};

}  // namespace flashferry
