// Little-endian records of binary files, read with their bounds checked.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

// Reading past the end gives zeroes and marks the reader as failed, so that a long record needs one check.
class ByteReader {
  public:
    explicit ByteReader(std::span<const uint8_t> bytes) : data(bytes) {}

    bool Failed() const { return failed; }
    void Fail() { failed = true; }
    size_t Position() const { return position; }
    size_t Remaining() const { return data.size() - position; }
    void Seek(size_t to) {
        failed |= to > data.size();
        position = std::min(to, data.size());
    }
    void Skip(size_t count) { Seek(position + std::min(count, data.size() + 1)); }

    bool Read(void* out, size_t count) {
        if (count > Remaining()) {
            std::memset(out, 0, count);
            position = data.size();
            failed = true;
            return false;
        }
        if (count > 0) std::memcpy(out, data.data() + position, count);
        position += count;
        return true;
    }
    template <class T>
    T Get() {
        static_assert(std::is_trivially_copyable_v<T>);
        T value;
        Read(static_cast<void*>(&value), sizeof value);
        return value;
    }
    template <class... T>
    void Get(T&... values) {
        ((values = Get<T>()), ...);
    }
    // The text in a field of that size, up to its terminator.
    std::string GetText(size_t size) {
        std::string text(size, '\0');
        Read(text.data(), size);
        text.resize(std::min(text.find('\0'), size));
        return text;
    }
    // Reads the records of an array. Fails, without allocating, when fewer bytes are left than that many
    // records need.
    template <class Array>
    bool GetArray(Array& array, size_t count) {
        using T = typename Array::value_type;
        if (count > Remaining() / sizeof(T)) {
            failed = true;
            return false;
        }
        array.resize(count);
        return Read(static_cast<void*>(array.data()), count * sizeof(T));
    }

  private:
    std::span<const uint8_t> data;
    size_t position = 0;
    bool failed = false;
};

class ByteWriter {
  public:
    std::string bytes;

    void Write(const void* data, size_t count) { bytes.append(static_cast<const char*>(data), count); }
    template <class... T>
    void Put(const T&... values) {
        static_assert((std::is_trivially_copyable_v<T> && ...));
        (Write(&values, sizeof values), ...);
    }
    void PutText(std::string_view text, size_t size) {  // always terminated
        text = text.substr(0, size - 1);
        bytes.append(text).append(size - text.size(), '\0');
    }
    void PutZeroes(size_t count) { bytes.append(count, '\0'); }
    template <class Array>
    void PutArray(const Array& array) {
        Write(array.data(), array.size() * sizeof(typename Array::value_type));
    }
    template <class T>
    void Set(size_t position, const T& value) {
        std::memcpy(bytes.data() + position, &value, sizeof value);
    }
};
