#pragma once

#include <vector>

#include "newframeworklib/choices/NfMultistring.h"

class CNfAudioSet;
class CNfParameter;
class CNfParameterCallback;
struct CVoDivAudioInitStruct;

// The parameter with which the operator chooses what a monitor output plays. Its values are numbers of sets.
class CNfAudioOutSelector {
public:
    explicit CNfAudioOutSelector(const CVoDivAudioInitStruct& config) : config_(config) {}

    void Declare(CNfParameterCallback& owner);
    void RefreshSources();
    void SelectDefaultSource();

    CNfParameter* GetParameter() const { return selector_; }
    CNfAudioSet* GetChosenSet() const;  // null when the value is no choice

private:
    std::vector<CNfParameterMultistringItem> FillSources() const;
    bool IsOffered(const CNfAudioSet& set) const;
    CStringAbbr TitleOf(const CNfAudioSet& set) const;
    int FindInitialSource(const std::vector<CNfParameterMultistringItem>& choices) const;  // -1: none

    const CVoDivAudioInitStruct& config_;
    CNfParameter* selector_ = nullptr;  // of the tree
};
