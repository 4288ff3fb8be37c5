// Finds the files that say an event with its inputs.
#include "sound/speech/commentaryscript.h"

#include "foundation/text.h"
#include "game/game.h"
#include "sound/chance.h"
#include "sound/samplefiles.h"

namespace {

class Evaluation {
  public:
    explicit Evaluation(CommentaryScript& owner) : script(owner) {}

    // An event may rightly play itself with another number. So only a very long chain of events counts as a
    // circle.
    void Play(const CommentaryEvent& event, const CommentaryInputs& inputs) {
        constexpr int mostEvents = 64;
        if (++eventsPlayed <= mostEvents) return Visit(event.items, inputs[0], event, inputs);
        if (eventsPlayed == mostEvents + 1)
            ReportSoundFault(FormatText("Commentary event \"%s\" is played in a circle", event.name.c_str()));
    }

    std::vector<SoundRequest> files;

  private:
    void Visit(const std::vector<CommentaryValue>& items, double number, const CommentaryEvent& event,
               const CommentaryInputs& inputs) {
        for (const auto& [item, children] : items) {
            if (const auto* variable = std::get_if<CommentaryVariable>(&item)) {
                Visit(children, variable->Evaluate(inputs), event, inputs);
            } else if (const auto* test = std::get_if<CommentaryValue::Test>(&item)) {
                if (number >= test->minimum && number <= test->maximum)
                    Visit(children, number, event, inputs);
            } else if (const auto* file = std::get_if<SoundRequest>(&item)) {
                files.push_back(*file);
            } else {
                PlayNamed(std::get<CommentaryValue::PlayEvent>(item).name, event,
                          {number, inputs[1], inputs[2]});
            }
        }
    }

    void PlayNamed(const std::string& name, const CommentaryEvent& caller, const CommentaryInputs& inputs) {
        if (const CommentaryEvent* event = script.FindCommentaryEvent(name)) return Play(*event, inputs);
        ReportSoundFault(FormatText("Could not find commentary event \"%s\" played by event \"%s\"",
                                    name.c_str(), caller.name.c_str()));
    }

    CommentaryScript& script;
    int eventsPlayed = 0;
};

}  // namespace

double CommentaryVariable::Evaluate(const CommentaryInputs& inputs) const {
    if (source == Source::constant) return constant;
    if (source == Source::random) return chance::Unit();
    if (source == Source::session) return game->GetSession();
    const bool whole = function == Function::truncated || function == Function::rounded;
    const auto convert = [&](double number) {
        return !whole ? number : function == Function::rounded ? std::nearbyint(number) : std::trunc(number);
    };
    double value = convert(multiplier * inputs[input]);
    if (convert(divisor) != 0) value /= convert(divisor);
    if (whole) value = std::trunc(value);
    return convert(modulus) != 0 ? std::fmod(value, convert(modulus)) : value;
}

CommentaryEvent* CommentaryScript::FindCommentaryEvent(std::string_view name) {
    const auto before = [](const CommentaryEvent& event, std::string_view wanted) {
        return CompareNoCase(event.name, wanted) < 0;
    };
    const auto found = std::lower_bound(events.begin(), events.end(), name, before);
    return found != events.end() && TextEqualNoCase(found->name, name) ? &*found : nullptr;
}

std::vector<SoundRequest> CommentaryScript::EvaluateCommentaryEvent(const CommentaryEvent& event,
                                                                    const CommentaryInputs& inputs) {
    Evaluation evaluation(*this);
    evaluation.Play(event, inputs);
    return std::move(evaluation.files);
}
