#pragma once

class CNfCoreDescriptor;
class CNfObjectMgr;
class CNfObjectServer;
class CNfParameter;
class CNfParameterCallback;
class CNfParameterList;
class CNfPresetManager;
class CSerialize;
class CStringAbbr;
struct CNfProductInfo;
struct CNfTitle;

// The forms in which the two ends of the remote link exchange the tree. NfWrite clears out and writes the run; NfRead
// answers false for damaged data and leaves an object that existed before as it was. Numbers: NfTags.h.

void NfWrite(CSerialize& out, const CStringAbbr& text);
void NfWrite(CSerialize& out, const CNfTitle& title);  // readable as a CStringAbbr too
void NfWrite(CSerialize& out, const CNfProductInfo& info);
void NfWrite(CSerialize& out, const CNfPresetManager& manager);
void NfWrite(CSerialize& out, const CNfCoreDescriptor& descriptor);
[[nodiscard]] bool NfRead(const void* bytes, int size, CStringAbbr& text);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfTitle& title);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfProductInfo& info);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfPresetManager& manager);
// Into the descriptor that the tree has for this core; null when it has none. Parameters and preset managers come
// first.
[[nodiscard]] CNfCoreDescriptor* NfReadCore(const void* bytes, int size, CNfObjectServer& tree);

// A parameter with everything a client shows. Level: the access level that it is written for (0 on a client).
void NfWriteParameter(CSerialize& out, const CNfParameter& parameter, int level);
// For a parameter that exists already (source: who sent it) owner, watchers and links stay, and everyone is told; an
// other index is refused. valuesOnly takes nothing but the value: what an engine accepts from a client.
[[nodiscard]] bool NfReadParameter(const void* bytes, int size, CNfParameter& parameter, CNfParameterCallback* source,
                                   bool valuesOnly = false);
// Turns the indexes that were read into links, grey conditions and members. Call when all parameters are there.
void NfResolveReferences(CNfParameter& parameter, CNfObjectMgr& tree);

// The values that go with a request to load or save a preset: one item that is added to a run.
void NfWriteParameterValues(CSerialize& out, const CNfParameterList& list);
// Reads from the content of that item which parameters are meant. Their values stay as they are: clients send their
// changes first, and what else differs in their copy has just been changed by somebody else.
[[nodiscard]] bool NfReadParameterValues(const void* bytes, int size, CNfObjectMgr* tree, CNfParameterList& list);
