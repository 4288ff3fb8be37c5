// The passwords that are typed in the menus. They outlive these, which are made anew after each session.
#pragma once

#include <map>
#include <string>
#include <string_view>

class TypedPasswords {
  public:
    static constexpr std::string_view ownGame = "own game";  // in place of a server's address

    std::string shown;  // in the input

    // Each server's password is its own, and so is that of the game that is hosted here: none is shown for,
    // or sent to, another. A page that names a server, or has the own game's name, calls this in every frame.
    // What is typed on another page belongs to the one that is named next, and what is typed before there is
    // an address to the first one.
    void ShowFor(std::string_view server);
    void KeepFor(std::string_view server);  // what is shown has been used there, whoever was named last

  private:
    std::string shownFor, lastSeen;
    std::map<std::string, std::string, std::less<>> known;
};

inline TypedPasswords typedPasswords;
