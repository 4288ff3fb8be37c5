// One adjustable quantity of a car: a row of equally spaced values, of which one is chosen by its index.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class KeywordFile;
class SmartFile;

// Cuts a value to a whole number of at most a million, since a car's files may say anything.
[[nodiscard]] int32_t ToWhole(double value);

// What the vehicle file says about one choice of a parameter.
struct SpecialChoice {
    enum Part { prefixPart = 0, suffixPart = 1, valuePart = 2 };

    std::string prefix, suffix;  // shown in place of the value; the suffix is translated
    std::string value;           // tooth counts of a gear, or the gears of a ratio set

    void SetText(Part part, std::string_view text, bool append = false);
};

struct GarageParameter {
    double min = 0, step = 0;  // SI units, angles in radians
    int choices = 1;
    int chosen = 0;
    int defaultChoice = 0;                // the vehicle file's own setting
    bool present = true;                  // the car has it
    bool locked = false;                  // the rules of the series forbid changing it
    std::string valueText;                // the chosen value as the garage shows it, at most 31 characters
    std::vector<SpecialChoice> specials;  // none, or one per choice

    double GetValue(int choice) const { return min + choice * step; }
    double GetValue() const { return GetValue(chosen); }
    double GetMaximum() const { return GetValue(choices - 1); }
    void Choose(int index) { chosen = index <= 0 ? 0 : index >= choices ? choices - 1 : index; }
    void SetChoices(int count) {
        choices = count > 1 ? count : 1;
        Choose(chosen);
    }
    int FindNearest(double value) const;  // the first choice with the smallest distance

    void Reset() { *this = GarageParameter(); }
    void ResetTo(double value) { Reset(), min = value; }  // a single choice
    // Takes a line with one of the keys <name>Range, <name>Setting and <name>Special. The scale turns the
    // file's unit into the one kept here.
    bool Read(KeywordFile& file, std::string_view name, double scale = 1);
    // Writes the line of a setup file, as a comment when the car's default is chosen.
    void WriteLine(SmartFile& file, std::string_view key) const;
    // Chooses by a slider: 0 is the first choice, 0.5 the default, 1 the last.
    void SetFromFraction(float fraction);

  private:
    void ReadSpecial(KeywordFile& file);
};
