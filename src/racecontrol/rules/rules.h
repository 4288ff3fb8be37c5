// The rules of the current series.
#pragma once

class KeyValueNode;

[[nodiscard]] const KeyValueNode* GetRulesNode();  // none without rules
[[nodiscard]] int GetFreeSettings();  // groups of settings that stay free when a setup is imposed
