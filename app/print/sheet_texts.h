// The header and the footer of the book on printed sheets.
#pragma once

#include "app/print/printer.h"
#include "engine/values/value.h"

#include <string>

namespace app {

class Program;

class SheetTexts {
public:
    explicit SheetTexts(Program &program) : program_(program) {}

    // On the sheet that has just begun, above and below the room that pages have there. Sheets are counted
    // here.
    void print(const OpenPrinter &printer, const platform::Rect &room);
    // What the codes in a text stand for on the next sheet.
    void sayCodes(engine::Value field);

private:
    Program &program_;
    std::string date_, time_; // as they were at the first sheet
    int sheets_ = 0;
};

} // namespace app
