#pragma once

#include <string>

class CNfObjectMgr_CoreDescriptorInterface;

// Every page of a tree with its controls, as a table for whoever writes a manual. Shows no password and no protected
// value, and addresses that may hold a login only when told so.
std::string BuildMenuTreeCsv(CNfObjectMgr_CoreDescriptorInterface& tree, bool showsLogins = true);
