#pragma once

#include <string>
#include <vector>

class CNfTcpClient;
struct CNfProductInfo;

// A line for the operator about how connecting goes.
struct CNfTcpStatusReport {
    enum Kind : int { Append, Replace };

    Kind kind = Append;
    std::string text;
    bool isError = false;
    int line = -1;  // the one to replace
};

// The owner of a client. It is called on the threads of the link, so it must hand over to its window's thread and never
// wait for that.
class CNfTcpClient_callback {
public:
    virtual ~CNfTcpClient_callback() = default;

    // Answers the number of a line that it appended, or -1 when it keeps no lines.
    virtual int OnStatusReport(CNfTcpClient&, const CNfTcpStatusReport&) { return -1; }
    // The tree is complete; from now on any thread may read it.
    virtual void OnTreeReady(CNfTcpClient&, const CNfProductInfo&) {}
    // The engine wants the front panel's settings for a backup, or has restored them.
    virtual bool OnCollectSettings(std::vector<std::string>& /*texts*/) { return false; }
    virtual void OnSettingsRequest() {}
    // The link has been measured and is up.
    virtual void OnConnected(CNfTcpClient&) {}

    // --- Idle: no program switches these on ---
    // Answers to the requests by name; the status is an NfTcpRequestStatus.
    virtual void OnGetAnswer(int /*status*/, int /*id*/, const std::string& /*key*/, const std::string& /*value*/) {}
    virtual void OnSetAnswer(int /*status*/, int /*id*/, const std::string& /*key*/) {}
};
