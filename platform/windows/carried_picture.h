// The picture that is carried over all windows, as the rest of the windows needs it: it steps aside when
// pixels below it are drawn, read or moved.
#pragma once

#include "platform/geometry.h"

namespace platform {

// Around whatever touches a part of the screen. They may be nested; the outermost second call brings the
// picture back.
void takeCarriedOff(const Rect &touched);
void putCarriedBack();

class CarriedPause {
public:
    explicit CarriedPause(const Rect &touched) { takeCarriedOff(touched); }
    ~CarriedPause() { putCarriedBack(); }
    CarriedPause(const CarriedPause &) = delete;
    CarriedPause &operator=(const CarriedPause &) = delete;
};

} // namespace platform
