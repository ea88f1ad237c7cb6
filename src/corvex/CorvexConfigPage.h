#pragma once

class CNfBuilder;
class CNfParameterCallback;

// The engine's own page of the configuration tree. Its values are read once, at the start (GetCfgInt, GetCfgString).
void DeclareCorvexConfigPage(CNfBuilder& config, CNfParameterCallback& owner);
