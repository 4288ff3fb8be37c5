// The tool bars on the screen: the window's messages go in, triangles come out to the graphics device.
#include <SDL.h>
#include <imgui/imgui.h>

#include <algorithm>
#include <cstring>
#include <deque>

#include "platform/graphics.h"
#include "platform/tweakbar/content.h"
#include "platform/window.h"

namespace platform {

namespace {

struct WaitingMessage : WindowMessage {
    uint32_t time = 0;  // ms, when it came
};

struct Screen {
    ImGuiContext* context = nullptr;
    SDL_Window* window = nullptr;
    std::deque<WaitingMessage> messages;  // that no frame has seen yet
    std::array<bool, 256> keysDown{};     // by scan code
    uint32_t lastFrame = 0;               // ms
    bool laidOut = false;                 // the bars are laid out, but not drawn yet
    ImageRef font;
    VertexLayoutRef layout;
    BufferRef vertices;
    int capacity = 0;  // of the buffer, in vertices
};
Screen screen;

struct Vertex {
    float x, y, z, w;
    uint32_t color;  // 0xAARRGGBB
    float u, v;
};

// --- messages -------------------------------------------------------------------------------------

#if IMGUI_VERSION_NUM >= 18700
constexpr ImGuiKey keypadEnter = ImGuiKey_KeypadEnter;
#else
constexpr ImGuiKey keypadEnter = ImGuiKey_KeyPadEnter;
#endif
constexpr std::pair<ImGuiKey, int> scanCodes[] = {
    {ImGuiKey_Tab, 15},        {ImGuiKey_LeftArrow, 203}, {ImGuiKey_RightArrow, 205}, {ImGuiKey_UpArrow, 200},
    {ImGuiKey_DownArrow, 208}, {ImGuiKey_Home, 199},      {ImGuiKey_End, 207},        {ImGuiKey_Delete, 211},
    {ImGuiKey_Backspace, 14},  {ImGuiKey_Enter, 28},      {keypadEnter, 156},         {ImGuiKey_Escape, 1},
    {ImGuiKey_A, 30},          {ImGuiKey_C, 46},          {ImGuiKey_V, 47},           {ImGuiKey_X, 45},
    {ImGuiKey_Z, 44}};

void TellKeys(ImGuiIO& io) {
    const auto& down = screen.keysDown;
    const bool ctrl = down[29] || down[157], shift = down[42] || down[54];
#if IMGUI_VERSION_NUM >= 19100
    for (const auto& [key, scanCode] : scanCodes) io.AddKeyEvent(key, down[size_t(scanCode)]);
    io.AddKeyEvent(ImGuiMod_Ctrl, ctrl), io.AddKeyEvent(ImGuiMod_Shift, shift);
#else
    for (const auto& [key, scanCode] : scanCodes) io.KeyMap[key] = scanCode;
    std::ranges::copy(down, io.KeysDown);
    io.KeyCtrl = ctrl, io.KeyShift = shift;
#endif
}

// The pointer's place in the picture, which the window may show larger or smaller.
ImVec2 GetPointer(const WindowMessage& message) {
    const ImVec2 area = ImGui::GetIO().DisplaySize;
    int width = int(area.x), height = int(area.y);
    if (screen.window) SDL_GetWindowSize(screen.window, &width, &height);
    return {float(message.x) * area.x / float(std::max(width, 1)),
            float(message.y) * area.y / float(std::max(height, 1))};
}

bool IsOver(const ToolBar& bar, const ImVec2& point) {
    const BarParameters& parameters = bar.GetContent().parameters;
    const Rect rect = bar.GetRect();
    return parameters.Flag("visible") && !parameters.Flag("iconified") && int(point.x) >= rect.left &&
           int(point.x) < rect.right && int(point.y) >= rect.top && int(point.y) < rect.bottom;
}
bool IsOverBar(const ImVec2& point) {
    return std::ranges::any_of(GetToolBars(), [&](const auto& bar) { return IsOver(*bar, point); });
}

void NotePages() {
    for (const auto& bar : GetToolBars()) {
        BarContent& content = bar->GetContent();
        if (!content.refilled) continue;
        const std::string label = content.parameters.Text("label", content.name);
        if (std::exchange(content.page, label) != label) content.pageTime = *content.refilled;
        content.refilled.reset();
    }
}

// Whether a click was meant for what a bar showed before. A new page has its buttons where the last one had
// others, and somebody who clicks twice means the old ones.
bool IsMeantForLastPage(const WaitingMessage& message) {
    constexpr int32_t settlingTime = 500;  // ms
    return std::ranges::any_of(GetToolBars(), [&](const auto& bar) {
        return int32_t(message.time - bar->GetContent().pageTime) < settlingTime &&
               IsOver(*bar, GetPointer(message));
    });
}

// Hands the library at most one press or release a frame, so that none is lost between two slow frames. The
// repeats of a held key do not count: clicks would have to wait behind them.
void TakeMessages() {
    ImGuiIO& io = ImGui::GetIO();
    for (bool pressed = false; !pressed && !screen.messages.empty(); screen.messages.pop_front()) {
        const WaitingMessage& message = screen.messages.front();
        const bool button = message.kind == WindowMessage::mouseButton,
                   key = message.kind == WindowMessage::key &&
                         screen.keysDown[uint8_t(message.index)] != bool(message.value);
        constexpr int buttons[] = {ImGuiMouseButton_Left, ImGuiMouseButton_Middle, ImGuiMouseButton_Right};
        if (button || message.kind == WindowMessage::mouseMove) io.MousePos = GetPointer(message);
        if (button) io.MouseDown[buttons[message.index]] = message.value && !IsMeantForLastPage(message);
        if (key) screen.keysDown[uint8_t(message.index)] = message.value;
        if (message.kind == WindowMessage::mouseWheel) io.MouseWheel += float(message.value);
        if (message.kind == WindowMessage::character) io.AddInputCharacter(unsigned(message.value));
        pressed = button || key;
    }
    TellKeys(io);
}

// Whether keys go to a bar. A click may have opened a field for typing: the first keys then come before the
// frame that shows it.
bool TakesTyping() {
    const auto isClick = [](const WindowMessage& message) {
        return message.kind == WindowMessage::mouseButton && message.value && IsOverBar(GetPointer(message));
    };
    return ImGui::GetIO().WantTextInput || ImGui::IsAnyItemActive() ||
           std::ranges::any_of(screen.messages, isClick);
}

bool PressHotKey(int32_t character) {
    for (const auto& bar : GetToolBars())
        for (const BarEntry& entry : bar->GetContent().entries)
            if (const std::string* key = entry.parameters.Find("key");
                key && key->size() == 1 && (*key)[0] == character)
                return bar->Press(entry.name);
    return false;
}

void CarryOut(const BarAction& action) {
    ToolBar* bar = FindToolBar(action.bar);
    if (!bar) return;
    if (action.folds)
        bar->SetParameter(action.entry, "opened", std::get<bool>(*action.value) ? "true" : "false");
    else if (action.value)
        bar->SetValue(action.entry, *action.value);
    else
        bar->Press(action.entry);
}

// --- drawing --------------------------------------------------------------------------------------

bool MakeResources(GraphicsDevice& device, int vertexCount) {
    if (!screen.font) {
        unsigned char* pixels = nullptr;  // white, so the order of the colours does not matter
        int width = 0, height = 0;
        ImGui::GetIO().Fonts->GetTexDataAsRGBA32(&pixels, &width, &height);
        const ImageRef font =
            device.CreateImage({.memory = ImageMemory::managed, .width = width, .height = height});
        const LockedPixels locked = font ? device.Lock({font}) : LockedPixels();
        if (!locked.pixels) return false;
        for (int row = 0; row < height; ++row)
            std::memcpy(static_cast<uint8_t*>(locked.pixels) + row * locked.pitch, pixels + row * width * 4,
                        size_t(width) * 4);
        device.Unlock({font});
        screen.font = font;
        constexpr VertexElement elements[] = {
            {0, offsetof(Vertex, x), VertexType::float4, VertexUsage::positionT},
            {0, offsetof(Vertex, color), VertexType::color, VertexUsage::color},
            {0, offsetof(Vertex, u), VertexType::float2, VertexUsage::texcoord}};
        screen.layout = device.CreateVertexLayout(elements);
    }
    if (!screen.vertices || vertexCount > screen.capacity) {
        screen.capacity = 2 * vertexCount;
        screen.vertices = device.CreateBuffer(BufferKind::vertices, screen.capacity * int(sizeof(Vertex)),
                                              BufferUse::dynamic);
    }
    return screen.vertices && screen.layout;
}

bool UploadTriangles(GraphicsDevice& device, const ImDrawData& data) {
    auto* out = static_cast<Vertex*>(device.LockBuffer(
        *screen.vertices, 0, data.TotalIdxCount * int(sizeof(Vertex)), BufferLock::discard));
    if (!out) return false;
    for (int i = 0; i < data.CmdListsCount; ++i)
        for (const ImDrawIdx index : data.CmdLists[i]->IdxBuffer) {
            const ImDrawVert& in = data.CmdLists[i]->VtxBuffer[index];
            const uint32_t color = (in.col & 0xFF00FF00) | (in.col & 0xFF) << 16 | (in.col >> 16 & 0xFF);
            *out++ = {in.pos.x - 0.5f, in.pos.y - 0.5f, 0, 1, color, in.uv.x, in.uv.y};
        }
    device.UnlockBuffer(*screen.vertices);
    return true;
}

void DrawTriangles(GraphicsDevice& device, const ImDrawData& data) {
    device.SetTexture(0, screen.font);
    device.SetVertexLayout(screen.layout);
    device.SetStream(0, screen.vertices, 0, sizeof(Vertex));
    int first = 0;
    for (int i = 0; i < data.CmdListsCount; ++i) {
        const ImDrawList* const list = data.CmdLists[i];
        for (const ImDrawCmd& command : list->CmdBuffer) {
            const ImVec4& clip = command.ClipRect;
            const Rect rect{std::max(int(clip.x), 0), std::max(int(clip.y), 0), int(clip.z), int(clip.w)};
            if (rect.Width() <= 0 || rect.Height() <= 0 || command.ElemCount == 0) continue;
            device.SetScissorRect(rect);
            device.Draw(Primitive::triangles, first + int(command.IdxOffset), int(command.ElemCount) / 3);
        }
        first += list->IdxBuffer.Size;
    }
}

}  // namespace

bool StartToolBars(void* window) {
    if (!screen.context) screen.context = ImGui::CreateContext();
    screen.window = static_cast<SDL_Window*>(window);
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = nullptr;
    io.DisplaySize = {0, 0};
    io.ConfigDragClickToInputText = true;
    ImGuiStyle& style = ImGui::GetStyle();
    style.WindowRounding = style.FrameRounding = 3;
    style.ItemSpacing = {4, 2};
    style.FramePadding = {4, 2};
    style.ButtonTextAlign = {0, 0.5f};
    style.IndentSpacing = 10;
    return io.Fonts->Build();
}

void SetToolBarArea(int width, int height) {
    if (screen.context) ImGui::GetIO().DisplaySize = {float(width), float(height)};
    screen.vertices = nullptr;  // the device may have been reset
}

bool OfferToToolBars(const WindowMessage& message) {
    if (!screen.context || GetToolBars().empty()) return false;
    const ImGuiIO& io = ImGui::GetIO();
    bool taken = false;
    switch (message.kind) {
        case WindowMessage::mouseMove:
            break;
        case WindowMessage::mouseButton:  // the game hears of every release: it may have seen the press
            taken = message.value && (io.WantCaptureMouse || IsOverBar(GetPointer(message)));
            break;
        case WindowMessage::mouseWheel:
            taken = io.WantCaptureMouse;
            break;
        case WindowMessage::key:
            taken = message.value && TakesTyping();
            break;
        case WindowMessage::character:
            if (!TakesTyping()) return PressHotKey(message.value);
            taken = true;
            break;
        default:
            return false;
    }
    constexpr size_t mostWaiting = 1024;
    if (screen.messages.size() == mostWaiting) screen.messages.pop_front();
    screen.messages.push_back({message, SDL_GetTicks()});
    return taken;
}

void WorkToolBars() {
    if (!screen.context || (GetToolBars().empty() && screen.messages.empty())) return;
    const uint32_t now = SDL_GetTicks();
    ImGui::GetIO().DeltaTime = std::clamp(float(now - screen.lastFrame) / 1000, 0.001f, 0.1f);
    screen.lastFrame = now;
    NotePages();
    TakeMessages();
    std::vector<BarAction> actions;
    ImGui::NewFrame();
    for (const auto& bar : GetToolBars()) LayOutToolBar(*bar, actions);
    ImGui::Render();
    screen.laidOut = true;
    std::ranges::for_each(actions, CarryOut);
}

void DrawToolBars(GraphicsDevice& device) {
    if (!std::exchange(screen.laidOut, false)) return;
    const ImDrawData& data = *ImGui::GetDrawData();
    if (data.TotalIdxCount > 0 && MakeResources(device, data.TotalIdxCount) && UploadTriangles(device, data))
        device.DrawOverlay([&] { DrawTriangles(device, data); });
}

void EndToolBars() {
    DeleteAllToolBars();
    if (screen.context) ImGui::DestroyContext(screen.context);
    screen = {};
}

}  // namespace platform
