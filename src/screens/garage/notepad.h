// The notes of the player's setup: a text of many lines that is typed, selected and scrolled.
//
// Offset pairs 0 and 1 are the thumb's track, with the arrows above and below it. Selected text is in FONT2.
#pragma once

#include <vector>

#include "ui/basegizmo.h"

class Options_GarageNotepad : public Options_BaseGizmo {
  public:
    static constexpr char lineBreak = '\xFF';

    void Initialize() override;
    void OnPageEnter() override;
    void Draw() override;
    bool OnKeys(KeyCodes keys) override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void OnMouseMove() override;

    std::vector<std::string_view> GetLines() const;  // each with the blank or break that ends it
    int GetFirstLine() const { return firstLine; }

  private:
    enum Frame { atRest, upPressed, downPressed, thumb };
    enum class Press { none, text, up, down, thumb, track };

    // --- the lines ---
    int Measure(std::string_view part) const;
    size_t FindNextLineStart(size_t start) const;
    void Wrap();
    int CountLines() const { return int(lineStarts.size()); }
    std::string_view GetLine(int line) const;
    int GetCaretLine() const;
    size_t FindPosition(int line, int x) const;
    size_t FindPositionAtPointer() const;
    void DrawTextLine(int line, int y) const;

    // --- the keys ---
    void HandleKey(uint16_t key);
    void MoveCaretByLines(int count);
    bool EraseSelection();
    void Insert(char character);

    // --- the view ---
    int GetThumbRange() const;
    int GetThumbSize() const;
    void ScrollTo(int line);
    void MoveThumbTo(int position);
    void PageTowardsPointer();
    void KeepCaretVisible();
    bool IsRepeatDue(float interval);

    std::vector<size_t> lineStarts{0};
    size_t caret = 0, anchor = 0;  // the selection lies between them
    int firstLine = 0, visibleLines = 1, lineHeight = 1;
    int thumbPosition = 0, grabOffset = 0;
    Press press = Press::none;
    float repeatTimer = 0, blinkClock = 0;  // s
};
