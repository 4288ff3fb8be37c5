// The base of the vehicles' and the tracks' tree, which is filled by paths.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "screens/lists/foldingtree.h"

// Is filled leaf by leaf, each with the path of its headers: "Cars, Open".
class Options_PathTreeScrollBox : public Options_TreeScrollBox {
  public:
    int OnMousePress() override;
    virtual void Clear();

    const Row* GetSelectedLeaf() const;

  protected:
    virtual void OnLeafSelected(const Row& leaf) = 0;  // by a click
    virtual void OnHeaderPressed(int) {}               // it has just opened or closed

    int AddHeaders(std::string_view path);  // those that the last path lacked; gives the depth below them
    int FindLeaf(bool (*equal)(std::string_view, std::string_view), std::string_view data) const;  // or -1
    void Reveal(int index);  // selects the row, opens the headers above it and scrolls to it

  private:
    std::vector<std::string> lastPath;
};
