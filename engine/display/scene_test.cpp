// Pages with everything that shapes can look like, to be checked and to be looked at: the pictures lie in the
// folder `pictures` beside the test program.
#include "engine/display/view_test_fixture.h"

#include <filesystem>

namespace engine {
namespace {

constexpr platform::Size seen{250,
                              180}; // pixels of the page; all of them fit on the screen four times as large
constexpr int magnified = 4;
// Counts into the list of classes in addShapes: 0 to 5 are filled shapes, 6 to 9 are Line,
// AngledLine, Arc and Curve.
constexpr int shapeRows = 9, shapeColumns = 10, firstLine = 6; // the columns from here on are not filled

class Scenes : public PageTest {
public:
    Scenes() { window.show(client); }

    // Where a cell of a grid lies, with some room around it.
    static PageRect cell(int column, int row, int columns, int rows) {
        // A pixel is 15 page units, so the page is 3750 by 2700 of them. With 10 columns and 9
        // rows a cell is 375 by 300, and the room of 45 takes 3 pixels off each side: cell (1, 0)
        // goes from 420 to 705 across and from 45 to 255 down.
        const int width = seen.width * 15 / columns, height = seen.height * 15 / rows;
        constexpr int room = 45;
        return {column * width + room, row * height + room, (column + 1) * width - room,
                (row + 1) * height - room};
    }
    void decorate(PageObject &object, int penIndex, int pattern, bool isTransparent) {
        EXPECT_TRUE(set(object, property::linestyle, penIndex));
        // Classes without a pattern have a null pointer here, and aren't asked to take one.
        if (RecordStyles(&object).pattern) {
            EXPECT_TRUE(set(object, property::pattern, pattern));
        }
        EXPECT_TRUE(set(object, property::strokecolor, platform::RGB(0, 0, 160)));
        EXPECT_TRUE(set(object, property::fillColor, platform::RGB(255, 220, 90)));
        EXPECT_TRUE(set(object, property::transparent, isTransparent));
    }
    // Shows what is transparent.
    void addBand(int row, int rows) {
        // The band covers the lower half of the row, from the left edge of the page: in the first
        // of 9 rows it goes from 150 to 255. It is added before the shapes of its row, which are
        // to lie over it.
        const PageRect box = cell(0, row, 1, rows);
        PageObject &band =
            add(objectClass::Rectangle, {0, (box.top + box.bottom) / 2, box.right, box.bottom});
        set(band, property::linestyle, lineStyle::none);
        set(band, property::fillColor, platform::RGB(120, 220, 160));
    }

