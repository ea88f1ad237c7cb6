#pragma once

#include <string>

class CNfObjectMgr;
class CNfParameter;
struct CNfHttpRequest;

namespace snmplink {

class CAgentFeed;

// The web page on which traps are sent by hand, to see whether the station's monitoring gets them.
class CTestPage {
public:
    struct Setup {
        CNfObjectMgr& tree;
        CAgentFeed& feed;
        CNfParameter& testMode;
        const CNfParameter* enable;  // null: snmpd is set up by somebody else
        std::string urlPrefix, extraText;
    };

    explicit CTestPage(Setup setup) : setup_(std::move(setup)) {}

    void Answer(CNfHttpRequest& request, const std::string& rest) const;  // rest: what follows the prefix in the path

private:
    std::string BuildContent(const CNfHttpRequest& request, const std::string& rest) const;
    std::string ExplainMissingAgent() const;  // empty when one is there
    std::string SendTestValue(const std::string& order) const;
    std::string BuildLinks(const CNfParameter& parameter) const;

    const Setup setup_;
};

}  // namespace snmplink
