// The voice on the radio: events of the commentary script, spoken one at a time.
#pragma once

#include <optional>
#include <string>
#include <string_view>

inline constexpr char usualCommentaryFile[] = "CommentaryEnglish-USA.ini";
inline std::string commentaryFile = usualCommentaryFile;  // the script that is tried first; from Config.ini

class VehicleSlot;

// --- main thread ---
void InitCommentary();
void RestartCommentary();
void UpdateCommentary();  // called in every frame, except in the waypoint editor
void EndCommentary();
void SetCommentaryVolume(float volume);

// --- any thread ---
// Asks for what the script has under that name.
void TriggerCommentaryEvent(std::string_view name, bool force = false, double input1 = 0, double input2 = 0,
                            double input3 = 0);
void TriggerLaptimeCommentary(const VehicleSlot& slot);                     // called for a completed lap
[[nodiscard]] std::optional<float> GetLastPlayTime(std::string_view name);  // s; none without such an event
void RaiseLastPlayTime(std::string_view name, float time);