    PageObject &addShape(uint16_t classId, const PageRect &box) {
        const PagePoint middle{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
        switch (classId) {
        case objectClass::Arc:
        case objectClass::Pie: {
            // These two are made with an empty box, and get their form from the three points sent
            // with the initialise message.
            PageObject &object = add(classId, PageRect{});
            const PagePoint quarter[] = {box.topLeft(), {box.left + 30, box.top}, {box.right, box.bottom}};
            send(object, objectMessage::initialise, nullptr, quarter);
            return object;
        }
        case objectClass::Line: return add(classId, {{box.left, box.bottom}, {box.right, box.top}});
        case objectClass::Polygon:
            return add(classId, utilities::COMPUTEPOLYPOINTS(middle, {middle.x, box.top}, 5));
        case objectClass::Curve:
            return add(classId, {box.topLeft(), {box.left, box.bottom}, {box.right, box.bottom}});
        // Up the left side, down to the middle, up again and down the right side, like an M. Both
        // classes get the same five points.
        case objectClass::IrregularPolygon:
        case objectClass::AngledLine:
            return add(classId, {{box.left, box.bottom},
                                 {box.left, box.top},
                                 middle,
                                 {box.right, box.top},
                                 {box.right, box.bottom}});
        default: return add(classId, box);
        }
    }

    // A column for each class, a row for each line style. Every second row is transparent.
    void addShapes() {
        constexpr uint16_t classes[] = {objectClass::Rectangle, objectClass::RoundedRectangle,
                                        objectClass::Ellipse,   objectClass::Pie,
                                        objectClass::Polygon,   objectClass::IrregularPolygon,
                                        objectClass::Line,      objectClass::AngledLine,
                                        objectClass::Arc,       objectClass::Curve};
        // Guards the number of classes, not their order. The filled ones have to stay in front, as
        // the test below counts on firstLine.
        static_assert(std::size(classes) == shapeColumns);
        for (int row = 0; row < shapeRows; ++row) {
            addBand(row, shapeRows);
            for (int column = 0; column < shapeColumns; ++column) {
                PageObject &object = addShape(classes[column], cell(column, row, shapeColumns, shapeRows));
                // The line styles are numbered from 1, so rows 0 to 8 show styles 1 to 9.
                decorate(object, row + 1, fillPattern::solidFill, row % 2);
            }
        }
    }

    // A column for each class, with a thin and with a thick line; a row for each style of ends.
    void addLineEnds() {
        constexpr uint16_t classes[] = {objectClass::Line, objectClass::AngledLine, objectClass::Arc,
                                        objectClass::Curve};
        // Four classes, each thin and thick, make 8 columns. Column 5 is the thick AngledLine: 5 /
        // 2 is 2 for the Arc only from column 4 on, so pairs are 0 and 1, 2 and 3, and so on.
        constexpr int columns = 2 * std::size(classes), rows = 6;
        for (int row = 0; row < rows; ++row) {
            addBand(row, rows);
            // The six rows take the six numbers from filledHead on, so these line ends have to be
            // numbered without a gap.
            const auto style = static_cast<uint8_t>(lineEnd::filledHead + row);
            const LineEnd small{style, 10}, large{style, 15};
            for (int column = 0; column < columns; ++column) {
                const bool isThick = column % 2;
                PageRect box = cell(column, row, columns, rows);
                // Negative amounts shrink the box: by 3 pixels at the left and right, and by 6 at
                // the top and bottom.
                platform::InflateRect(box, -45, -90); // tails reach out of it
                PageObject &object = addShape(classes[column / 2], box);
                decorate(object, lineStyle::hairline + isThick, fillPattern::solidFill, row % 2);
                EXPECT_TRUE(set(object, property::lineEnds, &small, &large));
            }
        }
    }

    void addPatterns() {
        // Room for 135 cells. The three named patterns and the numbers 1 to 128 make 131, so the
        // last one lies in row 8, column 10, and four cells stay empty.
        constexpr int columns = 15, rows = 9;
        std::vector<int> patterns{fillPattern::none, fillPattern::solidFill, fillPattern::solidStroke};
        for (int pattern = 1; pattern <= 128; ++pattern) patterns.push_back(pattern);
        for (int i = 0; i < static_cast<int>(patterns.size()); ++i) {
            const int column = i % columns, row = i / columns;
            // At the start of each row, so that the band is there before the rectangles that lie
            // over it.
            if (column == 0) addBand(row, rows);
            decorate(add(objectClass::Rectangle, cell(column, row, columns, rows)), lineStyle::hairline,
                     patterns[static_cast<size_t>(i)], row % 2);
        }
    }

    // What the window shows, also as a picture.
    std::vector<uint32_t> look(const std::string &name, int magnification, uint8_t bitmaps) {
        // The magnification and the way bitmaps are kept are set first, and the screen is brought
        // up to date before any pixel is read. Both settings stay as they are for later calls, so
        // each call gives them anew.
        window.magnification = magnification;
        CDBSETIMAGEMEMORYMODEL(client, bitmaps);
        CDBSYNCSCREENS(call, client);
        window.refresh();
        // Read from the top left corner of the screen, so the window has to lie there with nothing
        // over it.
        const platform::Rect part{0, 0, seen.width * magnification, seen.height * magnification};
        // The folder is found from the running program, not from the current directory, so the
        // pictures land in the same place wherever the test is started.
        const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "pictures";
        std::filesystem::create_directories(folder);
        EXPECT_TRUE(writePicture(platform::screenSurface(), part, folder / (name + ".png")));
        std::vector<uint32_t> pixels;
        for (int y = 0; y < part.bottom; ++y)
            for (int x = 0; x < part.right; ++x) pixels.push_back(platform::screenSurface().pixel(x, y));
        return pixels;
    }

    // That of a pixel of the page; of a magnified one, in its middle.
    static uint32_t pixelAt(const std::vector<uint32_t> &pixels, platform::Point point, int magnification) {
        // At 4 times the size, pixel 3 covers 12 to 15, and 14 is read, away from the edges. At a
        // magnification of 1 the half is 0, and the pixel itself is read.
        const int x = point.x * magnification + magnification / 2;
        const int y = point.y * magnification + magnification / 2;
        return pixels[static_cast<size_t>(y * seen.width * magnification + x)];
    }
    // Takes a plain picture first and one at `magnified` second; exchanged, the indexes would run
    // past the end of the smaller one.
    static int differences(const std::vector<uint32_t> &plain, const std::vector<uint32_t> &large) {
        int count = 0;
        for (int y = 0; y < seen.height; ++y)
            for (int x = 0; x < seen.width; ++x)
                count += pixelAt(plain, {x, y}, 1) != pixelAt(large, {x, y}, magnified);
        return count;
    }

    // 1000 by 720 pixels, enough for the magnified page. The plain one fills just a part of it.
    ViewWindow window{{seen.width * magnified, seen.height *magnified}};
};

TEST_F(Scenes, LookTheSameFromASavedBookAndMagnified) {
    constexpr uint8_t apart = 2, none = 3;
    const struct {
        std::string name;
        void (Scenes::*make)();
    } scenes[] = {{"shapes", &Scenes::addShapes},
                  {"line-ends", &Scenes::addLineEnds},
                  {"patterns", &Scenes::addPatterns}};
    std::vector<std::vector<uint32_t>> made;
    for (const auto &[name, make] : scenes) {
        // The first scene goes on the page that is there already. Each later one gets a new page
        // at the end, which has to be shown, and `layer` set to it, before shapes are added.
        if (!made.empty()) {
            CDBSENDVALUE(call, bookReference(), objectMessage::newPage, 0, made.size());
            EXPECT_EQ(call.status, 0);
            CDBVIEWPAGE(call, client, pageKind::last);
            layer = threadOf(client)->page;
        }
        (this->*make)();
        made.push_back(look(name, 1, apart));
    }
    layer = {};

    // From here on the pages come from the saved book. They are found by position, which is the
    // order in which the scenes were made.
    reopen("C:\\SCENES.QVN");
    for (size_t i = 0; i < std::size(scenes); ++i) {
        SCOPED_TRACE(scenes[i].name);
        CDBVIEWPAGE(call, client, pageKind::position, i);
        EXPECT_TRUE(look(scenes[i].name, 1, apart) == made[i]);
        EXPECT_EQ(differences(made[i], look(scenes[i].name + "-4x", magnified, apart)), 0);
        // Nothing is compared here: this picture is for looking at.
        look(scenes[i].name + "-4x-drawn", magnified, none);
    }

    // Without bitmaps the shapes themselves are drawn larger: their edges are finer, and all else is the
    // same.
    CDBVIEWPAGE(call, client, pageKind::first);
    const std::vector<uint32_t> drawn = look("shapes-4x-drawn", magnified, none);
    for (int row = 0; row < shapeRows; ++row)
        for (int column = 0; column < firstLine; ++column) {
            const PageRect box = cell(column, row, shapeColumns, shapeRows);
            // In the middle across and two thirds down, back in pixels: the first cell gives 187 /
            // 15 = 12 and 185 / 15 = 12. That is away from the outline and over the band, so the
            // transparent rows are tested as well.
            const platform::Point point{(box.left + box.right) / 2 / 15, (box.top + 2 * box.bottom) / 3 / 15};
            EXPECT_EQ(pixelAt(drawn, point, magnified), pixelAt(made[0], point, 1)) << row << ' ' << column;
        }
}

// Of the dashes, and of the gaps between them.
TEST_F(Scenes, BrokenCurvesReachTheirEnd) {
    for (const int style : {lineStyle::dotted, lineStyle::dashed})
        for (int length = 3; length < 60; length += 7) {
            // Earlier curves stay on the page. The lengths grow by 7, so within one style each
            // curve lies 7 pixels below the one before.
            const int y = length + style; // in pixels
            PageObject &curve = add(objectClass::Curve, {{0, 15 * y}, {15 * length, 15 * y}});
            // Not transparent, so the gaps are painted as well. Any pixel that is still white
            // along the length was left out.
            decorate(curve, style, 0, false);
            const std::vector<uint32_t> pixels = look("broken-curves", 1, 2);
            for (int x = 0; x < length; ++x)
                EXPECT_NE(pixelAt(pixels, {x, y}, 1), 0xFFFFFFu) << style << ' ' << length << ' ' << x;
        }
}

} // namespace
} // namespace engine
