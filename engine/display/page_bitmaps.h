// The bitmaps in which a view keeps the picture of its page, so that the window is refreshed by copying.
//
// With two of them the background has its own, and a change on the page costs no painting of the background.
// With one, both lie in it. Without any, all is painted into the window. When memory is short there may be
// fewer than were asked for, which is slower and nothing worse.
#pragma once

#include "engine/display/dc_state.h"
#include "platform/boxes.h"
#include "platform/geometry.h"

#include <array>
#include <memory>

namespace engine {

struct Layer;

// Clips to boxes in logical units, wherever the mapping brings them.
void clipTo(platform::DeviceContext context, const platform::Boxes &boxes);

class PageBitmap {
public:
    ~PageBitmap() { release(); }
    bool make(platform::Size size);
    void release();
    platform::Size size() const { return size_; }
    platform::Bitmap bitmap() const { return bitmap_; }
    DCState *state() const { return state_.get(); } // null: there is none
    platform::DeviceContext context() const { return state_ ? state_->hdc() : platform::DeviceContext(); }

private:
    std::unique_ptr<DCState> state_;
    platform::Bitmap bitmap_, before_;
    platform::Size size_;
};

class PageBitmaps {
public:
    enum class Model : uint8_t { together = 1, apart = 2, none = 3 };

    explicit PageBitmaps(uint8_t model) { setModel(model); }
    void setModel(uint8_t model);
    Model model() const { return wanted_; }

    // Makes room for a page of this size, and answers the lowest level that is not painted there;
    // level::count when the bitmaps show these layers. Authors see more of them than readers.
    int prepare(platform::Size size, const Layer &page, const Layer &background, bool isAuthor);

    // Whether these layers were the last ones to be painted here.
    bool show(const Layer &page, const Layer &background) const {
        return page_ == &page && background_ == &background;
    }

    // Where a level is painted; null: into the window.
    DCState *stateOf(int level) const;
    bool areApart() const { return bitmaps_[1].state(); }
    const PageBitmap &operator[](size_t number) const { return bitmaps_[number]; }

    bool inUse = false; // by a paint; nobody else may paint or change them meanwhile

private:
    Model wanted_ = Model::together;
    std::array<PageBitmap, 2> bitmaps_;                   // the page, or all; the background alone
    const Layer *page_ = nullptr, *background_ = nullptr; // painted here; only to be compared
    bool forAuthor_ = false;
};

} // namespace engine
