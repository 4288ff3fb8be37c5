/*
 * Builds widgets and pages from styles and pictures that a page's look defines. The four functions
 * for widgets return what they add, so that a caller can chain more onto it. AddView makes a whole
 * page whose row of tabs comes from the caller's table, so pages that share a table lead to one
 * another. PaintFallbackPictures adds no widget and only gives the look pictures under fixed file
 * names.
 */
#include "browsing.h"

#include "foundation/text.h"

// A spin box of a catalogue. Its up arrow goes back in the list, so the two arrows change places.
Widget& AddPicker(Page& page, const Box& box, std::string_view type, std::string_view label) {
    // Indexes into the style that Spin returns: offsets 4 and 5 trade places with 6 and 7, and
    // frame 3 with frame 4. A change to the order there has to be followed here.
    constexpr size_t downCorners = 4, upCorners = 6, downFrame = 3, upFrame = 4;
    constexpr int labelWidth = 72;
    Style style = page.look.Spin(box.width, box.width - (label.empty() ? 4 : labelWidth));
    style.name += "Picker";
    for (const size_t corner : {0, 1})
        std::swap(style.offsets[downCorners + corner], style.offsets[upCorners + corner]);
    std::swap(style.frames[downFrame], style.frames[upFrame]);
    return page.Add(box, type, page.look.Define(style)).Caption(1, label).Caption(2, "l").Caption(3, "dac");
}

Widget& AddFacts(Page& page, const Box& box, std::string_view type, std::string_view file) {
    constexpr std::string_view bothAcrossTheRow = "8L0 0R0";
    return page.List(box, type).Caption(1, file).Caption(2, bothAcrossTheRow);
}

Widget& AddCarousel(Page& page, int row, std::string_view type, bool labelled) {
    // Moved down by 8 at the same height, the carousel ends 8 nearer to the hint in row + 9, which
    // is inset by as much.
    Box box = Grid(0, 12, row, 9);
    box.y += 8;
    page.Label(Grid(0, 12, row + 9).Inset(0, 8),
               "Hold the mouse button on either side to move on. The one in the middle is chosen.",
               Type::note, Align::centre);
    return page.Add(box, type, page.look.Define({.name = "Carousel", .fonts = {Type::strong}}))
        .CustomData({"ItemSizes=\"17 35 100 35 17\"", labelled ? "TextX1=0.06" : "TextX1=-1", "TextX2=-1",
                     "TextY=0.05", "TextScale=0.65"});
}

Widget& AddPictureList(Page& page, const Box& box, std::string_view type, CardSize item) {
    constexpr int gap = 8, line = 3;
    // The line lies in the gap below an item: for one 50 high the picture is 58 high and the line
    // runs from 52 to 55. The name holds the size, since items of another size need pictures of
    // their own.
    const auto underline = [&](const char* name, const Paint& paint) {
        return page.look.Paint(
            FormatText("%s_%dx%d", name, item.width, item.height), item.width, item.height + gap,
            [&](Picture& picture) {
                PaintBox(picture, {0, float(item.height + 2), float(item.width), line}, 1, paint);
            });
    };
    const Style& style = page.look.ScrollBox(
        FormatText("Pictures%d", item.width), box.width + Look::scrollBarWidth, box.height + gap,
        {underline("chosen", colour::gold), underline("pointed", colour::muted)}, false);
    // Width and height come from the style and not from the box, so that widget and style agree on
    // the room for scroll bar and gap.
    return page.Add({box.x, box.y, style.width, style.height}, type, style)
        .Caption(1, FormatText("%d,%d", item.width, item.height))
        .Caption(2, FormatText("%d %d l", gap, gap));
}

Page& AddView(Menus& menus, Section section, std::span<const BrowserView> views, std::string_view name,
              std::string_view under) {
    // `name` has to be the page of one of the views, since the purpose is read straight from the
    // entry found.
    Page& page =
        menus.AddPage(section, name, std::ranges::find(views, name, &BrowserView::page)->purpose, under);
    const Box row = Grid(0, 12, 0);
    page.Plate(row);
    // Each tab is as wide as its title needs and starts where the last one ended. Nothing wraps,
    // so all titles together must fit the row.
    for (int left = row.x; const BrowserView& view : views) {
        const Box box{left, row.y, MeasureText(Type::strong, view.title) + 3 * padding, row.height};
        if (view.page == name) page.Plate(box, colour::hover);
        page.Button(box, view.title, Board::plainButton, Look::Button::tab).GoTo(view.page);
        left = box.Right();
    }
    return page;
}

void PaintFallbackPictures(Look& look) {
    // A faded chequered flag.
    const auto paintChequers = [&](const char* file, CardSize size) {
        look.Paint(file, size.width, size.height, [&](Picture& picture) {
            picture = MakeCard(size, colour::night);
            const float side = float(size.height) / 8;
            // Five columns by four rows, of which each second square is painted. As five is odd,
            // the rows alternate: 0, 2 and 4 fill columns 0, 2 and 4 of the first row, 6 and 8
            // fill columns 1 and 3 of the next.
            for (int i = 0; i < 20; i += 2)
                PaintBox(picture,
                         {float(size.width) / 2 + (float(i % 5) - 2.5f) * side, float(2 + i / 5) * side, side,
                          side},
                         0, colour::faint);
        });
    };
    paintChequers("default_KVN_Background.tga", card::large);
    paintChequers("DEFAULT_KVN_ICON.TGA", card::medium);
    // The picture for nationalities without a flag, which are most.
    look.Paint("DFCarIcon.bmp", card::flag.width, card::flag.height, [](Picture& picture) {
        picture.Fill([](float, float) { return colour::night; });
        Lettering(16, 0.92f).PaintCentred(picture, "No picture", float(picture.Width()) / 2,
                                          float(picture.Height()) / 2, colour::faint);
    });
    for (const char* file : {"dfoptionsbk.jpg", "DFMainBk.jpg"}) paintChequers(file, card::banner);

    // Laid over the pictures of carousels, to part them from their neighbours.
    for (const char* file : {"DEFAULT_KVN_INSTALLED.TGA", "DEFAULT_KVN_INSTALLED_OUT.TGA"})
        look.Paint(file, card::large.width, card::large.height, [](Picture& picture) {
            constexpr float edge = 4;
            for (const float x : {0.0f, float(picture.Width()) - edge})
                PaintBox(picture, {x, 0, edge, float(picture.Height())}, 0, colour::night);
        });
}
