/*
 * Puts the people and fittings of race control on a track. Each Add method of Officials writes its
 * meshes, pictures or gestures into the target folder and appends the matching INSTANCE blocks to
 * one shared scene text. BuildOfficials runs these methods and writes the gathered text as
 * OFFICIALS.INC at the end, so the scene names only what has already been saved. Places come from
 * TrackLine, as a distance along the lap and an offset to the right of the road's middle.
 */
#include "track/officials.h"

#include <stdexcept>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "kit/person.h"
#include "kit/picture.h"
#include "track/fittings.h"
#include "track/looks.h"

namespace {

// In m, from the ground to the platform's floor. AddWorkers lifts the frame by it, and AddPlatform
// makes the legs longer by it.
constexpr float platformHeight = 1.3f;

// --- flags

// The colour of each frame of a flag's texture. Race control chooses the frame. The last ones are only waved
// after a race.
constexpr Paint flagColours[] = {{0.05f, 0.65f, 0.15f},
                                 {1, 0.85f, 0},
                                 {0.85f, 0.05f, 0.05f},
                                 {1, 1, 1},
                                 {1, 1, 1},
                                 {0.04f, 0.04f, 0.04f},
                                 {0.1f, 0.3f, 0.95f},
                                 {1, 0.45f, 0},
                                 {0.05f, 0.65f, 0.15f},
                                 {1, 0.85f, 0},
                                 {0.1f, 0.3f, 0.95f}};
// An index into flagColours, whose entry there is plain white; PaintFlags darkens part of the
// cells. It has to move if the table's order changes.
constexpr size_t chequeredFlag = 3;

// Writes FLAG00.TGA to FLAG10.TGA, one for each colour. The flag's material takes its frame count
// from the same table, so the two can't disagree.
void PaintFlags(const std::string& folder) {
    for (size_t frame = 0; frame < std::size(flagColours); ++frame) {
        Picture cloth(64, 64);
        cloth.Fill([&](float u, float v) {
            // Five cells across and four down, black where column plus row is odd: u = 0.3, v =
            // 0.1 gives 1 + 0, so black, while the first cell stays white.
            const bool black = frame == chequeredFlag && (int(u * 5) + int(v * 4)) % 2 != 0;
            return flagColours[frame] * (black ? 0.04f : 1);
        });
        cloth.Save(FormatText("%s\\FLAG%02zu.TGA", folder.c_str(), frame));
    }
}

// The hand holds the stick's lower end; the cloth flies to the right.
void AddFlag(MeshBuilder& mesh) {
    constexpr int folds = 12;
    // In m. The stick starts 0.12 below the origin, so the hand closes around it and not at its
    // very end.
    constexpr float stick = 1.1f, width = 1, height = 0.75f;
    mesh.SetMaterial("LEATHER");
    AddRod(mesh, {0, -0.12f, 0}, {0, stick, 0}, 0.022f, 0.018f);
    mesh.SetMaterial("FLAG");
    // The cloth hangs in folds that grow towards its free end. Nothing lights it, so its corners are shaded.
    const auto corner = [](int fold, float v) {
        // The phase grows along the cloth and a little down it, which slants the folds. Sideways
        // swing and sag are both scaled by u, so at u = 0 the cloth stays on the stick.
        const float u = float(fold) / folds, phase = 9 * u + 0.8f * v;
        // Ranges from 175 to 255 and so fits a byte; the same value goes into red, green and blue.
        const uint32_t light = uint32_t(215 + 40 * std::cos(phase));
        return Corner{{-width * u, stick - height * v - 0.16f * u * u, 0.1f * u * std::sin(phase)},
                      {u, v},
                      {},
                      0xFF000000 | light << 16 | light << 8 | light};
    };
    // Neighbouring quads compute their common corners from the same fold number, so no gap opens
    // between them.
    for (int i = 0; i < folds; ++i) mesh.Quad(corner(i, 0), corner(i, 1), corner(i + 1, 1), corner(i + 1, 0));
}

// --- gestures

// A posture with the right hand at `hand`, and the flag's stick tilted to the person's right by an angle.
Posture Holding(const Vec3& hand, float tilt) {
    Posture posture;
    // Hand and tool share one point, or the stick would float beside the fist. Index 1 is the
    // right hand, and its side is negative x.
    posture.hands[1] = posture.tool = hand;
    posture.toolAngles = {0, 0, tilt};
    return posture;
}

// A marshal without a flag to show leaves it on the floor of his platform.
Posture Resting(float sway) {
    Posture posture;
    // Only the hips move with the sway. The flag's place doesn't depend on it, so the flag lies
    // still while the marshal shifts his weight.
    posture.hips.x = sway;
    posture.tool = {0.4f, 0.03f, 0.5f};
    // A quarter turn about x lays down the stick, which is modelled upright.
    posture.toolAngles = {-piF / 2, 0, 0};
    return posture;
}

// The last key repeats the first, so a gesture can be played again without a jump. A period of 5
// gives keys at 0, 2.5 and 5.
std::vector<PostureAt> ToAndFro(const Posture& one, const Posture& other, float period) {
    return {{0, one}, {period / 2, other}, {period, one}};
}

// The names given here are the ones AddWorkers lists for each person; a gesture that is renamed
// has to change in both places.
void SaveFlagGestures(const std::string& folder) {
    const Posture out = Holding({-0.68f, 1.45f, -0.2f}, 1.3f), high = Holding({-0.3f, 1.9f, -0.15f}, 0);
    const Posture across = Holding({0.05f, 1.8f, -0.3f}, -0.7f), low = Holding({-0.55f, 1.15f, -0.3f}, 1.9f);
    // The flag arm is the same as in `out`; the left hand is raised as well.
    Posture stopping = out;
    stopping.hands[0] = {0.3f, 1.85f, -0.25f};
    SaveAnimation(folder, "CW_FLAGDOWN", ToAndFro(Resting(-0.02f), Resting(0.02f), 5));
    // The hand keeps its place and only the tilt changes, from 1.3 to 1.2, so a held flag still
    // stirs a little.
    SaveAnimation(folder, "CW_FLAGHELD", ToAndFro(out, Holding(out.tool, 1.2f), 2.4f));
    SaveAnimation(folder, "CW_FLAGWAVE", ToAndFro(high, out, 0.8f));
    SaveAnimation(folder, "CW_SAFETYCAR", ToAndFro(stopping, Holding(out.tool, 0.9f), 1.6f));
    SaveAnimation(folder, "CW_VICTORY", ToAndFro(across, out, 1.4f));
    // Ends with the flag held high, the posture in which SW_START begins and ends, so the two
    // follow each other without a jump.
    SaveAnimation(folder, "SW_PRESTART", {{0, low}, {1, high}, {1.2f, high}});
    SaveAnimation(folder, "SW_START", {{0, high}, {0.3f, low}, {0.7f, across}, {1, low}, {1.4f, high}});
    SaveAnimation(folder, "SW_VICTORY", ToAndFro(across, low, 0.8f));
}

// Gestures for people who carry nothing: SavePerson gets no tool for OFFICIAL, so the postures
// here matter for hands and hips only.
void SaveOfficialGestures(const std::string& folder) {
    const auto withHand = [](const Vec3& hand) {
        Posture posture;
        posture.hands[1] = hand;
        return posture;
    };
    const Posture halt = withHand({-0.25f, 1.8f, -0.35f});
    SaveAnimation(folder, "EXITOFFICIAL_IDLE", ToAndFro(Resting(-0.02f), Resting(0.02f), 5));
    // Starts from the default posture, reaches the raised hand after 0.5 and keeps it to the end.
    SaveAnimation(folder, "EXITOFFICIAL_HOLD", {{0, {}}, {0.5f, halt}, {0.7f, halt}});
    SaveAnimation(folder, "EXITOFFICIAL_WAVE",
                  ToAndFro(withHand({-0.7f, 1.3f, -0.3f}), withHand({-0.1f, 1.5f, -0.2f}), 1));
}

// --- the scene

class Officials {
  public:
    Officials(const std::string& target, const TrackLine& line) : folder(target), track(line) {}

