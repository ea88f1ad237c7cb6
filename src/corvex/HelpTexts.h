#pragma once

class CNfBuilder;

// Gives a tree the texts of data/help/engine, when everything has been declared. A parameter that has no help id gets
// the text that is named like its key; an audio set that of "pp_" and its key.
void AddHelpTexts(CNfBuilder& tree);

// Gives the configuration tree those of data/help/configuration.txt, at any time before it is finalised. The GUI finds
// a parameter's text by its key there, unless the file assigns another.
void AddConfigHelpTexts(CNfBuilder& config);
