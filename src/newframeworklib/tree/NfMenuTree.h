#pragma once

#include <string>

class CNfObjectMgr_CoreDescriptorInterface;

// Every page of a tree with its controls, as a table for whoever writes a manual. Shows no password and no protected
// value.
std::string BuildMenuTreeCsv(CNfObjectMgr_CoreDescriptorInterface& tree);
