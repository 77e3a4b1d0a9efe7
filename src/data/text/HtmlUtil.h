#pragma once
#include <string>

// Markup for labels. What is put in is taken as markup itself: text that a player wrote goes through
// escapeMarkup (base/Text.h) first.
namespace HtmlUtil {

std::string color(std::string_view content, std::string_view color);  // "#ff0000"
std::string color(std::string_view content, uint32_t color);
std::string sizeColor(std::string_view text, std::string_view color = {}, int size = 0);
inline std::string bold(std::string_view content) { return "<b>" + std::string(content) + "</b>"; }
inline std::string br(std::string_view content) { return std::string(content) + "\n"; }
// A link: `data` comes back to the owner of the label when it is tapped.
std::string href(std::string_view content, std::string_view data, std::string_view color = "#FF0000");
std::string hrefAndU(std::string_view content, std::string_view data, std::string_view color = "#FF0000");
std::string MakeLeading(std::string_view content, int leading = 5);

// Names that players choose. A wide character counts 2, a letter 1.
// Why a name is refused, behind `prefix` and coloured; "" when it is not.
std::string nameTip(std::string_view name, std::string_view prefix, std::string_view color, int minChar = 2,
                    int maxChar = 12);
std::string nameSub(std::string_view name, int maxChar = 12);  // shortened to fit

}  // namespace HtmlUtil
