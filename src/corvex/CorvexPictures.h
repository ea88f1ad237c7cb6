#pragma once

class CNfModelHoldings;

// Gives the tree the product's pictures, which the build draws from data/skins/product.py: for the windows of the GUI,
// the tab of a browser and the device lists of consoles.
void AddProductPictures(CNfModelHoldings& tree);
