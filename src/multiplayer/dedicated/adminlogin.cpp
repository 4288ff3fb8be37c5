#include "multiplayer/dedicated/adminlogin.h"

#include "game/settings/mpfile.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/adminorder.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/playertable.h"
#include "net/netinterface.h"
#include "racecontrol/field.h"

namespace {

enum AdminLevel : uint8_t { noAdmin, regularAdmin, superAdministrator };

// Tells a player which rights he has. An administrator's node is trusted, since his "/batch" sends a line in
// each step.
void SendLevel(int node, AdminLevel level) {
    netComm->net->SetTrusted(node, level != noAdmin);
    netComm->SendEvent(MakeNetEvent(EventCategory::other, OtherEvent::AdminStatus, AdminStatus{level}),
                       SendKind::urgent, node);
}

void Announce(ControlMessage::Administration news, int toNode, const std::string& name = {}) {
    netComm->chat->SendControlMessage({ControlMessage::administration, news, name}, toNode, false);
}

// Takes the same time whatever part of the typed password is right, so that nobody can guess it piece by
// piece.
bool Matches(std::string_view typed, const std::string& password) {
    size_t differences = typed.size() ^ password.size();
    for (size_t i = 0; i < typed.size() && !password.empty(); ++i)
        differences |= uint8_t(typed[i] ^ password[i % password.size()]);
    return differences == 0 && !password.empty();
}

}  // namespace

bool Administrators::IsAnyPasswordSet() {
    return !mpFile->adminPassword.current.empty() || !mpFile->superAdminPassword.current.empty();
}

void Administrators::AdminLogin(int node, std::string_view rest) {
    if (!IsAnyPasswordSet()) return Announce(ControlMessage::noAdminPassword, node);
    const auto player = netComm->players->GetPlayerInfoOfNode(node);
    if (!player) return;

    constexpr int mostGuesses = 10;
    int& wrong = wrongPasswords[size_t(node)];
    if (wrong >= mostGuesses) return;
    const bool isRegular = Matches(SkipSeparator(rest), mpFile->adminPassword);
    const bool isSuper = !isRegular && Matches(SkipSeparator(rest), mpFile->superAdminPassword);
    wrong = isRegular || isSuper ? 0 : wrong + 1;

    if (isRegular) {
        if (IsRegular(node) || !admins.push_back(node)) return;
        if (superAdmin == node) superAdmin = noNode;
        Announce(ControlMessage::becameAdmin, noNode, player->info.name);
        SendLevel(node, regularAdmin);
    } else if (isSuper) {
        if (superAdmin != noNode) return;
        TakeRights(node);
        superAdmin = node;
        SendLevel(node, superAdministrator);
    } else {  // a player who has mistyped the password waits for an answer
        if (IsRegular(node)) Announce(ControlMessage::noLongerAdmin, noNode, player->info.name);
        TakeRights(node);
        SendLevel(node, noAdmin);
    }
}

void Administrators::SetAdminPassword(int node, std::string_view rest) {
    if (node != superAdmin || rest.empty()) return;
    mpFile->adminPassword.Set(SkipSeparator(rest));
    if (node != noNode) Announce(ControlMessage::adminPasswordReset, node);
    for (const int admin : std::exchange(admins, {})) SendLevel(admin, noAdmin);
}

void Administrators::ForgetNode(int node) {
    TakeRights(node);
    wrongPasswords[size_t(node)] = 0;
}

void Administrators::TakeRights(int node) {
    if (superAdmin == node) superAdmin = noNode;
    admins.erase_if([node](int admin) { return admin == node; });
}
