// The tool bar for the sky's time, place, air and fog.
#include "foundation/text.h"
#include "scene/scene.h"
#include "world/editor/weatherbars.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

using platform::BarColor;
using platform::BarVariable;
using platform::LocalTime;
using platform::Location;

namespace {

const std::vector<platform::BarChoice> timeZones = {
    {0, "ZULU Greenwich Mean Time, UTC, Western European (WET)."},
    {1, "ALPHA Central European."},
    {2, "BETA Eastern European."},
    {3, "CHARLIE Baghdad."},
    {4, "DELTA Georgia Standard"},
    {5, "ECHO Pakistan Standard"},
    {6, "FOXTROT Bangladesh Standard"},
    {7, "GOLF Thailand Standard"},
    {8, "HOTEL China Coast."},
    {9, "INDIA Japan Standard."},
    {10, "KILO Guam Standard."},
    {11, "LIMA Solomon Islands"},
    {12, "MIKE International Date Line East, NZST (New Zealand Standard)."},
    {-1, "NOVEMBER West Africa."},
    {-2, "OSCAR Azores."},
    {-3, "PAPA Brasilia"},
    {-4, "QUEBEC Atlantic Standard."},
    {-5, "ROMEO Eastern Standard."},
    {-6, "SIERRA Central Standard."},
    {-7, "TANGO Mountain Standard."},
    {-8, "UNIFORM Pacific Standard."},
    {-9, "VICTOR Yukon Standard."},
    {-10, "WHISKEY Alaska-Hawaii Standard; Central Alaska (CAT), Hawaii Std (HST)."},
    {-11, "X-RAY Nome."}};

constexpr struct {
    const char* name;
    bool isFlag = false;
    const char* key = name;
} skyLightOptions[] = {{"glare-brightness"},
                       {"glare-luminance-cap"},
                       {"perez-a-scale"},
                       {"perez-b-scale"},
                       {"perez-c-scale"},
                       {"perez-d-scale"},
                       {"perez-e-scale"},
                       {"star-point-size"},
                       {"star-magnitude-adjustment", false, "minimum-magnitude-adjustment"},
                       {"photopic-disc-flare-lines", true},
                       {"lenticular-halos", true},
                       {"max-glare-diameter"},
                       {"max-skylight-luminance"},
                       {"disable-tone-mapping", true}};

BarVariable BindColor(std::function<Vec3()> get, std::function<void(const BarColor&)> set = {}) {
    return BarVariable::With<BarColor>([get] { return BarColor{get().x, get().y, get().z}; }, std::move(set));
}

// Fills the tool bar. The filler lives only while entries are added, so the entries keep no pointer to it.
struct TimeBarFiller {
    WeatherGfx& gfx;
    SkyRenderer& sky;
    platform::ToolBar& bar;

    // A variable whose change makes the sky compute its light anew.
    BarVariable Resyncing(const BarVariable& variable) const {
        const auto set = [&sky = sky, variable](const platform::BarValue& value) {
            variable.set(value);
            sky.dirty = true;
        };
        return {variable.get, set, variable.choices};
    }

    template <class Shown, class Field>
    BarVariable BindTime(Field LocalTime::*field, Shown lowest = std::numeric_limits<Shown>::lowest()) const {
        const auto set = [&gfx = gfx, field, lowest](Shown value) {
            LocalTime time = gfx.GetTime();
            time.*field = value;
            if (value >= lowest) gfx.SetTime(time);
        };
        return Resyncing(
            BarVariable::With<Shown>([&gfx = gfx, field] { return Shown(gfx.GetTime().*field); }, set));
    }

    BarVariable BindLocation(double Location::*field) const {
        const auto set = [&gfx = gfx, field](double value) {
            Location place = gfx.GetLocation();
            place.*field = value;
            gfx.SetLocation(place.latitude, place.longitude, place.altitude);
            gfx.SetTime(gfx.GetTime());  // computes the daylight anew
        };
        return BarVariable::With<double>([&gfx = gfx, field] { return gfx.GetLocation().*field; }, set);
    }

    BarVariable BindOption(std::string_view key, bool isFlag = false) const {
        platform::Atmosphere& air = *sky.GetAtmosphere();
        const auto setNumber = [&air, key](double value) { air.SetOption(key, FormatText("%.3f", value)); };
        const auto setFlag = [&air, key](bool on) {
            air.SetOption(key, on ? "yes" : "no");
            if (key == "disable-tone-mapping") air.SetToneMapping(!on);
        };
        return Resyncing(
            isFlag ? BarVariable::With<bool>([&air, key] { return air.GetFlag(key); }, setFlag)
                   : BarVariable::With<double>([&air, key] { return air.GetNumber(key); }, setNumber));
    }

    void AddTimeAndPlace() const {
        constexpr int32_t firstGregorianYear = 1582;
        bar.AddVariable("Use SL", BarVariable::With<bool>([&sky = sky] { return sky.enabled; },
                                                          [&sky = sky](bool on) { sky.SetEnabled(on); }));
        bar.AddVariable("Time Scale", BarVariable::Of(sky.timeScale), "min=0 max=100 step=0.1");
        bar.AddVariable("Sky Update", BarVariable::Of(sky.resyncThreshold), "min=0 max=100 step=0.1");
        bar.AddVariable("Month", BindTime<int32_t>(&LocalTime::month), "min=1 max=12 step=1");
        bar.AddVariable("Day", BindTime<int32_t>(&LocalTime::day), "min=1 max=31 step=1");
        bar.AddVariable("Year", BindTime(&LocalTime::year, firstGregorianYear), "min=0 max=3000 step=1");
        bar.AddVariable("Time", BarVariable::Of(sky.timeOffset), "min=-1440 max=1440 step=1");
        bar.AddVariable("DST", BindTime<bool>(&LocalTime::daylightSaving));
        bar.AddVariable("Altitude", BindLocation(&Location::altitude), "min=0 max=100000 step=1");
        bar.AddVariable("Latitude", BindLocation(&Location::latitude), "min=-90 max=90 step=0.1");
        bar.AddVariable("Longitude", BindLocation(&Location::longitude), "min=-180 max=180 step=0.1");
        platform::DefineBarChoices("TimeZone Type", timeZones);
        bar.AddVariable("Time Zone", BindTime<int32_t>(&LocalTime::timeZone).From("TimeZone Type"));
    }

