// The pictures that come with the system: cursors, icons and the small bitmaps of frames and controls.
#include "platform/drawing/system_pictures.h"

#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/drawing/objects.h"
#include "platform/metrics.h"

#include <string_view>

namespace platform {

namespace {

// Rows of letters: '#' black, 'o' white, '*' inverts, '.' leaves the screen alone. They end with a '/'.
struct CursorArt {
    int id;
    // Given for the art as it is written: systemCursor moves it through the same mapping as the
    // letters, so a mirrored or turned cursor needs no second hot spot.
    Point hotSpot; // within the letters
    // The width is the position of the first '/', and the height is the whole length divided by
    // width + 1. So the rows of one drawing must be equally long, and the last one needs its '/'
    // as well.
    std::string_view rows;
    // Lets one drawing serve two cursors. The default leaves the letters where they stand.
    enum Turn { asDrawn, mirrored, turned } turn = asDrawn; // turned: rows become columns
};

// 13 columns by 20 rows. The hot spot {0, 0} is the black tip in the upper left corner.
constexpr std::string_view arrow = "#............/"
                                   "##.........../"
                                   "#o#........../"
                                   "#oo#........./"
                                   "#ooo#......../"
                                   "#oooo#......./"
                                   "#ooooo#....../"
                                   "#oooooo#...../"
                                   "#ooooooo#..../"
                                   "#oooooooo#.../"
                                   "#ooooooooo#../"
                                   "#oooooo#####./"
                                   "#ooo#oo#...../"
                                   "#oo#.#oo#..../"
                                   "#o#..#oo#..../"
                                   "##....#oo#.../"
                                   "#.....#oo#.../"
                                   ".......#oo#../"
                                   ".......#oo#../"
                                   "........##.../";

// Made of '*' and '.' alone: it has no colour of its own but inverts what lies beneath the stem
// and its ends. The hot spot {3, 8} lies on the stem.
constexpr std::string_view beam = "***.***/"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "...*.../"
                                  "***.***/";

// 15 columns by 22 rows, with the hot spot {7, 11} in the narrow neck.
constexpr std::string_view hourglass = "###############/"
                                       "#ooooooooooooo#/"
                                       "###############/"
                                       ".#ooooooooooo#./"
                                       ".#ooooooooooo#./"
                                       ".#oo#o#o#o#oo#./"
                                       ".#ooo#o#o#ooo#./"
                                       "..#ooo#o#ooo#../"
                                       "...#ooo#ooo#.../"
                                       "....#oo#oo#..../"
                                       ".....#o#o#...../"
                                       ".....#o#o#...../"
                                       "....#oo#oo#..../"
                                       "...#ooo#ooo#.../"
                                       "..#oooo#oooo#../"
                                       ".#ooooo#ooooo#./"
                                       ".#oooo#o#oooo#./"
                                       ".#ooo#o#o#ooo#./"
                                       ".#oo#o#o#o#oo#./"
                                       "###############/"
                                       "#ooooooooooooo#/"
                                       "###############/";

// The 3 by 3 square around the hot spot {10, 10} is all '.', so the pixel that is pointed at stays
// visible.
constexpr std::string_view cross = "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "...................../"
                                   "*********...*********/"
                                   "...................../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../"
                                   "..........*........../";

// The hot spot {4, 0} is the tip, in the middle of the 9 columns.
constexpr std::string_view upArrow = "....#..../"
                                     "...#o#.../"
                                     "..#ooo#../"
                                     ".#ooooo#./"
                                     "#ooooooo#/"
                                     "####o####/"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...#o#.../"
                                     "...###.../";

// Lies flat here, 21 by 9. Turned, it stands 9 by 21 and serves for vertical sizing, so a change
// here shows in both cursors.
constexpr std::string_view sideways = "....##.........##..../"
                                      "...#o#.........#o#.../"
                                      "..#oo###########oo#../"
                                      ".#ooooooooooooooooo#./"
                                      "#ooooooooooooooooooo#/"
                                      ".#ooooooooooooooooo#./"
                                      "..#oo###########oo#../"
                                      "...#o#.........#o#.../"
                                      "....##.........##..../";

// Points to the upper left and the lower right, 16 by 14. Mirrored, it points to the other two
// corners.
constexpr std::string_view diagonal = "#########......./"
                                      "#ooooooo#......./"
                                      "#oooooo#......../"
                                      "#ooooo#........./"
                                      "#oooooo#......../"
                                      "#ooo#ooo#......./"
                                      "#oo#.#ooo#...###/"
                                      "#o#...#ooo#.#oo#/"
                                      "##.....#ooo#ooo#/"
                                      "........#oooooo#/"
                                      ".........#ooooo#/"
                                      "........#oooooo#/"
                                      ".......#ooooooo#/"
                                      ".......#########/";

// 21 by 19; the hot spot {10, 9} is where the two double arrows cross.
constexpr std::string_view fourWays = "..........#........../"
                                      ".........#o#........./"
                                      "........#ooo#......../"
                                      ".......#ooooo#......./"
                                      ".......####o####...../"
                                      "....#....#o#....#..../"
                                      "...##....#o#....##.../"
                                      "..#o#....#o#....#o#../"
                                      ".#oo######o######oo#./"
                                      "#ooooooooooooooooooo#/"
                                      ".#oo######o######oo#./"
                                      "..#o#....#o#....#o#../"
                                      "...##....#o#....##.../"
                                      "....#....#o#....#..../"
                                      ".......####o####...../"
                                      ".......#ooooo#......./"
                                      "........#ooo#......../"
                                      ".........#o#........./"
                                      "..........#........../";

// The middle is '.', so the screen shows through the frame.
constexpr std::string_view smallBox = "#############/"
                                      "#ooooooooooo#/"
                                      "#o#########o#/"
                                      "#o#.......#o#/"
                                      "#o#.......#o#/"
                                      "#o#.......#o#/"
                                      "#o#.......#o#/"
                                      "#o#.......#o#/"
                                      "#o#.......#o#/"
                                      "#o#########o#/"
                                      "#ooooooooooo#/"
                                      "#############/";

// Searched from the top by id. The hot spots must lie within the letters of their drawing, counted
// before any mirroring or turning.
constexpr CursorArt cursors[] = {
    {IDC_ARROW, {0, 0}, arrow},
    {IDC_IBEAM, {3, 8}, beam},
    {IDC_WAIT, {7, 11}, hourglass},
    {IDC_CROSS, {10, 10}, cross},
    {IDC_UPARROW, {4, 0}, upArrow},
    {IDC_SIZE, {10, 9}, fourWays},
    {IDC_ICON, {6, 6}, smallBox},
    {IDC_SIZENWSE, {7, 7}, diagonal},
    {IDC_SIZENESW, {7, 7}, diagonal, CursorArt::mirrored},
    {IDC_SIZEWE, {10, 4}, sideways},
    {IDC_SIZENS, {10, 4}, sideways, CursorArt::turned},
};

} // namespace

// Translates the letters of the art into two one-bit surfaces. The mask says whether the screen
// pixel is kept (1) or cleared (0), and the picture is then combined with it by exclusive or. An
// unknown id gives nullopt.
std::optional<Image> systemCursor(int id) {
    const auto art =
        std::find_if(std::begin(cursors), std::end(cursors), [&](const CursorArt &a) { return a.id == id; });
    if (art == std::end(cursors)) return std::nullopt;
    // The surfaces have the size that the system reports for cursors, not that of the art, which
    // is placed in the upper left corner.
    const Size size{GetSystemMetrics(SM_CXCURSOR), GetSystemMetrics(SM_CYCURSOR)};
    Image image{{}, Surface(size, PixelFormat::mono), Surface(size, PixelFormat::mono)};
    // For the arrow the first '/' stands at 13 and the text has 280 characters, so the height is
    // 280 / 14 = 20.
    const int width = static_cast<int>(art->rows.find('/')),
              height = static_cast<int>(art->rows.size()) / (width + 1);
    // Maps a place in the art to one in the cursor. Mirroring a drawing 16 wide takes column 0 to
    // 15 and the hot spot {7, 7} to {8, 7}; turning swaps the coordinates, so {10, 4} becomes {4,
    // 10}.
    const auto place = [&](Point p) {
        if (art->turn == CursorArt::mirrored) p.x = width - 1 - p.x;
        return art->turn == CursorArt::turned ? Point{p.y, p.x} : p;
    };
    // Goes through the same mapping as the pixels, so the hot spot stays on the same letter.
    image.hotSpot = place(art->hotSpot);
    // The loop below reaches only the area of the letters. With the mask at 1 beforehand, the rest
    // of the cursor keeps the screen instead of blacking it out.
    fillBox(image.mask, image.mask.box(), Ink(PixelFormat::mono, 1));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // Each row takes width + 1 characters because of its '/'. In the arrow, x = 2 and y =
            // 3 give 3 * 14 + 2 = 44, the second 'o' of the fourth row.
            const char letter = art->rows[static_cast<size_t>(y * (width + 1) + x)];
            const Point p = place({x, y});
            // Mask and picture together make the four letters: '#' is 0 and 0, 'o' is 0 and 1, '.'
            // is 1 and 0, '*' is 1 and 1. A letter outside these four would come out like '#'.
            image.mask.setPixel(p.x, p.y, letter == '.' || letter == '*');
            image.picture.setPixel(p.x, p.y, letter == 'o' || letter == '*');
        }
    return image;
}

