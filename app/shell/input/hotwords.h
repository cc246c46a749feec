// Hotwords in viewers.
#pragma once

namespace app {

class Program;
struct Viewer;

// As sysHotwordsShown has it: with their colours and frames, or like the words around.
void showHotwords(const Program &program, const Viewer &viewer);

} // namespace app
