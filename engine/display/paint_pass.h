// Painting a view: from a damaged page to pixels in the client's window.
//
// The engine never paints by itself. It asks the client with event 44 (`paint`), and only the client knows
// how its window shows the page. Its answer is to bring a context and call the painter of the request:
//
//     case event::paint: {
//         auto &request = *event.argument.to<PaintRequest>();
//         if (!request.context) request.context = GetDC(window), and release it afterwards;
//         SetWindowOrg(request.context, scrolled.x, scrolled.y);
//         request.paint(request, nullptr, SRCCOPY);
//     }
//
// The context must be fresh, save for its mapping: logical units are pixels of the page, whose corner is 0,
// 0. The painter draws what is damaged, and in addition the rectangle that it is given: whoever paints into
// an empty bitmap first (for a magnified page, or an effect) passes what the bitmap shall hold, and copies
// that on by itself.
//
// When nobody asks for a context, the damage waits. When the window needs a part again that was covered,
// call CDBPAINTCLIENT; after objects have changed, CDBSYNCSCREENS.
#pragma once

#include "engine/call_record.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <functional>

namespace engine {

struct PaintRequest;
// The rectangle is in pixels of the page, and may be null. The operation is the code of a copy (SRCCOPY).
using Painter = std::function<void(PaintRequest &request, const platform::Rect *area, uint32_t operation)>;

// The argument of event 44. The client may change it while it handles the event.
struct PaintRequest {
    platform::DeviceContext context; // to paint into; 0: the client takes that of its window
    platform::Rect area;             // what will be painted lies in here; pixels of the page
    Painter paint;                   // IMDRAWLEVELS or IMBITBLT
    Client instance;
    bool drawsDirectly = false; // some objects are drawn into the context, and not into a bitmap before
    bool printing = false;
    bool mayWait = false; // a client that doesn't paint now is asked again
};

// Paints what is damaged: the objects into the bitmaps of the view, those into the context, and on top of
// them the objects that are drawn directly. Without a context only the bitmaps are painted.
void IMDRAWLEVELS(PaintRequest &request, const platform::Rect *area, uint32_t operation);
// Copies from the bitmaps alone, with any operation. Nothing else is brought up to date.
void IMBITBLT(PaintRequest &request, const platform::Rect *area, uint32_t operation);

// ---- Asking for a paint ----

// Paints a part of the page (page units) again, and all that is damaged, into the given context or, without
// one, into that of the client. Status 19: no page is shown. `region`, in pixels of the page, may take the
// place of the rectangle.
void CDBPAINTCLIENT(CallRecord &call, Client instance, const platform::Rect &rect,
                    platform::DeviceContext context, platform::Region region = {});
// Paints what has been damaged in all views of the client's book, its own first.
void CDBSYNCSCREENS(CallRecord &call, Client client);
// Paints what has been damaged in one view, if anything.
void RequestPaint(Client instance);
// Paints every view anew.
void IMDRAW();
// The next paint covers the rectangle around all damage, without gaps.
void CDBUNIONDAMAGE(Client instance);

// ---- Effects of the client, on the bitmaps: 0 the page, 1 its background alone ----

void IMBLACKOUTBMP(int bitmap);
void IMINVERTBMP(int bitmap);
void IMSHOWBMP(int bitmap); // in all views, by IMBITBLT

} // namespace engine
