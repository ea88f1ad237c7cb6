#pragma once

#include <string>

#include "newframeworklib/tree/NfParameterTable.h"

// Idle: pages that the appliance's card has not, of those that QM424Capabilities tells of.
namespace serialcommdev {

void DeclareMetadata(CNfTableDeclarer registers);

// Bypasses of the rate converters, the video's delay, and the audio of DVB-ASI programmes.
void DeclareVariantPages(CNfBuilder& tree, CNfTableDeclarer registers, const std::string& videoName);
void DeclareVariantFan(CNfTableDeclarer registers);  // on the current page

}  // namespace serialcommdev
