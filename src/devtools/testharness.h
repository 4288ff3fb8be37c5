// The test tools that run in place of the game, and the loop that steps and draws one until Escape.
//
// With Ctrl: the keypad turns the camera and the arrows shift it, T and S make time fast and slow, P stops
// it, R resets the tool, D changes what is shown. Alt makes each finer, or stronger. F12 saves a picture.
#pragma once

#include <optional>
#include <string_view>

enum class TestHarness { bare = 1, physicsEditor, tireTool, contactTest };

[[nodiscard]] std::optional<TestHarness> FindTestHarness(std::string_view commandLine);

// False, with the engine error set, when there is nothing to draw with.
bool RunTestHarness(TestHarness harness);
