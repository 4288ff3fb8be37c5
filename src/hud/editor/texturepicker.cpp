/*
 * Shows the HUD texture over the whole screen and asks for points on it, one question after
 * another. While questions are left, updating handles keys, scrolling and clicks, and drawing
 * shows the picture, a cross at the mouse and the prompt. Both use the same scale and scroll, so
 * the pixel shown is the one a click takes.
 */
#include "hud/editor/texturepicker.h"

#include <algorithm>
#include <utility>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "hud/editormessages.h"
#include "hud/layout/hudlayout.h"
#include "input/hwinput.h"
#include "render/renderdevice.h"
#include "render/textures/texture.h"
#include "world/vidman.h"

void TexturePicker::Ask(std::deque<Question> wanted) {
    // Ending an earlier round first restores its keyboard owner; otherwise the mask saved below
    // would be the picker's own, and the real one would be lost.
    End();
    if (wanted.empty()) return;
    questions = std::move(wanted);
    TRACE(2, "Editor asks for points on the HUD texture");
    if (const HudFiles files; files.IsOpen()) texture = LoadHudTexture();
    constexpr uint32_t darkBlue = 0xFF000010;
    const auto width = float(vidMan->screenWidth), height = float(vidMan->screenHeight);
    backdrop = CreateQuad(nullptr, {0, 0, width, height}, wholeRect, darkBlue);
    if (texture) picture = CreateQuads(texture.get());
    // Wide textures are shrunk to the screen and small ones are not enlarged: 2048 pixels on a
    // screen of 1024 give 0.5. Without a texture the scale is 1.
    const float fitting = texture ? width / float(std::max(texture->width, 1)) : 1;
    scale = std::min(fitting, 1.0f), scroll = 0;
    pressed = false;
    // Clicks and wheel turns from before the question must not answer or scroll it.
    hwInput->mouse.ForgetClicks();
    hwInput->mouse.wheel = 0;
    keyboardOwner = hwInput->keyboard.ownerMask.exchange(KeyboardDevice::ownedByTextEntry);
}

void TexturePicker::End() {
    // Without a question there is no saved owner to put back, and a stale one would overwrite the
    // present one.
    if (!IsAsking()) return;
    questions.clear();
    hwInput->keyboard.ownerMask = keyboardOwner;
    backdrop.reset(), picture.reset();
    texture.reset();
}

void TexturePicker::Next() { questions.size() > 1 ? questions.pop_front() : End(); }

FlatPoint TexturePicker::GetPixelAt(int x, int y) const {
    // Reverses the drawing: at scale 0.5 and scroll 30, the mouse at 101, 70 is on pixel 202, 200.
    return {std::floor(float(x) / scale), std::floor((float(y) + scroll) / scale)};
}

void TexturePicker::Update() {
    KeyboardDevice& keyboard = hwInput->keyboard;
    for (const uint16_t typed : keyboard.GetFrameTypedKeys()) {
        const int key = typed & TypedKey::scanCodeMask;
        if (key != ScanCode::escape && key != ScanCode::space) continue;
        // The key that ends the picking has no other effect until it is let go. A key that skips a question
        // is consumed, or it would skip the next ones, too.
        if (key == ScanCode::escape || questions.size() == 1) return End();
        keyboard.ConsumeKey(key);
        return Next();
    }

    constexpr float pixelsPerNotch = 5;
    MouseState& mouse = hwInput->mouse;
    const float hidden = texture ? float(texture->height) * scale - float(vidMan->screenHeight) : 0;
    // A texture lower than the screen makes hidden negative, and the outer maximum then holds the
    // scroll at 0.
    scroll = std::max(std::min(scroll - pixelsPerNotch * float(std::exchange(mouse.wheel, 0)), hidden), 0.0f);

    const auto [x, y] = mouse.TakePlace();
    pressed = mouse.TakeButton(MouseState::Button::left) || pressed;
    // A point is taken when the button is let go, not when it is pressed. Clearing the flag makes
    // the next question wait for a new press.
    if (mouse.leftButton || !std::exchange(pressed, false)) return;
    const FlatPoint pixel = GetPixelAt(x, y);
    TRACE(2, "Editor point: %.0f, %.0f", pixel.x, pixel.y);
    // The answer has to be handed over before Next, which destroys the question and its callback.
    questions.front().take(pixel);
    Next();
}

void TexturePicker::Draw() const {
    if (!IsAsking()) return;
    DrawFlat(backdrop);
    // The quad is set anew for each drawing, since the scroll may have changed; the scroll moves
    // it up.
    if (picture)
        SetQuad(*picture, 0, {0, -scroll, float(texture->width) * scale, float(texture->height) * scale},
                wholeRect, opaqueWhite);
    DrawFlat(picture);

    constexpr uint32_t green = 0x008844;
    const auto x = float(hwInput->mouse.x), y = float(hwInput->mouse.y);
    const ScreenLine cross[] = {{{x, 0, 0}, {x, float(vidMan->screenHeight), 0}},
                                {{0, y, 0}, {float(vidMan->screenWidth), y, 0}}};
    renderDevice->DrawScreenLines(GetScreenTarget(), cross, green);
    constexpr int margin = 8, lineHeight = 28;
    const FlatPoint pixel = GetPixelAt(hwInput->mouse.x, hwInput->mouse.y);
    DrawDebugText(FormatText("(%.0f, %.0f) / %s. SPACE to skip, ESC to end", pixel.x, pixel.y,
                             questions.front().prompt),
                  margin, vidMan->screenHeight - lineHeight);
}
