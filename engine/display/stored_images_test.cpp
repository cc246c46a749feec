/*
 * Stores the picture of a page with shapes on it and on its background, and compares it with the
 * window pixel by pixel, before and after the book is reopened. Then it replaces the picture,
 * stops the storing halfway, changes the size and drops everything. The id of a trial block shows
 * at the end whether all room was given back.
 */
#include "engine/display/stored_images.h"

#include "engine/display/view_test_fixture.h"
#include "platform/bitmaps.h"

namespace engine {
namespace {

class StoredImagesTest : public PageTest {
protected:
    StoredImagesTest() {
        window.show(client);
        add(objectClass::Rectangle, PageRect{300, 300, 1500, 900}).fillColor = {255, 0, 0, 0};
        // Shapes are added to whatever `layer` points to, so it goes to the background for one
        // ellipse and then back to the page.
        layer = LayerPointer(layer->background);
        add(objectClass::Ellipse, PageRect{900, 600, 2500, 2000}).fillColor = {0, 0, 255, 0};
        layer = threadOf(client)->page;
        CDBSYNCSCREENS(call, client);
    }
    // The first pixel that is not as in the window.
    std::optional<platform::Point> wrongPixel() {
        const platform::Bitmap bitmap = storedImage(call, *layer->page());
        const platform::DeviceContext context = platform::CreateCompatibleDC();
        const platform::Bitmap before = platform::SelectObject(context, bitmap);
        std::optional<platform::Point> wrong;
        for (int y = 0; y < 200 && !wrong; ++y)
            for (int x = 0; x < 333 && !wrong; ++x) {
                const uint32_t pixel = platform::screenSurface().pixel(x, y);
                // The screen has red in the high byte and GetPixel in the low one: 0xFF0000 there
                // is 0x0000FF here.
                if (platform::GetPixel(context, x, y) != platform::RGB(static_cast<int>(pixel >> 16),
                                                                       static_cast<int>(pixel >> 8),
                                                                       static_cast<int>(pixel)))
                    wrong = {x, y};
            }
        // A bitmap can't be deleted while it is selected, so the one from before goes back first.
        platform::SelectObject(context, before);
        platform::DeleteDC(context);
        platform::DeleteObject(bitmap);
        return wrong;
    }
    uint32_t blocks() { // ids are given anew when they are free
        CallRecord own;
        const uint16_t id = HugeBlockNew(own, book().file, 1);
        HugeBlockFree(own, book().file, id);
        return id;
    }

    ViewWindow window{{333, 200}};
};

TEST_F(StoredImagesTest, ShowWhatTheWindowShows) {
    const uint32_t free = blocks();
    CDBIMAGESTORE(call, client, false, true);
    EXPECT_EQ(call.status, 0);
    EXPECT_EQ(wrongPixel(), std::nullopt);
    reopen("IMAGES.QVN");
    CDBVIEWPAGE(call, client, pageKind::first);
    layer = threadOf(client)->page;
    EXPECT_EQ(wrongPixel(), std::nullopt);

    add(objectClass::Rectangle, PageRect{0, 0, 900, 900}).fillColor = {0, 255, 0, 0};
    CDBIMAGESTORE(call, client, false, true);
    EXPECT_EQ(storedImages(call, *layer->page()).size(), 1u) << "one for each display";
    // Goes on while nothing is done, and stops at the first report of some bytes.
    const auto stopped = [](size_t, size_t done) { return done == 0; };
    CDBIMAGESTORE(call, client, false, true, stopped);
    EXPECT_EQ(call.status, status::stoppedByUser);
    EXPECT_EQ(storedImages(call, *layer->page()).size(), 1u);

    // The picture keeps the size of its layer, so another size of the background makes it invalid.
    DispatchSet(call, layer->background->record, property::size, 4000, 2000);
    EXPECT_TRUE(DispatchGet(call, layer->record, property::imageInvalid));
    // Drops the invalid picture on the way, and keeps the new one with the new size.
    CDBIMAGESTORE(call, client, false, true);
    EXPECT_FALSE(DispatchGet(call, layer->record, property::imageInvalid));
    DispatchSet(call, layer->record, property::storeimage, false);
    EXPECT_TRUE(storedImages(call, *layer->page()).empty());
    EXPECT_EQ(blocks(), free) << "their room is free";
}

} // namespace
} // namespace engine
