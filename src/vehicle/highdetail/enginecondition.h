// The full model's engine as it ages: its oil and water, and how long it still lasts. Temperatures in kelvin.
#pragma once

#include <array>

struct EngineDefinition;

class EngineCondition {
  public:
    void Setup(const EngineDefinition& definition, double radiatorDraft, double ambient);
    void SetRadiator(double setting);

    double oilTemperature = 0, waterTemperature = 0, oilLimit = 0;
    double oilGauge = 0;  // pressure
    // The engine's speed is in rad/s. The speeds of the car and of the wind are in m/s along the car.
    void UpdateTemperatures(double step, double speed, double fuelRate, double carSpeed, double windSpeed);

    double life = 0;       // s; at 0 the engine fails, then it counts on while the car stands
    double extraWear = 0;  // of an engine that limps on after a failure
    bool IsFailed() const { return life <= 0; }
    void Ruin();  // it fails in the next step
    // Wears the engine for one step. True when it fails now.
    bool Wear(double step, double speed, double factor);
    // Lets the effects of a failure die down while the car stands.
    void CoolDown(double step, bool stands);

    // White smoke, black smoke, flames, up to 1. Below 0, on an engine that limps on: shown only under load.
    std::array<double, 3> failureEffects{};
    bool ShowsFailure() const { return failureEffects != std::array<double, 3>{}; }
    void ShowNextFailure();  // a development key goes through the effects

  private:
    void Fail(bool heavy, bool bySpeed);

    double combustionHeat = 0, engineSpeedHeat = 0, oilMinimumCooling = 0;
    std::array<double, 2> oilWaterHeatTransfer{};
    double waterMinimumCooling = 0, radiatorCooling = 0, radiatorDraft = 0;
    std::array<double, 2> radiatorCoolingTerms{};  // constant term, and factor of the setting
    double wearSpeed = 0, wearSpeedScale = 0, wearTemperature = 0, wearTemperatureScale = 0;
};
