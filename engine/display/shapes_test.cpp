/*
 * Checks that the corners of a rounded rectangle keep to a third of its sides: 10 of 30, then 100
 * of 300.
 */
#include "engine/display/page_test_fixture.h"

namespace engine {
namespace {

class Shapes : public PageTest {};

TEST_F(Shapes, KeepTheCornersOfRoundedRectanglesInProportion) {
    auto &object = add<data::RoundedRectangle>(objectClass::RoundedRectangle, {0, 0, 30, 300});
    EXPECT_EQ(object.cornerWidth, 10);
    set(object, property::size, 300, 300);
    EXPECT_EQ(object.cornerHeight, 100);
}

} // namespace
} // namespace engine
