// The XML text of the results while it is being put together. Both threads add to it.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

class ResultsDocument {
  public:
    void Open(std::string_view head);  // drops what was there
    bool IsOpen() const;
    // The whole text; none when it was not open, or holds no session.
    [[nodiscard]] std::optional<std::string> Close();

    // A session's element: the opening, the stream's entries, then the drivers. Each step does nothing unless
    // the one before was taken.
    void BeginSession(int32_t number, std::string_view opening);
    void AddEntry(std::string_view line);
    [[nodiscard]] std::optional<int32_t> EndStream();  // gives the session's number
    void EndSession(std::string_view drivers);
    void DropSession();  // in place of that: takes it out again

    int32_t GetLastSession() const;

  private:
    enum class Stage { closed, betweenSessions, stream, drivers };
    mutable std::mutex lock;
    Stage stage = Stage::closed;
    int32_t session = -1;
    bool holdsSession = false;
    std::string text;
    size_t sessionStart = 0;  // in the text
};

// The lines of the document. Texts are escaped.
class XmlLines {
  public:
    std::string text;

    [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...);
    void Add(const char* element, std::string_view value);
    void Add(const char* element, int32_t value);
    void Add(const char* element, float value, int decimals);
};

class VehicleSlot;
// `rank` by the best lap, from 1.
void WriteDriverRecord(XmlLines& lines, const VehicleSlot& slot, int rank);