// ---- Icons: drawn with the ordinary calls on a colour that then becomes the mask ----

namespace {

// Holds a context open on a surface for as long as the object lives, so the surface must outlive
// it. The drawing functions take it by reference, since the destructor of a copy would close the
// same context again.
class Sketch {
public:
    // The origin is the corner of the surface and the drawable area is all of it, so the
    // coordinates in the icon functions are plain pixels of the picture.
    explicit Sketch(Surface &surface) : context_(openContext(surface, {{0, 0}, Boxes(surface.box())})) {}
    ~Sketch() { closeContext(context_); }

    // Runs draw with a pen and a brush that exist for this one call. The old ones are selected
    // again afterwards, so each call starts from the same state and nothing carries over to the
    // next.
    template<class Draw>
    void with(int penWidth, ColorRef pen, ColorRef brush, Draw draw) {
        const Pen outline = CreatePen(PS_SOLID, penWidth, pen), oldPen = SelectObject(context_, outline);
        const Brush inside = CreateSolidBrush(brush), oldBrush = SelectObject(context_, inside);
        draw(context_);
        // The old objects go back in before the new ones are deleted, so the context is never left
        // with a deleted pen or brush selected.
        SelectObject(context_, oldPen);
        SelectObject(context_, oldBrush);
        DeleteObject(outline);
        DeleteObject(inside);
    }

private:
    DeviceContext context_;
};

constexpr ColorRef black = RGB(0, 0, 0), white = RGB(255, 255, 255), red = RGB(255, 0, 0),
                   yellow = RGB(255, 255, 0), blue = RGB(0, 0, 255), darkBlue = RGB(0, 0, 128),
                   gray = RGB(192, 192, 192);
// Marks the pixels that no icon has touched. No icon may paint with this colour, because imageOf
// would make those pixels see-through; the palette above does not contain it.
constexpr ColorRef unpainted = RGB(255, 0, 255);

// The common ground of the stop, question and information icons. It has to come first, as its
// brush fills the inside and would cover signs drawn earlier.
void drawDisc(Sketch &sketch, ColorRef colour) {
    sketch.with(1, black, colour, [](DeviceContext context) { Ellipse(context, 1, 1, 31, 31); });
}

// Built from back to front: the white window with its frame, the dark caption across its top, then
// the gray box over the left end of the caption. Another order would hide the smaller parts.
void drawApplication(Sketch &sketch) {
    sketch.with(1, black, white, [](DeviceContext context) { Rectangle(context, 2, 4, 30, 28); });
    sketch.with(1, black, darkBlue, [](DeviceContext context) { Rectangle(context, 2, 4, 30, 11); });
    sketch.with(1, black, gray, [](DeviceContext context) { Rectangle(context, 2, 4, 9, 11); });
}

// Two thick white strokes cross at {16, 16}, the middle of the disc. Lines use only the pen, so
// its width of 4 makes the bars.
void drawStop(Sketch &sketch) {
    drawDisc(sketch, red);
    sketch.with(4, white, white, [](DeviceContext context) {
        // The first pair names its type and thereby fixes the type of the list; the second is
        // converted to it.
        for (const auto &[from, to] :
             {std::pair{Point{11, 11}, Point{21, 21}}, {Point{21, 11}, Point{11, 21}}}) {
            MoveTo(context, from.x, from.y);
            LineTo(context, to.x, to.y);
        }
    });
}

// The arc goes from the bottom of its box around the right and the top to the left side, which
// leaves the lower left open. The line then starts at {16, 17}, where the arc begins, and the
// small ellipse is the dot.
void drawQuestion(Sketch &sketch) {
    drawDisc(sketch, blue);
    sketch.with(3, white, white, [](DeviceContext context) {
        Arc(context, 11, 7, 22, 17, {16, 17}, {11, 12});
        MoveTo(context, 16, 17);
        LineTo(context, 16, 19);
        Ellipse(context, 15, 23, 18, 26);
    });
}

// The triangle comes first, then the black stroke, which narrows from 3 pixels apart at the top to
// 1 at the bottom, and the dot below it.
void drawExclamation(Sketch &sketch) {
    sketch.with(1, black, yellow, [](DeviceContext context) {
        const Point triangle[] = {{16, 2}, {30, 29}, {1, 29}};
        Polygon(context, triangle);
    });
    sketch.with(1, black, black, [](DeviceContext context) {
        const Point stroke[] = {{14, 11}, {17, 11}, {16, 21}, {15, 21}};
        Polygon(context, stroke);
        Ellipse(context, 14, 23, 18, 27);
    });
}

// Dot, upper serif, stem and foot overlap. Pen and brush are both white, so no outlines show where
// they meet.
void drawInformation(Sketch &sketch) {
    drawDisc(sketch, blue);
    sketch.with(1, white, white, [](DeviceContext context) {
        Ellipse(context, 14, 6, 19, 11);
        Rectangle(context, 13, 13, 18, 16);
        Rectangle(context, 15, 13, 18, 24);
        Rectangle(context, 12, 23, 21, 26);
    });
}

// Pairs each id with its drawing function. A new icon needs only such a function and an entry
// here; it has 32 by 32 pixels to draw on.
constexpr std::pair<int, void (*)(Sketch &)> icons[] = {{IDI_APPLICATION, drawApplication},
                                                        {IDI_HAND, drawStop},
                                                        {IDI_QUESTION, drawQuestion},
                                                        {IDI_EXCLAMATION, drawExclamation},
                                                        {IDI_ASTERISK, drawInformation}};

} // namespace

