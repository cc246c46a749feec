#include "app/print/settings.h"

#include "platform/machine.h"

namespace app {

data::PrintSettings PrintSettings::defaults() {
    constexpr uint16_t inch = 1440;
    data::PrintSettings values{};
    values.pageRange = 2;
    values.reportRange = 3;
    values.down = values.across = 1;
    values.groupsAcross = 1;
    values.fieldNames = 1;
    values.leftMargin = values.rightMargin = values.topMargin = values.bottomMargin = inch;
    values.gutterWidth = values.gutterHeight = inch / 4;
    values.style = printStyle::pages;
    values.borders = 1;
    values.labelWidth = inch * 3 / 2;
    return values;
}

PrintSettings &printSettings() {
    return platform::own<PrintSettings>();
}

} // namespace app
