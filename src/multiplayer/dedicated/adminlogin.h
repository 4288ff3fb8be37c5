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

    // AdminLogin and SetAdminPassword take what follows the command. A wrong password logs the player out,
    // and after some of them he is no longer heard.
    void AdminLogin(int node, std::string_view rest);
    void SetAdminPassword(int node, std::string_view rest);
    void SetAdminPasswordAsServer(std::string_view rest) { SetAdminPassword(superAdmin, rest); }
    void ForgetNode(int node);  // called when the node has left

  private:
    bool IsRegular(int node) const { return std::ranges::count(admins, node) > 0; }
    void TakeRights(int node);

    int superAdmin = noNode;
    BoundedList<int, 3> admins;
    std::array<int, maxNodes> wrongPasswords{};  // since the last right one
};
