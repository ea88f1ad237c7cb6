#pragma once

namespace nfgui {

class CPlaceholders;
class CWindowContext;
class CWindowParameters;

// The rules that need no service: the window's own texts, and the password pages.
void AddStandardPlaceholders(CPlaceholders& placeholders, CWindowContext& context, CWindowParameters& own);

}  // namespace nfgui
