#include "multiplayer/dedicated/frontend.h"

#include "foundation/text.h"
#include "multiplayer/dedicated/dedicatedserver.h"

using platform::Dialog;

NoticePage::NoticePage(std::string_view caption, std::string_view notice)
    : ServerPage(caption, 400, 60, [this] {
          if (dialog.modal) dialog.state = Dialog::hidden;
      }) {
    Add(Control::label, notice, {20, 19, 370, rowHeight});
}

NoticePage& NoticePage::AddAnswer(std::string_view answer, Action action) {
    dialog.modal = true;
    dialog.height = 100;
    AddButton(answer, {298 - 100 * answers++, 62, 90, buttonHeight}, [this, action] {
        dialog.state = Dialog::hidden;
        if (action) action();
    });
    return *this;
}

void NoticePage::SetText(std::string_view notice) { dialog.controls.front().text = TranslateText(notice); }

ServerFrontEnd::Pages::Pages(DedicatedServer& server)
    : profile(server),
      vehicles(server),
      status(server),
      events(server),
      options(server),
      weather(server),
      closing("", "Closing OXA Dedicated Server..."),
      exitQuestion("Exit Confirmation", "Are you sure you want to exit?"),
      warning("Warning", "") {
    exitQuestion.AddAnswer("No").AddAnswer("Yes", [&] { server.RequestExit(); });
    warning.AddAnswer("OK");
}

ServerFrontEnd::ServerFrontEnd(DedicatedServer& owner, bool wantsWindows)
    : server(owner), initNotice("", "Initializing OXA Dedicated Server...") {
    if (wantsWindows) windows = platform::DialogWindows::Open();
    ShowPage(initNotice);
    UpdateWindows();
}

void ServerFrontEnd::CreatePages() {
    pages = std::make_unique<Pages>(server);
    pages->profile.Init();
}

void ServerFrontEnd::InitPagesOfMod() {
    pages->vehicles.Init();
    server.ReadConfig();
    pages->events.Init();
    pages->options.Init();
}

void ServerFrontEnd::ShowPage(ServerPage& page, bool minimised) {
    if (shown) shown->dialog.state = Dialog::hidden;
    shown = &page;
    page.dialog.state = minimised ? Dialog::minimised : Dialog::shown;
}

void ServerFrontEnd::GoOnTo(ServerPage& page) {
    page.Init();
    ShowPage(page);
}

void ServerFrontEnd::LoadTrack() {
    pages->options.loadButton->enabled = false;
    ShowPage(pages->status, !server.HasStarted());
    server.PostCommand({DedicatedCommand::loadTrack});
}

void ServerFrontEnd::AskToExit() { pages->exitQuestion.dialog.state = Dialog::shown; }

void ServerFrontEnd::Warn(std::string_view text) {
    pages->warning.SetText(text);
    pages->warning.dialog.state = Dialog::shown;
}

std::vector<ServerPage*> ServerFrontEnd::ListPages() {
    if (!pages) return {&initNotice};
    return {&initNotice,    &pages->closing, &pages->profile, &pages->vehicles,     &pages->status,
            &pages->events, &pages->options, &pages->weather, &pages->exitQuestion, &pages->warning};
}

void ServerFrontEnd::HandleInput() {
    if (!windows) return;
    const std::vector<platform::DialogEvent> events = windows->TakeEvents();
    for (const platform::DialogEvent& event : events) ListPages()[size_t(event.dialog)]->Handle(event);
    if (!events.empty()) UpdateWindows();
}

void ServerFrontEnd::Refresh(bool force) {
    constexpr double interval = 0.1;  // s
    if (!force && sinceRefresh.GetElapsed() < interval) return;
    sinceRefresh.Start();
    pages->status.RefreshStatus();
    pages->status.RefreshButtons();
    pages->events.RefreshButtons();
    if (server.HasStarted())
        pages->options.loadButton->enabled = server.GetState() == DedicatedServer::running;
    UpdateWindows();
}

void ServerFrontEnd::UpdateWindows() {
    if (!windows) return;
    for (int number = 0; const ServerPage* page : ListPages()) windows->Show(number++, page->dialog);
}