// Fills a colour surface with the unpainted colour, lets the function from the table draw over it,
// and has imageOf separate picture and mask by that colour.
std::optional<Image> systemIcon(int id) {
    for (const auto &[known, draw] : icons) {
        if (known != id) continue;
        const Size size{32, 32};
        Surface drawn(size, PixelFormat::colour);
        // Fill and imageOf must get exactly the same value, or the background would count as
        // painted. For this colour the swap changes nothing, as red and blue are both 255; it
        // would matter for another one.
        fillBox(drawn, drawn.box(), Ink(PixelFormat::colour, swapRedAndBlue(unpainted)));
        {
            // The inner block ends the sketch, so the context is closed before imageOf reads the
            // surface.
            Sketch sketch(drawn);
            draw(sketch);
        }
        return imageOf(drawn, swapRedAndBlue(unpainted));
    }
    return std::nullopt;
}

// ---- Bitmaps ----

namespace {

// Signs in the text colour, as above.
struct BitmapArt {
    int id;
    // Also decides the size and format of the bitmap: a sign on a button takes the system's button
    // size and the format of the display, any other sign its own size and one bit per pixel.
    bool onButton; // on the raised face of a button of a caption or a scroll bar
    // Only '#' is drawn; other characters leave the background. The rows are laid out as for the
    // cursors, each ending with a '/'.
    std::string_view rows;
};

// The arrows for reduce and zoom have the same shapes as the down and up arrows, but have entries
// of their own, since the lookup goes by id.
constexpr BitmapArt bitmaps[] = {
    {OBM_CHECK, false, "........#/.......##/......##./#....##../##..##.../.####..../..##...../"},
    {OBM_COMBO, false, "..###../..###../#######/.#####./..###../...#.../#######/"},
    {OBM_UPARROW, true, "...#.../..###../.#####./#######/"},
    {OBM_DNARROW, true, "#######/.#####./..###../...#.../"},
    {OBM_LFARROW, true, "...#/..##/.###/####/.###/..##/...#/"},
    {OBM_RGARROW, true, "#.../##../###./####/###./##../#.../"},
    {OBM_REDUCE, true, "#######/.#####./..###../...#.../"},
    {OBM_ZOOM, true, "...#.../..###../.#####./#######/"},
    {OBM_RESTORE, true, "...#.../..###../.#####./#######/......./#######/.#####./..###../...#.../"},
    {OBM_CLOSE, true, "###########/#.........#/###########/"},
};

// Paints three layers, each leaving an edge of the one below. In a box from 0 to 18, the shadow
// stays in column and row 17, the highlight in column and row 0, and the face fills 1 to 16.
void drawButton(DeviceContext context, const Rect &box) {
    const auto fill = [&](const Rect &part, int colour) {
        const Brush brush = CreateSolidBrush(GetSysColor(colour));
        FillRect(context, part, brush);
        DeleteObject(brush);
    };
    fill(box, COLOR_BTNSHADOW);
    fill({box.left, box.top, box.right - 1, box.bottom - 1}, COLOR_BTNHIGHLIGHT);
    fill({box.left + 1, box.top + 1, box.right - 1, box.bottom - 1}, COLOR_BTNFACE);
}

} // namespace

