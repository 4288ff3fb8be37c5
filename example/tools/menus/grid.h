// The one grid that all pages stand on: twelve columns and fourteen rows between the tabs and the footer.
#pragma once

#include <stdexcept>

struct Box {
    int x = 0, y = 0, width = 0, height = 0;

    constexpr int Right() const { return x + width; }
    constexpr int Bottom() const { return y + height; }
    constexpr Box Inset(int across, int down) const {
        return {x + across, y + down, width - 2 * across, height - 2 * down};
    }
    // The box is divided into `count` equal parts, side by side; gives one of them.
    constexpr Box Part(int index, int count, int gap = 4) const {
        const int each = (width + gap) / count;
        return {x + index * each, y, each - gap, height};
    }
};

inline constexpr Box wholeScreen{0, 0, 1280, 720}, topBar{0, 0, 1280, 68}, tabBar{48, 76, 1184, 36};
inline constexpr int columnCount = 12, columnPitch = 100, gutter = 16;
inline constexpr int rowCount = 14, rowPitch = 36, rowHeight = 32, firstRowTop = 128;
inline constexpr int padding = 12;  // between the edge of a tile and its text

constexpr Box Grid(int column, int columns, int row, int rows = 1) {
    if (column + columns > columnCount || row + rows > rowCount) throw std::logic_error("outside the grid");
    return {tabBar.x + column * columnPitch, firstRowTop + row * rowPitch, columns * columnPitch - gutter,
            (rows - 1) * rowPitch + rowHeight};
}

// The way back stands in the first two columns, the way on in the last two.
constexpr Box Footer(int column, int columns = 2) {
    return {tabBar.x + column * columnPitch, 648, columns * columnPitch - gutter, 40};
}

// Hands out the rows of some columns from the top down.
struct Column {
    int column = 0, columns = 4, row = 0;

    constexpr Box Next(int rows = 1) {
        row += rows;
        return Grid(column, columns, row - rows, rows);
    }
    constexpr Box Rest() { return Next(rowCount - row); }
};
