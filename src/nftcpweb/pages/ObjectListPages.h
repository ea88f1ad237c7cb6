#pragma once

#include "nftcpweb/NfHttpRequest.h"

class CNfObjectServer;

// What a tree holds besides values: "/listvis", "/listaudiosets", and its menus as "/menutree.csv".
class CObjectListPages final : public CNfHttpCustomHandler {
public:
    explicit CObjectListPages(CNfObjectServer& tree) : tree_(tree) {}

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;

private:
    void BuildVisList(CNfHttpRequest& request) const;
    void BuildPatchPointList(CNfHttpRequest& request) const;

    CNfObjectServer& tree_;
};
