// The translations of the texts that the program shows, from GAME.DIC.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"

class GameDictionary : public GameComponent {
  public:
    GameDictionary();  // from then on `TranslateText` looks in this dictionary
    ~GameDictionary();

    // Replaces the table; false, the table unchanged, when the file cannot be read.
    [[nodiscard]] bool Load(std::string_view fileName);
    bool IsEmpty() const { return entries.empty(); }
    [[nodiscard]] std::optional<std::string_view> Translate(std::string_view text) const;

  private:
    struct Entry {
        std::string text, translation;
    };
    std::vector<Entry> entries;  // sorted by text
};
inline GameDictionary* gameDictionary = nullptr;