// Makes the bitmap, paints straight onto its surface and hands it out. Nothing here keeps the
// handle, so deleting it is up to the caller. An unknown id, or a bitmap that cannot be found
// after its creation, gives an empty handle.
Bitmap systemBitmap(int id) {
    const auto art =
        std::find_if(std::begin(bitmaps), std::end(bitmaps), [&](const BitmapArt &a) { return a.id == id; });
    if (art == std::end(bitmaps)) return {};
    const int width = static_cast<int>(art->rows.find('/')),
              height = static_cast<int>(art->rows.size()) / (width + 1);
    const Size button{GetSystemMetrics(SM_CXSIZE), GetSystemMetrics(SM_CYSIZE)};
    // The copies stand side by side in one bitmap, so for OBM_CLOSE its width is that of two
    // buttons.
    const int copies = id == OBM_CLOSE ? 2 : 1; // one for windows, one for windows inside others
    const Size cell = art->onButton ? button : Size{width, height};
    // A button needs several system colours at once, while a plain sign needs only black on white.
    const Bitmap bitmap =
        createBitmap({cell.width * copies, cell.height}, art->onButton ? displayFormat() : PixelFormat::mono);
    BitmapData *data = findObject<BitmapData>(bitmap);
    if (!data) return {};

    const DeviceContext context = openContext(data->surface, {{0, 0}, Boxes(data->surface.box())});
    // The white is the background of the plain signs. On buttons it is painted over entirely by
    // drawButton.
    PatBlt(context, 0, 0, cell.width * copies, cell.height, WHITENESS);
    for (int copy = 0; copy < copies; ++copy) {
        const Rect box{copy * cell.width, 0, (copy + 1) * cell.width, cell.height};
        if (art->onButton) drawButton(context, box);
        // Centres the sign. In a cell 18 wide, a sign of 7 starts at (18 - 7) / 2 = 5, and the odd
        // pixel goes to the right. A plain sign fills its cell, so both offsets are 0.
        const int left = box.left + (cell.width - width) / 2, top = (cell.height - height) / 2;
        // The signs on buttons follow the system's text colour at the moment of the call; a bitmap
        // made earlier does not change with it.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (art->rows[static_cast<size_t>(y * (width + 1) + x)] == '#')
                    SetPixel(context, left + x, top + y, art->onButton ? GetSysColor(COLOR_BTNTEXT) : black);
    }
    // Closed before the handle leaves, so no context from here remains open on the surface of the
    // caller's bitmap.
    closeContext(context);
    return bitmap;
}

} // namespace platform
