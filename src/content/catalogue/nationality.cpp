#include "content/catalogue/nationality.h"

namespace {
constexpr std::string_view nationalities[] = {
    // clang-format off
    "Albanian", "Algerian", "Alien", "American", "Angolan", "Argentinean", "Armenian", "Australian",
    "Austrian", "Azerbaijani", "Belarusian", "Belgian", "Belizean", "Bhutanese", "Bolivian", "Bosnian",
    "Brazilian", "Bulgarian", "Burkinabe", "Canadian", "Central African", "Chadian", "Chilean", "Chinese",
    "Colombian", "Congolese", "Costa Rican", "Croatian", "Cuban", "Czech", "Danish", "Dominican", "Dutch",
    "Ecuadorian", "Egyptian", "Emirati", "English", "Equatorial Guinean", "Eritrean", "Estonian",
    "Ethiopian", "European", "Fijian", "Finnish", "French", "French Polynesian", "Gabonese", "Gambian",
    "German", "Georgian", "Ghanaian", "Greek", "Guadeloupe", "Guatemalan", "Guinean", "Guyanese", "Haitian",
    "Herzegovinian", "Honduran", "Hungarian", "Icelandic", "Indian", "Indonesian", "Iranian", "Iraqi",
    "Irish", "Israeli", "Italian", "Jamaican", "Japanese", "Jordanian", "Kazakhstani", "Kenyan", "Korean",
    "Kuwaiti", "Kyrgyzstani", "Laotian", "Latvian", "Lebanese", "Liberian", "Libyan", "Liechtensteiner",
    "Lithuanian", "Luxembourgian", "Macedonian", "Malagasy", "Malawian", "Malaysian", "Maldivian", "Malian",
    "Maltese", "Martiniquais", "Masotho", "Mauritanian", "Mauritian", "Mexican", "Moldovan", "Monacon",
    "Mongolian", "Montenegrin", "Mozambican", "Namibian", "Nepalese", "New Zealander", "Nicaraguan",
    "Nigerian", "Nigerien", "North Irish", "Norwegian", "Omani", "Pakastani", "Panamanian",
    "Papua New Guinean", "Palestinian", "Paraguayan", "Peruvian", "Philippino", "Polish", "Portuguese",
    "Puerto Rican", "Qatari", "Reunionese", "Romanian", "Russian", "Rwandan", "Sahrawi", "Salvadoran",
    "Saudi", "Scottish", "Senegalese", "Serbian", "Sierra Leonean", "Singaporean", "Slovakian", "Slovenian",
    "Somali", "South African", "Spanish", "Sri Lankan", "Sudanese", "Surinamese", "Swazi", "Swedish",
    "Swiss", "Syrian", "Taiwan", "Tajikistani", "Tanzanian", "Thai", "Tobagonian", "Togolese",
    "Trinidadian", "Tunisian", "Turkish", "Turkmen", "Ugandan", "Ukrainian", "Uruguayan", "Uzbekistani",
    "Venezuelan", "Vietnamese", "Virgin Islander", "Welsh", "Yemeni", "Zambian", "Zimbabwean",
    // clang-format on
};
}  // namespace

std::span<const std::string_view> GetNationalities() { return nationalities; }

int GetNationalityIndex(std::string_view text) {
    const auto found = std::ranges::find(nationalities, text);
    return found == std::end(nationalities) ? 0 : int(found - nationalities);
}
