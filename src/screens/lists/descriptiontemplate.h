// The base of the description panels: wrapped text that is only read, and is made anew when its subject
// changes.
//
// CAPTION1 may name a template in the UI folder, in which "<tag>" stands for a value. Text after the last
// line break is not shown. A line with "OK!" in it shows a tick in place of its first four characters, one
// with "ERROR!" a cross in place of seven.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "ui/widgets/scrollingselect.h"

class Options_GenericScrollableText : public Options_ScrollingSelect {
  public:
    void Initialize() override;
    void Update() override;

    virtual std::string FillText() { return {}; }      // the whole text, where there is no template
    virtual std::string GetSourceKey() { return {}; }  // another key means another subject
    virtual std::string ExpandTag(std::string_view /*tag*/) { return {}; }
    virtual bool IsTag(std::string_view /*tag*/) { return true; }  // false also drops the text before it

    void LoadTextFile();
    std::string ExpandText();
    void FillLines(std::string_view text);
    void ForgetSource() { sourceKey.clear(); }  // the next update makes the text anew

    uint32_t textColour = fontColour;

  private:
    std::string sourceKey;
    std::optional<std::string> fileText;
};
