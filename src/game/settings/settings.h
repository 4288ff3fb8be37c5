// Settings entries: the lines of the player profile, of Multiplayer.ini and of the controller files. An entry
// has a key, a help comment, a current value and the value that was saved last; the list that it registers
// with at construction reads and writes it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class SmartFile;

class BasePF {
  public:
    std::string key;
    std::string comment;  // written behind the value

    BasePF() = default;
    BasePF(std::string_view entryKey, std::string_view help) : key(entryKey), comment(help) {}
    BasePF(const BasePF&) = delete;  // a `SettingsList` keeps the entry's address
    BasePF& operator=(const BasePF&) = delete;
    virtual ~BasePF() = default;

    virtual void Write(SmartFile& file) const = 0;       // writes the entry's line
    virtual bool Parse(std::string_view valueText) = 0;  // false when the text is no value
    virtual void Revert() = 0;                           // takes the saved value as current
    virtual void Commit() = 0;                           // takes the current value as saved
    virtual bool IsUnchanged() const = 0;                // current equals saved
    virtual void TakeCurrent(const BasePF& other) = 0;   // takes the value of an entry of its kind

  protected:
    void WriteValue(SmartFile& file, std::string_view valueText) const;
};

// The entries of one file in the order of their lines.
class SettingsList {
  public:
    enum Start { openStart };

    SettingsList() = default;
    explicit SettingsList(Start) { SetRegistering(this); }  // entries made after it join the list
    SettingsList(const SettingsList&) = delete;
    SettingsList& operator=(const SettingsList&) = delete;

    // Opens a list, or none, for the entries that this thread makes from now on.
    static void SetRegistering(SettingsList* list);
    static void Register(BasePF& entry);  // does nothing without an open list

    // Reads from the file's position to its end, and gives the number of entries that were found. With the
    // file's name, lines that cannot be used are traced with it and their number.
    int Read(SmartFile& file, std::string_view fileName = {});
    // The section text, then all entries with a key, or only those that differ from their saved values.
    void Write(SmartFile& file, std::string_view section, bool all) const;
    // Writes all entries into a file that replaces the old one only once it is complete.
    [[nodiscard]] bool Save(std::string_view path, std::string_view section) const;
    void RevertAll();
    void CommitAll();
    const std::vector<BasePF*>& GetEntries() const { return entries; }
    BasePF* Find(std::string_view key) const;  // none when no entry has the key

  private:
    std::vector<BasePF*> entries;
};

// A number: bool, float, enumeration or integer. It reads as its current value.
template <class T>
class PFData : public BasePF {
  public:
    T current{}, saved{}, minimum{}, maximum{};

    PFData() = default;
    PFData(std::string_view entryKey, T value, T least, T most, std::string_view help = {},
           bool registers = true) {
        Setup(entryKey, value, least, most, help, registers);
    }
    explicit PFData(std::string_view entryKey, bool value,
                    std::string_view help = {}) requires std::is_same_v<T, bool>
        : PFData(entryKey, value, false, true, help) {}

    // For entries that were made without a key.
    void Setup(std::string_view entryKey, T value, T least, T most, std::string_view help = {},
               bool registers = true) {
        key = entryKey, comment = help;
        current = saved = value, minimum = least, maximum = most;
        if (registers) SettingsList::Register(*this);
    }

    operator T() const { return current; }
    // Stores the value that is nearest in the entry's range, and gives it.
    T SetClamped(T value) {
        if constexpr (std::is_floating_point_v<T>)
            if (value != value) return current;  // not a number
        return current = value < minimum ? minimum : value > maximum ? maximum : value;
    }

    void Write(SmartFile& file) const override;
    bool Parse(std::string_view valueText) override;
    void Revert() override { current = saved; }
    void Commit() override { saved = current; }
    bool IsUnchanged() const override { return current == saved; }
    void TakeCurrent(const BasePF& other) override {
        if (const auto* entry = dynamic_cast<const PFData*>(&other)) current = entry->current;
    }
};

extern template class PFData<bool>;
extern template class PFData<float>;
extern template class PFData<int32_t>;
extern template class PFData<uint32_t>;
extern template class PFData<int16_t>;
extern template class PFData<uint16_t>;
extern template class PFData<uint8_t>;

using PFBool = PFData<bool>;
using PFFloat = PFData<float>;
using PFLong = PFData<int32_t>;  // also for enumerations

// A text. Line ends in it become blanks in the file.
class PFString : public BasePF {
  public:
    std::string current, saved;

    PFString() = default;
    explicit PFString(std::string_view entryKey, std::string_view value = {}, std::string_view help = {},
                      bool registers = true) {
        Setup(entryKey, value, help, registers);
    }
    void Setup(std::string_view entryKey, std::string_view value, std::string_view help = {},
               bool registers = true);

    operator const std::string&() const { return current; }
    void Set(std::string_view value) { current = value; }

    void Write(SmartFile& file) const override;
    bool Parse(std::string_view valueText) override;
    void Revert() override { current = saved; }
    void Commit() override { saved = current; }
    bool IsUnchanged() const override { return current == saved; }
    void TakeCurrent(const BasePF& other) override {
        if (const auto* entry = dynamic_cast<const PFString*>(&other)) current = entry->current;
    }
};

// The heading of a group of entries: "[ name ]".
class PFDataSeparator : public BasePF {
  public:
    PFDataSeparator() = default;
    explicit PFDataSeparator(std::string_view name) { Setup(name); }
    void Setup(std::string_view name);

    void Write(SmartFile& file) const override;
    bool Parse(std::string_view) override { return true; }
    void Revert() override {}
    void Commit() override {}
    bool IsUnchanged() const override { return true; }
    void TakeCurrent(const BasePF&) override {}
};
