// The base of the vehicles' and the tracks' tree, which is filled by paths.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "screens/lists/foldingtree.h"

// A tree that is filled leaf by leaf, each with the path of its headers: "Cars, Open".
class Options_PathTreeScrollBox : public Options_TreeScrollBox {
  public:
    int OnMousePress() override;
    virtual void Clear();

    const Row* GetSelectedLeaf() const;

  protected:
    virtual void OnLeafSelected(const Row& leaf) = 0;  // called when a leaf was clicked
    virtual void OnHeaderPressed(int) {}               // called when a header was opened or closed

    int AddHeaders(std::string_view path);  // adds the missing ones; returns the depth below them
    // -1 when there is no such leaf.
    int FindLeaf(bool (*equal)(std::string_view, std::string_view), std::string_view data) const;
    void Reveal(int index);  // selects the row, opens the headers above it and scrolls to it

  private:
    std::vector<std::string> lastPath;
};
