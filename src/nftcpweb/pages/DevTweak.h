#pragma once

#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "nftcpweb/NfHttpRequest.h"

// Values that a developer tries out from a browser ("/devtweak?gain=7") before they deserve a parameter:
//
//     const int gain = CDevTweak::GetInstance().GetInt("gain", 3);
//
// A value exists from its first fetch on; what was changed on the page is kept in a file. Any thread but audio threads.
class CDevTweak final : public CNfHttpCustomHandler {
public:
    explicit CDevTweak(std::string path) : path_(std::move(path)) {}
    static CDevTweak& GetInstance();  // "PROGRAM_devtweak.ini" beside the program; installed, in the home folder

    int GetInt(const std::string& name, int defaultValue);
    float GetReal(const std::string& name, float defaultValue);
    std::string GetText(const std::string& name, const std::string& defaultText);
    // The variable is the default. True when it was changed.
    bool Update(const std::string& name, int& value) { return Change(value, GetInt(name, value)); }
    bool Update(const std::string& name, float& value) { return Change(value, GetReal(name, value)); }
    bool Update(const std::string& name, std::string& text) { return Change(text, GetText(name, text)); }
    int GetCount();

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;

private:
    template <class Value>
    static bool Change(Value& variable, const Value& value) {
        return std::exchange(variable, value) != value;
    }
    bool Set(const std::string& name, const std::string& text);

    const std::string path_;
    std::mutex lock_;
    std::map<std::string, std::string> values_;
};
