// The rules of the current series.
#pragma once

class KeyValueNode;

[[nodiscard]] const KeyValueNode* GetRulesNode();  // none without rules
