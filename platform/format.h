// Formatting by the patterns that stored texts use, and the few sums that belong with it.
//
// Places: %d %i %u %x %X %c take 16 bits, %ld %li %lu %lx %lX take 32, %s a text, %g a real number; flags
// - 0 #, a width, a precision. A missing argument prints nothing.
#pragma once

#include <cfenv>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

namespace platform {

class FormatArgument {
public:
    template<std::integral Number>
    FormatArgument(Number number) : kind_(Kind::number), number_(static_cast<uint32_t>(number)) {}
    FormatArgument(double number) : kind_(Kind::real), real_(number) {}
    FormatArgument(std::string_view text) : kind_(Kind::text), text_(text) {}
    FormatArgument(const std::string &text) : kind_(Kind::text), text_(text) {}
    FormatArgument(const char *text) : kind_(Kind::text), text_(text) {}

    // 32 bits out of a stored list of arguments, where two places of 16 bits take one half each.
    static FormatArgument packed(uint32_t halves) {
        FormatArgument argument(halves);
        argument.kind_ = Kind::packed;
        return argument;
    }

private:
    friend std::string wvsprintf(std::string_view format, std::span<const FormatArgument> arguments);
    enum class Kind : uint8_t { number, packed, real, text } kind_;
    uint32_t number_ = 0;
    double real_ = 0;
    std::string_view text_;
};

std::string wvsprintf(std::string_view format, std::span<const FormatArgument> arguments);

template<class... Arguments>
std::string wsprintf(std::string_view format, const Arguments &...arguments) {
    const std::initializer_list<FormatArgument> list = {FormatArgument(arguments)...};
    return wvsprintf(format, {list.begin(), list.size()});
}

// a x b / c, rounded to the nearest, halves away from zero. Beyond 16 bits, or for c = 0: 32767 or -32768.
int MulDiv(int16_t a, int16_t b, int16_t c);

// What calculations have met since the flags were cleared; nothing of it ever stops a program.
inline constexpr unsigned invalidNumber = FE_INVALID, divisionByZero = FE_DIVBYZERO,
                          numberOverflow = FE_OVERFLOW, numberUnderflow = FE_UNDERFLOW;
unsigned calculationFlags();
void clearCalculationFlags();

} // namespace platform