    void AddWorkers();
    void AddPitOfficials();
    void AddCautionLights();
    void AddPits();

    // Grows with each Add call and is complete only after the last one.
    std::string scene = "// Made by make_track. Race control finds these by their names.\n";

  private:
    // Both members are references, so the folder's string and the track must outlive this object.
    const std::string& folder;
    const TrackLine& track;

    // The name stands for the instance and for its mesh file, so the mesh must be saved under
    // exactly this name. No position is written, because the builder's frame has already put the
    // corners in their place on the track.
    void AddStatic(const std::string& name, int range) {
        scene += FormatText("INSTANCE=%s {\n  MESHFILE=%s.GMT LODOUT=(%d)\n}\n", name.c_str(), name.c_str(),
                            range);
    }
    void AddPerson(const std::string& name, const char* mesh, const Frame& at,
                   std::initializer_list<const char*> gestures);
};

// Adds a person who looks at the oncoming cars.
void Officials::AddPerson(const std::string& name, const char* mesh, const Frame& at,
                          std::initializer_list<const char*> gestures) {
    // A person's mesh is saved once and shared, so each instance needs its own place. Only the
    // heading is taken from the frame: a z axis of (0,0,1) gives 0 and (1,0,0) gives 1.5708. The
    // other angles are 0, which keeps people upright on a slope.
    scene += FormatText(
        "INSTANCE=%s {\n  MOVEABLE=TRUE\n  MESHFILE=%s.GMT LODOUT=(300)\n  POS=(%.3f,%.3f,%.3f)\n  "
        "ORIENT=(0,%.4f,0)\n",
        name.c_str(), mesh, at.origin.x, at.origin.y, at.origin.z, std::atan2(at.z.x, at.z.z));
    for (const char* gesture : gestures) scene += FormatText("  ANIMFILE=%s.ANM\n", gesture);
    scene += "}\n";
}

// A platform on legs, with a low wall all round.
void AddPlatform(MeshBuilder& mesh) {
    // The floor's top is at y = 0, so the same frame serves the platform and the person who stands
    // on it.
    constexpr float half = 0.75f, wall = 0.6f, thin = 0.05f;
    mesh.SetMaterial("WALLMETAL");
    mesh.Box({-half, -0.1f, -half}, {half, 0, half});
    // The second value is half - thin, so that a leg ends flush with the floor: 0.70 to 0.75. Legs
    // reach 2 m below the nominal ground, which hides a gap where the ground falls away.
    for (const float side : {-half, half - thin})
        for (const float other : {-half, half - thin})
            mesh.Box({side, -platformHeight - 2, other}, {side + thin, 0, other + thin});
    mesh.SetMaterial("CONE");
    // Each pass makes one wall along z and one along x; two passes close the square.
    for (const float side : {-half, half - thin}) {
        mesh.Box({side, 0, -half}, {side + thin, wall, half});
        mesh.Box({-half, 0, side}, {half, wall, side + thin});
    }
}

// All platforms go into one mesh, while the people are separate instances that share the MARSHAL
// mesh and differ in name, place and gestures.
void Officials::AddWorkers() {
    const MaterialTable flag{{"FLAG",
                              {.texture = "FLAG.TGA",
                               .shader = "L2NOLIGHTINGT0",
                               .frames = int(std::size(flagColours)),
                               .twoSided = true}}};
    PaintFlags(folder);
    SaveFlagGestures(folder);
    SavePerson(folder, "MARSHAL", {.suit = 0xF0600C, .trim = 0xECECE8}, AddFlag, flag);

    MeshBuilder platforms("PLATFORMS");
    std::vector<float> posts = FindMarshalPosts(track);
    posts.insert(posts.begin(), -3);  // the starter's post comes first
    // Post 0 is the starter, so the marshals' names start one lower: post 1 becomes
    // CORNERWORKER_000.
    for (int post = 0; const float distance : posts) {
        const bool starter = post == 0;
        // The starter stands on the pit wall, 3 m before the line. The others stand 1 m behind the
        // left rail; offsets to the left are negative, hence the minus.
        platforms.frame = StandingAt(track, distance, starter ? track.PitWall() : track.LeftRail() - 1);
        // Must come before both the platform and the person are added, as both use the raised
        // frame.
        platforms.frame.origin.y += platformHeight;
        AddPlatform(platforms);
        if (starter)
            AddPerson("STARTERWORKER_000", "MARSHAL", platforms.frame,
                      {"CW_FLAGDOWN", "CW_FLAGHELD", "CW_FLAGWAVE", "CW_SAFETYCAR", "SW_PRESTART", "SW_START",
                       "SW_VICTORY"});
        else
            AddPerson(FormatText("CORNERWORKER_%03d", post - 1), "MARSHAL", platforms.frame,
                      {"CW_FLAGDOWN", "CW_FLAGHELD", "CW_FLAGWAVE", "CW_SAFETYCAR", "CW_VICTORY"});
        ++post;
    }
    platforms.Save(folder, looks);
    // The single mesh spans the whole lap, hence a far longer range than that of a person or a
    // light.
    AddStatic("PLATFORMS", 5000);
}

void Officials::AddPitOfficials() {
    SaveOfficialGestures(folder);
    SavePerson(folder, "OFFICIAL", {.suit = 0xE8E8E0, .trim = 0x202024});
    // Number 000 stands at the entry and 001 at the exit, each 2 m before his line and 0.9 m to
    // the right of the pit wall's middle.
    for (int number = 0; const float line : {track.PitInLine(), track.PitOutLine()})
        AddPerson(FormatText("PITOFFICIAL_%03d", number++), "OFFICIAL",
                  StandingAt(track, line - 2, track.PitWall() + 0.9f),
                  {"EXITOFFICIAL_IDLE", "EXITOFFICIAL_HOLD", "EXITOFFICIAL_WAVE"});
}

void Officials::AddCautionLights() {
    constexpr float height = 3.2f;
    constexpr Paint dark{0.10f, 0.09f, 0.09f}, yellow{1, 0.8f, 0.05f};
    for (int third = 0; const float distance : FindCautionLights(track)) {
        Frame frame = StandingAt(track, distance, track.LeftRail() - 0.4f);
        frame.origin.y += height;
        // The lights get the letters A, B and C in the order in which FindCautionLights returns
        // them.
        const std::string letter(1, char('A' + third++));
        // The first pair of colours is for the dark lamp, the second for the lit one. The frame is
        // already up at the lamp, and the height is passed along with it.
        const SignalLight light{
            "CAUTIONLIGHT" + letter, "CAUTIONGLOW" + letter, {{dark, dark}, {yellow, yellow}}, frame, height};
        BuildLight(folder, light);
        AddStatic(light.name, 800);
        AddStatic(light.glowName, 800);
    }
}

// A pit that nobody uses has its door down; the others have a stand at the wall and their number out.
void Officials::AddPits() {
    constexpr float half = TrackLine::stallLength / 2;
    // The picture has 8 by 8 cells, so there is room for 64 pit numbers.
    constexpr int columns = 8;
    // Builds one fitting in the frame of its stall, saves it and enters it in the scene. In that
    // frame x points towards the garages and z runs along the lane.
    const auto add = [&](const std::string& name, int pit, float toTheRight, int range,
                         const MaterialTable& table, auto build) {
        MeshBuilder mesh(name);
        mesh.frame = AtStall(track, pit, toTheRight);
        build(mesh);
        mesh.Save(folder, table);
        AddStatic(name, range);
    };
    Picture numbers(512, 512);
    numbers.Fill([](float, float) { return Paint{0.95f, 0.95f, 0.92f}; });
    for (int pit = 0; pit < track.stallCount; ++pit) {
        add(FormatText("PDOOR%02d", pit), pit, track.GarageFront(), 500, looks, [](MeshBuilder& mesh) {
            mesh.SetMaterial("WALLGARAGE");
            // A little on the lane's side of the garage front, so that door and wall don't share a
            // plane and flicker.
            constexpr float x = -beforeWall;
            mesh.Quad({{x, 2.9f, half}, {0, 0.28f}, {}}, {{x, 0, half}, {0, 1}, {}},
                      {{x, 0, -half}, {1, 1}, {}}, {{x, 2.9f, -half}, {1, 0.28f}, {}});
        });
        add(FormatText("PTENT%02d", pit), pit, track.PitWall() + 0.25f, 300, looks, [](MeshBuilder& mesh) {
            mesh.SetMaterial("CONEBAND");
            mesh.Box({-0.3f, 2.2f, -1.2f}, {1, 2.35f, 1.2f});
            mesh.SetMaterial("LIGHTBOX");
            mesh.Box({0, 1.1f, -1.1f}, {0.4f, 1.5f, 1.1f});
            for (const float z : {-1.15f, 1.1f}) mesh.Box({0, 0, z}, {0.05f, 2.2f, z + 0.05f});
        });

        // A car's livery may bring its own picture for the material of this name.
        const std::string board = FormatText("PITBOX%02d", pit + 1);
        // Pit 10 falls in column 2 of row 1, so u = 0.25 and v = 0.125, and shows the number 11.
        // Both divisions of the pit's number must stay whole-number ones.
        const float cell = 1.0f / columns, u = float(pit % columns) * cell, v = float(pit / columns) * cell;
        numbers.Text(std::to_string(pit + 1), u + cell / 2, v + cell / 2, cell / 2, {0.05f, 0.08f, 0.2f});
        add(board, pit, track.StallMiddle(), 200,
            {{board, {.texture = "PITNUMBERS.TGA"}}, {"LIGHTBOX", looks.at("LIGHTBOX")}},
            [&](MeshBuilder& mesh) {
                mesh.SetMaterial(board);
                // Swapping left and right turns the second quad's face round, while u still starts
                // at its own left edge, so the number isn't mirrored from behind.
                for (const auto& [left, right] :
                     {std::pair(0.0f, 0.8f), {0.8f, 0.0f}})  // to be read from both sides
                    mesh.Quad({{left, 3.8f, 2}, {u, v}, {}}, {{left, 3, 2}, {u, v + cell}, {}},
                              {{right, 3, 2}, {u + cell, v + cell}, {}},
                              {{right, 3.8f, 2}, {u + cell, v}, {}});
                mesh.SetMaterial("LIGHTBOX");
                // The beam that carries the board, from the stall's middle to the garage front.
                mesh.Box({0, 3.8f, 1.96f}, {track.GarageFront() - track.StallMiddle(), 3.88f, 2.04f});
            });
    }
    // Saved after the loop, since each pit adds its number to this one picture.
    numbers.Save(folder + "\\PITNUMBERS.TGA");
}

}  // namespace

