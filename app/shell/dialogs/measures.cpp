/*
 * Converts typed lengths to page units and back through whole thousandths of an inch or
 * centimetre, so the arithmetic stays in integers: 1.5 inches becomes 1500, then 2160 units.
 */
#include "app/shell/dialogs/measures.h"

#include "platform/ini.h"

#include <algorithm>
#include <cctype>

namespace app {

char decimalSign() {
    const std::string sign = platform::GetProfileString("intl", "sDecimal", ".");
    return sign.empty() ? '.' : sign[0];
}

static int rounded(int value, int step) {
    return (value + step / 2) / step * step;
}

std::optional<int> MeasureTextToUnits(std::string_view text, bool isMetric) {
    if (text.starts_with('+')) text.remove_prefix(1);
    const char sign = decimalSign();
    int64_t thousandths = 0;
    int decimals = -1; // none before the sign
    for (const char character : text) {
        if (character == sign && decimals < 0) {
            decimals = 0;
            continue;
        }
        if (!std::isdigit(static_cast<unsigned char>(character))) return std::nullopt;
        // Further digits are dropped only after the digit test, so a letter among them still
        // refuses the text. 1.2345 inches stops at 1234, is rounded to 1235 and gives 1778 units.
        if (decimals == 3) continue; // more precision than there is
        // The cap keeps a long row of digits from overflowing, yet stays above the limit checked
        // below, so such a text is refused.
        thousandths = std::min<int64_t>(thousandths * 10 + (character - '0'), 1'000'000'000);
        if (decimals >= 0) ++decimals;
    }
    for (int missing = std::max(decimals, 0); missing < 3; ++missing) thousandths *= 10;
    if (thousandths > 100'000'000) return std::nullopt;
    const int units = rounded(static_cast<int>(thousandths), 5) * int64_t{144} / (isMetric ? 254 : 100);
    return units > 32767 ? std::nullopt : std::optional(units);
}

std::string UnitsToMeasureText(int units, bool isMetric) {
    if (units == 0) return "0";
    const int thousandths = isMetric ? rounded(units * 254 / 144, 50) : rounded(units * 100 / 144, 5);
    std::string text = std::to_string(thousandths / 1000) + decimalSign();
    // At least one decimal is written: 1000 gives 1.0, and 1250 gives 1.25.
    for (int rest = thousandths % 1000, digit = 100; rest || text.back() == decimalSign(); digit /= 10) {
        text += static_cast<char>('0' + rest / digit);
        rest %= digit;
    }
    return text;
}

} // namespace app
