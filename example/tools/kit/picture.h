// Pictures painted by formulas: tiling noise, shapes and lettering, written as TGA files.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

struct Paint {
    float r = 0, g = 0, b = 0, a = 1;
};
Paint Mix(const Paint& from, const Paint& to, float part);
Paint operator*(const Paint& paint, float light);  // alpha stays
float Smooth(float from, float to, float value);   // rises smoothly from 0 at `from` to 1 at `to`

// Noise from 0 to 1 that repeats after `period` cells; the octaves double in fineness.
float Noise(float x, float y, int period, int octaves, int seed = 0);

// A number from 0 to 1 that is always the same for the same place.
float Chance(int x, int y, int seed);

class Picture {
  public:
    Picture(int width, int height) : w(width), h(height), pixels(size_t(width) * size_t(height)) {}

    int Width() const { return w; }
    int Height() const { return h; }
    Paint& At(int x, int y) { return pixels[size_t(y) * size_t(w) + size_t(x)]; }

    // Calls the painter with u and v from 0 to 1 at every pixel's middle.
    void Fill(const std::function<Paint(float u, float v)>& painter);
    // Lays a colour over a part, in fractions of the picture.
    void Rect(float left, float top, float right, float bottom, const Paint& paint);
    void Disc(float x, float y, float radius, const Paint& paint);  // the radius in fractions of the height
    // Capital letters and digits; x and y are the middle, size the height of a letter.
    void Text(std::string_view text, float x, float y, float size, const Paint& paint, float weight = 0.16f);
    std::string Encode() const;  // as a TGA file
    void Save(const std::string& path) const;

  private:
    void Blend(int x, int y, const Paint& paint, float cover);
    void Line(float x0, float y0, float x1, float y1, float width, const Paint& paint);  // pixels

    int w, h;
    std::vector<Paint> pixels;
};

void SavePlainPicture(const std::string& folder);  // PLAIN.TGA, for what has only a colour
