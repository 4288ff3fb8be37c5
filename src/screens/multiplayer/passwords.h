// The passwords that are typed in the menus. They are kept while the menus are built anew after a session.
#pragma once

#include <map>
#include <string>
#include <string_view>

class TypedPasswords {
  public:
    static constexpr std::string_view ownGame = "own game";  // in place of a server's address

    std::string shown;  // the text of the password input

    // Each server has a password of its own, and so has the game that is hosted here. None is shown for, or
    // sent to, another. A page that names a server or the own game calls this in every frame. A password that
    // is typed on another page belongs to the server that is named next. One that is typed before there is an
    // address belongs to the first server that is named.
    void ShowFor(std::string_view server);
    void KeepFor(std::string_view server);  // notes that the shown password has been used for that server

  private:
    std::string shownFor, lastSeen;
    std::map<std::string, std::string, std::less<>> known;
};

inline TypedPasswords typedPasswords;
