/*
 * Checks the lenient JSON parser and the server details that are sent as JSON. Parsed values are
 * turned back into a short text, so that a whole tree can be compared with one expected string.
 * The details are written, read back and then read again with keys spoilt.
 */
#include "net/web/json.h"

#include <gtest/gtest.h>

#include "net/serverlisting.h"

namespace {

using namespace wTavik;

// Recursive: an array becomes "[1;2;]" and an object "{a=1;}". Quotes mark strings, so '1' and 1
// stay distinct.
std::string Show(const JSON_Value* value) {
    std::string shown;
    if (const auto* array = dynamic_cast<const JSON_Array*>(value)) {
        for (size_t i = 0; i < array->Size(); ++i) shown += Show(array->Get(i)) + ";";
        return "[" + shown + "]";
    }
    if (const auto* object = dynamic_cast<const JSON_Object*>(value)) {
        for (const auto& [key, member] : object->members)
            shown += Narrow(key) + "=" + Show(member.get()) + ";";
        return "{" + shown + "}";
    }
    // What is neither array nor object must be a scalar, or the reference cast throws.
    shown = Narrow(dynamic_cast<const JSON_Scalar&>(*value).GetValue());
    return dynamic_cast<const JSON_String*>(value) ? "'" + shown + "'" : shown;
}

// Values at the top level are joined without a separator. Text without any value gives "", which
// is not the same as "fails".
std::string Parse(const std::string& text, bool decodeEscapes = true) {
    JSON_Parser parser;
    if (!parser.ParseJson(Widen(text), decodeEscapes)) return "fails";
    std::string shown;
    for (size_t i = 0; i < parser.Size(); ++i) shown += Show(parser.Get(i));
    return shown;
}

TEST(Json, IsLenientInItsOwnWay) {
    const std::pair<std::string, std::string> cases[] = {
        {"no value", ""},
        {"[] x {}", "[]{}"},
        {"[1,,-2.5,-]", "[1;-2.5;-;]"},
        {"[1 ,2]", "fails"},
        {"[1e3]", "fails"},
        {"[1.2.3]", "fails"},
        {"[1", "fails"},
        {"[tRuE,false,null", "[true;false;null;]"},
        {"[tru]", "fails"},
        {R"({"a":1,"a":2,})", "{a=1;}"},
        {R"({"n":5 })", "fails"},
        {R"({"k"})", "{}"},
        {R"({k:1})", "fails"},
        {R"({"a":TRUE, "b":1})", "fails"},
        {R"({"a":TRUE, "b"})", "{a='b';}"},
        {R"({ "b" : [{"c":"x)", "{b=[{c='x';};];}"},
        {R"(["\u00e9a\nb\"\\"])",
         "['\xe9"
         "anb\"\\';]"},
        {std::string(65, '['), "fails"},
        {std::string(1000000, '['), "fails"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(Parse(text), expected) << text.substr(0, 40);
    // Depth 64 is the last that is accepted, as 65 fails above.
    EXPECT_NE(Parse(std::string(64, '[')), "fails");
    // Without decoding, the array's own string keeps its backslash, but the one inside the object
    // is still decoded.
    EXPECT_EQ(Parse(R"(["\n",{"a":"\n"}])", false), R"(['\n';{a='n';};])");
}

TEST(ServerDetails, TravelAsJsonWithoutThePassword) {
    ServerDetails details{"Game", "secret", 1, 2, 3, 4, 5, 6, 7, 8, -1, 10, true, false, 11};
    std::string json = details.ToJson();
    // The -1 in laps_left is written as an unsigned 32-bit number and has to come back as -1.
    EXPECT_EQ(json, R"({"game_name":"Game","aids":1,"ping":2,"packed_flags":3,"stream":4,"num_ai":5,)"
                    R"("special_pack":6,"damage_mult":7,"rules":8,"laps_left":4294967295,"time_left":10,)"
                    R"("fixed_setups":true,"fixed_upgrades":false,"finish_type":11})");
    ServerDetails read;
    ASSERT_TRUE(read.FromJson(json));
    // The password is not in the JSON, so it is cleared before comparing.
    details.password.clear();
    EXPECT_EQ(read, details);

    // Each replace changes `json` itself. A missing "rules" is accepted, so the failure below is
    // due to "finish_type".
    EXPECT_TRUE(read.FromJson(json.replace(json.find("rules"), 1, "x")));
    ServerDetails untouched;
    EXPECT_FALSE(untouched.FromJson(json.replace(json.find("finish_type"), 1, "x")));
    EXPECT_FALSE(untouched.FromJson("[]"));
    // A failed read must leave its target as it was.
    EXPECT_EQ(untouched, ServerDetails());
}

}  // namespace
