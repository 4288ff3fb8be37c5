// What the header of a replay file and its folder say about it. The list of replays fills it.
#pragma once

#include "screens/lists/descriptiontemplate.h"

class SmartFile;

class Options_ReplayDescription : public Options_GenericScrollableText {
  public:
    void Describe(std::string_view file);  // nothing changes when it cannot be opened

  private:
    void AddLine(std::string_view label, const std::string& value);
    void DescribeHeader(SmartFile& file);
    void DescribeFolderEntry(std::string_view file);
};
