// What the program has to do with the statements of scripts that print.
#pragma once

namespace app {

class Program;

// All scripts have ended: a job that one of them has left open is over.
void endLeftSpooler(Program &program);

} // namespace app
