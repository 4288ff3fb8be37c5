// Which of a dedicated server's clients have logged in as administrators.
#pragma once

#include <string_view>

#include "foundation/boundedlist.h"
#include "net/nettypes.h"

class Administrators {
  public:
    [[nodiscard]] bool ArePresent() const { return superAdmin != noNode || !admins.empty(); }
    [[nodiscard]] bool IsAdmin(int node) const { return IsSuperAdmin(node) || IsRegular(node); }
    [[nodiscard]] bool IsSuperAdmin(int node) const { return node != noNode && node == superAdmin; }
    [[nodiscard]] static bool IsAnyPasswordSet();

    // Both take what follows the command. A wrong password logs out.
    void AdminLogin(int node, std::string_view rest);
    void SetAdminPassword(int node, std::string_view rest);
    void SetAdminPasswordAsServer(std::string_view rest) { SetAdminPassword(superAdmin, rest); }
    void ForgetNode(int node);

  private:
    bool IsRegular(int node) const { return std::ranges::count(admins, node) > 0; }

    int superAdmin = noNode;
    BoundedList<int, 3> admins;
};
