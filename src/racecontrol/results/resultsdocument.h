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
    // Gives the whole text; none when the document was not open, or holds no session.
    [[nodiscard]] std::optional<std::string> Close();

    // A session is written with `BeginSession`, `AddEntry` for each entry of its stream, `EndStream` and
    // `EndSession`. Each of them does nothing unless the one before was called.
    void BeginSession(int32_t number, std::string_view opening);
    void AddEntry(std::string_view line);
    [[nodiscard]] std::optional<int32_t> EndStream();  // gives the session's number
    void EndSession(std::string_view drivers);
    void DropSession();  // instead of `EndSession`: takes the session out

    int32_t GetLastSession() const;

  private:
    enum class Stage { closed, betweenSessions, stream, drivers };
    mutable std::mutex lock;
    Stage stage = Stage::closed;
    int32_t session = -1;
    bool holdsSession = false;
    std::string text;
    size_t sessionStart = 0;  // where the last session begins in `text`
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
// `rank` is the driver's place by the best lap, from 1.
void WriteDriverRecord(XmlLines& lines, const VehicleSlot& slot, int rank);
