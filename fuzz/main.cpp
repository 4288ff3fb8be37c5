// What libFuzzer calls. scripts/fuzz starts it:
//
//     fuzzer --list                                 the names of the targets
//     fuzzer TARGET FOLDER [OPTION...] [INPUT...]   with libFuzzer's options; given inputs are only run
//
// The folder gets "corpus", and in "finds" the inputs that have made a sanitizer speak.
#include <pthread.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>

#include "foundation/text.h"
#include "mutator.h"

extern "C" void __sanitizer_set_death_callback(void (*callback)());
extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);
extern "C" void __ubsan_get_current_report_data(const char** kind, const char** message, const char** file,
                                                unsigned* line, unsigned* column, char** address);

namespace {

std::unique_ptr<FuzzTarget> target;
std::map<const Reader*, Mutator> mutators;
std::string folder;
std::string_view running;  // the input that is being tried

const TargetKind& FindKind(std::string_view name) {
    const auto found = std::ranges::find(GetTargetKinds(), name, &TargetKind::name);
    if (found != GetTargetKinds().end()) return *found;
    for (const TargetKind& kind : GetTargetKinds()) std::printf("%s\n", std::string(kind.name).c_str());
    std::exit(name == "--list" ? 0 : 2);
}

void SowSeeds() {
    for (size_t number = 0; number < target->readers.size(); ++number) {
        const Reader& reader = target->readers[number];
        const Mutator& mutator = mutators.try_emplace(&reader, reader).first->second;
        std::fprintf(stderr, "reader %zu: %s\n", number, reader.name.c_str());
        for (int i = 0; const std::string& seed : reader.seeds)
            WriteBytes(folder + FormatText("/corpus/seed-%zu-%d", number, i++),
                       char(number) + mutator.Shorten(seed));
    }
}

}  // namespace

// A serious fault in a menu script ends the program. Here it ends only the trial of this input.
struct ProgramEnded {};
[[noreturn]] void EndProgram(int status) asm("_Exit");
[[noreturn]] void EndProgram(int status) {
    if (status == EXIT_FAILURE && !running.empty()) throw ProgramEnded();
    _exit(status);
}

extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments) {
    const TargetKind& kind = FindKind(*count > 1 ? (*arguments)[1] : "");
    folder = std::filesystem::absolute(*count > 2 ? (*arguments)[2] : ".");
    const int own = std::min(*count - 1, 2);
    (*arguments)[own] = (*arguments)[0], *arguments += own, *count -= own;

    target = kind.make();
    SowSeeds();
    std::filesystem::create_directories(folder + "/finds");
    // The shader compiler runs in a process of its own, which may die without making a find.
    pthread_atfork(nullptr, nullptr, [] { __sanitizer_set_death_callback(nullptr); });
    // The target is still in the middle of a session, so the program ends without destroying the globals that
    // the session uses.
    on_exit([](int status, void*) { _exit(status); }, nullptr);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    running = {reinterpret_cast<const char*>(data), size};
    try {
        target->Run(running);
    } catch (const ProgramEnded&) {
    }
    running = {};
    return 0;
}

// Leaves the first byte as it is, so that an input stays with its reader.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
    if (size == 0 || maxSize < 2) return size;
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    std::string content(input.substr(1));
    if (!mutators.at(&target->ReaderOf(input)).Change(content, seed))
        return 1 + LLVMFuzzerMutate(data + 1, size - 1, maxSize - 1);
    return 1 + content.copy(reinterpret_cast<char*>(data + 1), maxSize - 1);
}

// Undefined behaviour is reported once for each place in the code, and the run goes on.
extern "C" void __ubsan_on_report() {
    const char *kind, *message, *file;
    unsigned line, column;
    char* address;
    __ubsan_get_current_report_data(&kind, &message, &file, &line, &column, &address);
    WriteBytes(folder + FormatText("/finds/%s-%u", std::filesystem::path(file).filename().c_str(), line),
               running);
}
