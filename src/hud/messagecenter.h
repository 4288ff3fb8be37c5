// The box in which the program tells the driver what happens, and the line in which he types his chat. What
// other rooms call to put something there is in onscreen.h.
#pragma once

#include <array>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hud/drawing/textbox.h"

struct MessageLine {
    static constexpr size_t longest = 159;
    static constexpr int32_t refreshed = 4;  // the `level` of a line that was repeated

    std::string text;
    std::string key;  // the whole message to which the line belongs
    uint32_t colour = 0;
    float time = 0;  // s for which the line stays live
    int32_t level = 0;
};

// A box over the whole width of the HUD area with the message font, and a backdrop of the HUD texture.
class MessageFontBox : public TextBox {
  public:
    void Release();

  protected:
    void Init(float lines, int screenParameter, int textureParameter, uint32_t backdropColor);
    void DrawBackground() const { DrawFlat(background); }
    // Measures by a copy of the widths, so that any thread may call it.
    int MessageCenterCharWidth(char character) const;
    float GetWidth(std::string_view text) const;  // pixels
    // Where the text of a box begins. The two parameters after the box's rectangle tell it.
    static PixelPoint GetTextStart(int box);

  private:
    OwnedTexture backgroundTexture;
    OwnedPolygon background;
    std::array<int, 256> glyphWidths{};  // pixels at scale 1
};

class MessageCenterTextBox : public MessageFontBox {
  public:
    static constexpr size_t capacity = 48;

    void Init();
    void Clear() { lines.clear(); }
    void AddMessage(std::string_view text, int32_t level);  // wrapped into lines
    void RemoveMessages(std::string_view keyText, bool contains);
    void ScrollBack();
    void Age();   // once a frame; also copies what `Draw` shows
    void Draw();  // needs no lock

    struct Row {
        std::string text;
        uint32_t colour = 0;
    };
    std::span<const Row> GetRows() const { return {rows.data(), rowCount}; }  // drawn from the bottom up

    const std::vector<MessageLine>& GetLines() const { return lines; }  // the newest first
    int CountVisibleLines() const;                                      // at most 4

  private:
    void AddLine(std::string_view text, std::string_view message, int32_t level);
    bool RefreshDuplicate(std::string_view message);
    void FillRows();
    std::vector<std::string_view> Wrap(std::string_view text, int limit) const;

    std::vector<MessageLine> lines;
    size_t historyOffset = 0;  // newest lines that are scrolled out of view
    bool showing = false;

    std::array<Row, capacity> rows;
    size_t rowCount = 0;
};

class ChatInputBox : public MessageFontBox {
  public:
    bool active = false;

    void Init();
    void SetText(std::string_view typed);  // the last character is the cursor, which blinks
    const std::string& GetText() const { return text; }
    void Draw(std::string_view line);

  private:
    std::string text;
};

struct MessageCenter {
    std::mutex lock;  // messages also come from the simulation thread
    MessageCenterTextBox messages;
    ChatInputBox chat;
    OwnedFont font;
    bool initialised = false;
};

inline MessageCenter messageCenter;

void InitMessageCenter();
void ReinitMessageCenter();  // after the layout has changed; the lines stay
void ReleaseMessageCenter();
void DrawMessageCenter();
void ShowMessageHistory();
[[nodiscard]] float GetMessageCenterHeight();  // a fraction of the HUD area's
[[nodiscard]] uint32_t MessageColourForLevel(int32_t level);

[[nodiscard]] std::string FormatChatPrefix(std::string_view sender);
[[nodiscard]] std::string FormatChatLine(std::string_view message, std::string_view sender);  // "" for ""
