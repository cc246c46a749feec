#include "app/shell/scripts_from_outside.h"
#include "platform/program.h"

int main(int count, char **words) {
    return platform::runProgram({.module = "QV40RUN", .argument = "BOOK", .scripts = app::scenarioScripts()},
                                count, words);
}
