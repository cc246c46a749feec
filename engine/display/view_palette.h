// The colours of a page on displays that show 256 at a time: its pictures say which ones they need, and the
// display has them while the page is shown. Other displays have all colours, and nothing is done here.
#pragma once

#include "engine/display/draw_lists.h"
#include "platform/colours.h"

#include <memory>
#include <vector>

namespace engine {

struct BookFile;
struct View;

class ViewPalette {
public:
    ViewPalette() = default;
    ~ViewPalette();
    ViewPalette(const ViewPalette &) = delete;
    ViewPalette &operator=(const ViewPalette &) = delete;

    // Of what the view shows now; 0 when it needs no colours of its own. Objects that have come, gone or
    // changed their pictures are noticed by the draw lists.
    platform::Palette of(View &view);
    void forget() { madeFor_.reset(); }

private:
    std::shared_ptr<const DrawLists> madeFor_;
    std::vector<platform::ColorRef> colors_;
    platform::Palette palette_;
};

// For whoever draws for a book outside of its views: the colours of the system, those that scripts name, and
// those of the book's own palette. 0 on displays with few colours. The caller deletes it.
platform::Palette standardPalette(const BookFile &book);

// Brings the colours of an instance's page to the display, as many as other windows leave room for. Views are
// damaged as a whole when their colours have other numbers than before.
void showColors(Client client);

// For the time of a paint.
class SelectedPalette {
public:
    SelectedPalette(platform::DeviceContext context, platform::Palette palette)
        : context_(context),
          before_(palette ? platform::SelectPalette(context, palette, true) : platform::Palette()) {}
    ~SelectedPalette() {
        if (before_) platform::SelectPalette(context_, before_, true);
    }
    SelectedPalette(const SelectedPalette &) = delete;
    SelectedPalette &operator=(const SelectedPalette &) = delete;

private:
    const platform::DeviceContext context_;
    const platform::Palette before_;
};

} // namespace engine
