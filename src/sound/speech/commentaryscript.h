// A commentary script: named events, each a tree of tests on numbers that ends in the files to be spoken.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "sound/soundsystem.h"

class MasArchive;

using CommentaryInputs = std::array<double, 3>;

// Gives the items below it a number to test.
struct CommentaryVariable {
    static constexpr double unknownMark = -3.71288e-237;
    enum class Source { constant, input, random, session } source = Source::constant;
    enum class Function { none, truncated, rounded, floating } function = Function::none;
    double constant = unknownMark;
    size_t input = 0;
    double multiplier = 1, divisor = 0, modulus = 0;  // `divisor` or `modulus` 0: not applied

    [[nodiscard]] static std::optional<CommentaryVariable> Parse(const std::string& text);
    [[nodiscard]] double Evaluate(const CommentaryInputs& inputs) const;
};

struct CommentaryValue {
    struct Test {
        double minimum, maximum;  // a number that equals one of them passes
    };
    struct PlayEvent {
        std::string name;
    };
    std::variant<CommentaryVariable, Test, SoundRequest, PlayEvent> item;
    std::vector<CommentaryValue> children;  // only variables and tests have any
};

struct CommentaryEvent {
    std::string name;
    int32_t detail = 1;  // the lowest "Spotter Detail" at which it is used
    float priority = 1, probability = 1;
    float spacing = 1;      // s between two of its plays, at least
    float timeToLive = 10;  // s that a request waits
    float pause = 0.25f;    // s of silence after it
    bool repeat = false;    // scripts may give `repeat` and `duration`; they change nothing
    float duration = 0;
    std::vector<CommentaryValue> items;

    static constexpr float never = -1e18f;
    float lastPlayed = never;  // s of simulation time
};

class CommentaryScript {
  public:
    // False when there is no such file. What is wrong in it goes to the trace log and is left out.
    bool ReadCommentaryScript(std::string_view fileName);
    [[nodiscard]] CommentaryEvent* FindCommentaryEvent(std::string_view name);
    // The files that say the event, in the order in which they are played.
    [[nodiscard]] std::vector<SoundRequest> EvaluateCommentaryEvent(const CommentaryEvent& event,
                                                                    const CommentaryInputs& inputs);
    void Clear();  // also closes the archives

    std::vector<CommentaryEvent> events;  // sorted by name
    std::vector<MasArchive*> archives;    // with the speech files
};
