// Interest, payments and depreciation. Money that is paid out is negative, so a loan and its payments have
// opposite signs.
#include "app/runtime/builtin.h"
#include "app/runtime/machine/arithmetic.h"
#include "app/runtime/script_errors.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;

// ---- Annuities ----

// What all of them work with. `payments` are made at the end of each period, or at its start.
struct Annuity {
    double rate, periods;
    bool atStart;

    double growth() const { return std::pow(1 + rate, periods); }
    // What payments of 1 add up to.
    double payments() const { return rate == 0 ? periods : (growth() - 1) / rate * (1 + rate * atStart); }

    double futureValue(double payment, double presentValue) const {
        return -(payments() * payment + presentValue * growth());
    }
    double presentValue(double payment, double futureValue) const {
        return -(futureValue + payments() * payment) / growth();
    }
    double payment(double presentValue, double futureValue) const {
        return -(growth() * presentValue + futureValue) / payments();
    }
};

Number annuityFactor(CallRecord &call, Number rate, Number periods) {
    const double r = asReal(rate);
    if (r == 0) return calculate<Divide>(call, periods, rate); // an error
    return checkedReal(call, [=] { return (1 - std::pow(1 + r, -asReal(periods))) / r; });
}
Number compoundFactor(CallRecord &call, Number rate, Number periods) {
    return checkedReal(call, [=] { return std::pow(1 + asReal(rate), asReal(periods)); });
}

Number fv(CallRecord &call, Number rate, Number periods, Number payment, Number presentValue, bool atStart) {
    const Annuity annuity{asReal(rate), asReal(periods), atStart};
    return checkedReal(call, [=] { return annuity.futureValue(asReal(payment), asReal(presentValue)); });
}
Number pv(CallRecord &call, Number rate, Number periods, Number payment, Number futureValue, bool atStart) {
    const Annuity annuity{asReal(rate), asReal(periods), atStart};
    return checkedReal(call, [=] { return annuity.presentValue(asReal(payment), asReal(futureValue)); });
}

bool failWithout(CallRecord &call, Number rate, Number other, uint16_t error) {
    if (asReal(rate) != 0 || asReal(other) != 0) return false;
    CDBSETPLERR(call, error);
    return true;
}
Number pmt(CallRecord &call, Number rate, Number periods, Number presentValue, Number futureValue,
           bool atStart) {
    if (failWithout(call, rate, periods, 8278)) return {};
    const Annuity annuity{asReal(rate), asReal(periods), atStart};
    return checkedReal(call, [=] { return annuity.payment(asReal(presentValue), asReal(futureValue)); });
}
Number nper(CallRecord &call, Number rate, Number payment, Number presentValue, Number futureValue,
            bool atStart) {
    if (failWithout(call, rate, payment, 8277)) return {};
    const double r = asReal(rate), pv = asReal(presentValue), fv = asReal(futureValue);
    return checkedReal(call, [=] {
        if (r == 0) return -(fv + pv) / asReal(payment);
        const double paid = asReal(payment) * (1 + r * atStart) / r;
        return std::log((paid - fv) / (pv + paid)) / std::log(1 + r);
    });
}

// How one payment divides into principal and interest.
enum class Part { principal, interest };
template<Part part>
Number partOfPayment(CallRecord &call, Number rate, Number period, Number periods, Number presentValue,
                     Number futureValue, bool atStart) {
    const double payment = asReal(pmt(call, rate, periods, presentValue, futureValue, atStart));
    const double last = std::trunc(asReal(periods));
    if (call.error || last < 1) return {};
    double number = std::trunc(asReal(period));
    if (number < 1 || number > last) number = last;
    // What is owed after so many periods falls by the principal of each payment. The first one at the start
    // of a period bears no interest yet.
    const auto owed = [=](double after) {
        return Annuity{asReal(rate), after, atStart}.futureValue(payment, asReal(presentValue));
    };
    return checkedReal(call, [=] {
        const double before = atStart ? number - 2 : number - 1;
        const double principal = before < 0 ? payment : owed(before) - owed(before + 1);
        return part == Part::principal ? principal : payment - principal;
    });
}

