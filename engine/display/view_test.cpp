#include "engine/display/view_test_fixture.h"
#include "platform/surface.h"

namespace engine {
namespace {

class Views : public PageTest {
protected:
    Views() { window.show(client); }

    ViewWindow window;
};

TEST_F(Views, X) {
    add(objectClass::Rectangle, PageRect{300, 300, 1500, 1200});
    auto &e = add(objectClass::Ellipse, PageRect{900, 600, 2500, 2200});
    CDBSYNCSCREENS(call, client);
    EXPECT_EQ(window.paints, 0);
    DamageObjectExtent(e);
    CDBSYNCSCREENS(call, client);
    EXPECT_EQ(window.paints, 0);
    platform::writePicture(platform::screenSurface(), {0, 0, 400, 300}, "/tmp/v1.png");
}

} // namespace
} // namespace engine