// Divides the lap evenly and leaves out the start line, where the starter stands. A lap of 4000 m
// gives 22 parts and so 21 posts, about 182 m apart. The lower limit of 2 leaves a very short lap
// one post, halfway round.
std::vector<float> FindMarshalPosts(const TrackLine& track) {
    constexpr float spacing = 180;  // m: a marshal can see the next
    const int count = std::max(int(track.length / spacing), 2);
    std::vector<float> posts;
    for (int post = 1; post < count; ++post) posts.push_back(track.length * float(post) / float(count));
    return posts;
}

// Each light stands 5 % of the lap after the start of a third: on 3000 m at 150, 1150 and 2150.
std::vector<float> FindCautionLights(const TrackLine& track) {
    return {track.length * 0.05f, track.length * 1.15f / 3, track.length * 2.15f / 3};
}

// The scene text is written last, after all four steps have added to it; if that fails, the meshes
// and pictures are already in the folder.
void BuildOfficials(const std::string& folder, const TrackLine& track) {
    Officials officials(folder, track);
    officials.AddWorkers();
    officials.AddPitOfficials();
    officials.AddCautionLights();
    officials.AddPits();
    if (!WriteBinaryFile(folder + "\\OFFICIALS.INC", officials.scene))
        throw std::runtime_error("cannot write OFFICIALS.INC");
}