// ---- Rates, by halving the interval in which they lie ----

template<class Function>
Number rateWhereZero(Runtime &runtime, Number guess, double width, Function function) {
    constexpr int mostSteps = 200;
    constexpr double tolerance = 1e-8;
    bool found = false;
    const Number result = checkedReal(runtime.call, [&] {
        double middle = asReal(guess);
        if (!(middle > -1 && middle <= 1)) middle = 0.1;
        double above = (middle + width) / 2, below = (middle - width) / 2;
        if (function(above) < function(below)) std::swap(above, below);
        for (int i = 0; i < mostSteps && !found; ++i) {
            middle = (above + below) / 2;
            const double rest = function(middle);
            found = std::abs(rest) < tolerance;
            (rest > 0 ? above : below) = middle;
        }
        return middle;
    });
    constexpr uint16_t mayBeBad = 62; // "Calculated value may be bad."
    if (!found) runtime.keepGlobal(runtime.errors.text, Value(engine::valueType::name, mayBeBad));
    return result;
}

Number rate(Runtime &runtime, Number periods, Number payment, Number presentValue, Number futureValue,
            bool atStart, Number guess) {
    return rateWhereZero(runtime, guess, 1, [&](double rate) {
        return asReal(futureValue) -
               Annuity{rate, asReal(periods), atStart}.futureValue(asReal(payment), asReal(presentValue));
    });
}

double worthNow(double rate, const std::vector<double> &flows, bool atStart) {
    double sum = 0, period = atStart ? 0 : 1;
    for (const double flow : flows) sum += flow * std::pow(1 + rate, -period++);
    return sum;
}
Number npv(CallRecord &call, Number rate, Value list, bool atStart) {
    const std::vector<double> flows = numbersOf(call, list);
    return checkedReal(call, [&] { return worthNow(asReal(rate), flows, atStart); });
}
Number irr(Runtime &runtime, Value list, Number guess) {
    const std::vector<double> flows = numbersOf(runtime.call, list);
    if (runtime.call.error) return {};
    return rateWhereZero(runtime, guess, 4, [&](double rate) { return worthNow(rate, flows, false); });
}

// ---- Depreciation ----

Number ddb(CallRecord &call, Number cost, Number salvage, Number life, Number period, Number factor) {
    const auto outOfRange = [&](Number number) {
        CDBSETPLERR(call, engine::errorNumber::outOfRange,
                    number.isInteger ? std::to_string(number.integer) : std::to_string(number.real));
        return Number{};
    };
    const double years = asReal(life), last = asReal(period);
    if (last < 1 || last > years) return outOfRange(period);
    return checkedReal(call, [=] {
        double lost = 0, loss = 0;
        for (double i = 1; i <= last; ++i) {
            const double left = asReal(cost) - lost;
            loss = std::min(left * asReal(factor) / years, left - asReal(salvage));
            if (lost + loss == lost) break; // and so it stays
            lost += loss;
        }
        return loss;
    });
}
Number syd(CallRecord &call, Number cost, Number salvage, Number life, Number period) {
    const double years = asReal(life), number = std::trunc(asReal(period));
    if (number < 1) return {};
    return checkedReal(call, [=] {
        return (years - number + 1) * (asReal(cost) - asReal(salvage)) / (years * (years + 1) / 2);
    });
}

constexpr Binding list[] = {
    {"annuityfactor", bind<annuityFactor>},
    {"compoundfactor", bind<compoundFactor>},
    {"fv", bind<fv>},
    {"pv", bind<pv>},
    {"pmt", bind<pmt>},
    {"nper", bind<nper>},
    {"ppmt", bind<partOfPayment<Part::principal>>},
    {"ipmt", bind<partOfPayment<Part::interest>>},
    {"rate", bind<rate>},
    {"npv", bind<npv>},
    {"irr", bind<irr>},
    {"ddb", bind<ddb>},
    {"syd", bind<syd>},
};

} // namespace

extern constinit const std::span<const Binding> financialRoutines = list;

} // namespace app