    void AddAir() const {
        bar.AddVariable("Turbidity", Resyncing(BarVariable::Of(sky.turbidity)), "min=0 max=1000 step=0.01");
        bar.AddVariable("Visibility", Resyncing(BarVariable::Of(sky.visibility)),
                        "min=0 max=100000 step=100");
        bar.AddVariable("Brightness", BindOption("brightness"), "min=0 max=100 step=0.01");
        bar.AddVariable("Haze Depth", BarVariable::Of(sky.hazeDepth), "min=0 max=100000 step=10");
        bar.AddVariable("Haze Density", BarVariable::Of(sky.hazeDensity), "min=0.0 max=1.0 step=0.001");
        bar.AddVariable("Gamma", BindOption("sky-box-gamma"), "min=0 max=100 step=0.01");
        bar.AddVariable("Light Pollution",
                        Resyncing(BarVariable::Of(sky.GetAtmosphere()->conditions.lightPollution)),
                        "min=0 max=100 step=0.0001");
        for (const auto& [name, isFlag, key] : skyLightOptions)
            bar.AddVariable(name, BindOption(key, isFlag),
                            isFlag ? "group=SkyLight" : "min=0 max=100 step=0.01 group=SkyLight");
        platform::DefineToolBar(" TimeBar/SkyLight opened=false ");
    }

    static void ShowFogEntries(platform::ToolBar& bar, int32_t mode) {
        const auto show = [&](const char* entry, bool shown) { bar.Define(entry, shown ? "show" : "hide"); };
        show("Fog In", mode == Scene::fogLinear);
        show("Fog Out", mode == Scene::fogLinear);
        show("Density", mode != Scene::fogLinear && mode != Scene::fogNone);
        show("Fog Color", mode != Scene::fogNone);
    }

    void AddFog() const {
        constexpr const char* distance = " min=0.0 max=100000.0 step=10.0 group=Fog ";
        Scene& scene = gfx.scene;
        const auto setMode = [&sky = sky, &bar = bar, &scene](int32_t mode) {
            scene.SetFogMode(sky.fogMode = mode);
            ShowFogEntries(bar, mode);
        };
        const auto setIn = [&scene](float value) {
            if (value < scene.GetFogOut()) scene.SetFogIn(value);
        };
        const auto setOut = [&scene](float value) {
            if (value > scene.GetFogIn()) scene.SetFogOut(value);
        };
        platform::DefineBarChoices("Fog Type",
                                   {{0, "Off"}, {1, "Constant"}, {2, "Linear"}, {3, "Exponential"}});
        bar.AddVariable("Fog Mode",
                        Resyncing(BarVariable::With<int32_t>([&sky = sky] { return sky.fogMode; }, setMode))
                            .From("Fog Type"),
                        " group=Fog ");
        bar.AddVariable("Density",
                        BarVariable::With<float>([&scene] { return scene.GetFogDensity(); },
                                                 [&scene](float value) { scene.SetFogDensity(value); }),
                        " min=0.0 max=1.0 step=0.0001 group=Fog ");
        bar.AddVariable("Fog In", BarVariable::With<float>([&scene] { return scene.GetFogIn(); }, setIn),
                        distance);
        bar.AddVariable("Fog Out", BarVariable::With<float>([&scene] { return scene.GetFogOut(); }, setOut),
                        distance);
        bar.AddVariable("Fog Color", BindColor([&sky = sky] { return sky.GetFogColor(); }),
                        " group=Fog readonly ");
        bar.AddVariable("Fog Override", BarVariable::Of(sky.fogOverride),
                        " min=0.0 max=1.0 step=0.01 group=Fog ");
        Vec3& hue = sky.fogOverrideColor;
        bar.AddVariable("Fog Override Color",
                        BindColor([&hue] { return hue; },
                                  [&hue](const BarColor& c) {
                                      hue = {c.r, c.g, c.b};
                                  }),
                        " group=Fog ");
        ShowFogEntries(bar, sky.fogMode == Scene::fogLinear ? Scene::fogLinear : Scene::fogExp);
    }

    void AddLight() const {
        const Scene& scene = gfx.scene;
        bar.AddVariable("Ambient", BindColor([&scene] { return scene.GetAmbientColor(); }), " readonly ");
        bar.AddVariable("Directional", BindColor([&scene] {
                            return scene.GetSun() ? scene.GetSun()->GetColor(ColorKind::diffuse) : Vec3();
                        }),
                        " readonly ");
        if (sky.cloudInstance)
            bar.AddVariable("LocalCloudI", BarVariable::Of(sky.cloudIntensity),
                            " min=0.0 max=2.0 step=0.01 ");
    }
};

}  // namespace

void CreateTimeBar(WeatherGfx& gfx) {
    const TimeBarFiller filler{
        gfx, *gfx.sky,
        NewPlacedBar(timeBarName, 250, 500, "label='Time / Location / Fog' valueswidth='90' fontsize=2")};
    filler.AddTimeAndPlace();
    filler.AddAir();
    filler.AddFog();
    filler.AddLight();
}
