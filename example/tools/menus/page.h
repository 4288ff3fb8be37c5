// Pages and their widgets, as the files beside this one describe them and as they are written to the script.
// A text that does not fit its place stops the generator.
#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "look.h"

class Widget {
  public:
    Widget(std::string_view type, const Box& box, const Style& style);

    Widget& Name(std::string_view name);
    Widget& Caption(int number, std::string_view text);  // 1 to 3; their meaning depends on the type
    Widget& Tip(std::string_view text);                  // wrapped to at most three lines
    Widget& Line(std::string_view line);                 // any other key of the block
    Widget& CustomData(const std::vector<std::string>& lines);
    Widget& Retype(std::string_view newType);
    Widget& Restyle(const Style& newStyle);

    // What a click does, in this order, after the type's own work has succeeded.
    Widget& GoTo(std::string_view page);
    Widget& Run(std::string_view command);
    Widget& Click(std::string_view widget);
    Widget& GoBack();
    Widget& CloseDialog();
    Widget& ForgetActions();
    Widget& OnPress();  // the actions follow the press instead of the release

    std::string Write(const std::string& indent) const;

  private:
    Widget& Key(std::string_view key, std::string_view text);

    std::string type;
    Box box;
    std::string style;
    std::string_view trigger = "RELEASE";
    std::vector<std::string> lines, actions, customData;
};

enum class Align { left, centre, right };

struct ListColumn {
    std::string title;
    int x = 0;  // from the row's beginning; a column reaches to the next
    Align align = Align::left;
};

// A line of a group of settings. The words in its type's name tell what it is shown as.
struct Row {
    std::string type, label, tip = {};
};

// What pages and layers have in common. Later widgets lie over earlier ones, also for the pointer.
class Board {
  public:
    explicit Board(Look& sharedLook) : look(sharedLook) {}

    Widget& Add(const Box& box, std::string_view type, const Style& style);
    Widget& Add(const Box& box, std::string_view type) { return Add(box, type, look.Text(Type::body)); }

    void Plate(const Box& box, const Paint& paint = colour::well);
    Widget& Label(const Box& box, std::string_view text, Type font = Type::body, Align align = Align::left);
    // Adds a text, wrapped to the width of the box, and gives the height that it took.
    int Paragraph(const Box& box, std::string_view text, Type font = Type::muted);
    void Heading(const Box& box, std::string_view text);
    Widget& Value(const Box& box, std::string_view type, Type font = Type::body, Align align = Align::left);

    static constexpr std::string_view plainButton = "Generic_Button_Normal";
    Widget& Button(const Box& box, std::string_view caption, std::string_view type = plainButton,
                   Look::Button kind = Look::Button::plain);

    // Each function adds a row with its label on the left. `field` is the width of what stands right of the
    // label; 0 takes the usual width.
    Widget& Spin(const Box& box, std::string_view type, std::string_view label, int field = 0,
                 int second = 0);
    Widget& Slider(const Box& box, std::string_view type, std::string_view label);
    static Box GetSliderTrack(const Box& row);  // the part of the row that is the widget
    Widget& CheckBox(const Box& box, std::string_view type, std::string_view label);
    Widget& Toggle(const Box& box, std::string_view type, std::string_view label);
    Widget& Input(const Box& box, std::string_view type, std::string_view label = {});
    Widget& Reading(const Box& box, std::string_view type, std::string_view label);
    Widget& AddRow(const Box& box, const Row& row);
    // A heading, unless it is empty, and the rows below it.
    void Group(Column& column, std::string_view heading, const std::vector<Row>& rows);

    // A heading, and rows that a box of the given type collects. The box scrolls when they do not fit.
    void Group(Column& column, std::string_view heading, std::string_view boxType,
               const std::vector<Row>& rows);
    void CollectingBox(const Box& first, std::string_view boxType, int rows);  // adds the box alone

    // The titles of the columns, if they have any, take the top of the box.
    Widget& List(const Box& box, std::string_view type, const std::vector<ListColumn>& columns = {{}});
    Widget& Tree(const Box& box, std::string_view type);
    Widget& CheckList(const Box& box, std::string_view type);
    void MessageLine();  // the program's messages, below the footer

    Look& look;

  protected:
    std::string WriteWidgets(const std::string& indent) const;

  private:
    void LabelRow(const Box& box, std::string_view label, int room);

    std::deque<Widget> widgets;
};

class Page : public Board {
  public:
    Page(Look& sharedLook, std::string_view pageName, std::string_view pagePurpose, std::string backdrop);

    Widget& OnEscape(Widget& widget);  // names the widget, so that the key finds it
    Widget& OnEnter(Widget& widget);
    // The button that leads on.
    Widget& Primary(std::string_view caption, std::string_view type = plainButton);

    const std::string& GetName() const { return name; }
    std::string Write() const;

    Widget* back = nullptr;  // the button that leads back, which Escape presses as well

  private:
    std::string name, purpose, background, keys;
};

// A question over the page that raised it, with a button that closes it.
struct DialogPage {
    Page& page;
    Box body;  // what the text has left free

    Widget& Cancel() const { return *page.back; }
    // The button that confirms, which Enter presses as well.
    Widget& Confirm(std::string_view caption, std::string_view type = Board::plainButton) const;
    Widget& Input(std::string_view type, std::string_view label);  // Enter in it confirms, too
    Box NextRow();
};
