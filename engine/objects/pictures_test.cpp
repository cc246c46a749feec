/*
 * Checks pictures by what the screen shows: each test puts some on a visible page, changes them
 * through properties, commands or messages, and compares rows of pixels written as letters. The
 * images are built here byte by byte or recorded into a metafile, so that the expected letters can
 * be worked out by hand. A page has 15 units to the pixel, so 120 units are 8 pixels. Saving,
 * undo, the clipboard and conversion are judged by the same picture coming back. The last test
 * feeds damaged input and watches the status and the number of objects.
 */
#include "data/commands.h"
#include "engine/display/view_test_fixture.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/pictures_test_fixture.h"
#include "platform/clipboard.h"

#include <cstring>
#include <random>

namespace engine {
namespace {

using platform::BITMAPINFOHEADER;

template<class Record>
void append(std::vector<std::byte> &to, const Record &record) {
    // The bytes as they lie in memory, so the type of the argument decides how many are written;
    // hence the explicit types of the file header below.
    const auto bytes = std::as_bytes(std::span(&record, 1));
    to.insert(to.end(), bytes.begin(), bytes.end());
}

// A picture of 8 by 4 pixels in red, green, blue and white by turns, each row one further.
struct Form {
    // Up to 8 bits there is a colour table; above that the pixels hold the colour themselves.
    int bits;
    bool isShort = false, isFile = false; // the header; and with that of a file
};
std::vector<std::byte> bitmap(const Form &form) {
    // In memory the low byte comes first, so these lie as blue, green, red, zero. That is the
    // order of a bitmap, and the first three bytes alone suit the short header and 24 bits.
    constexpr uint32_t colors[] = {0xFF0000, 0x00FF00, 0x0000FF, 0xFFFFFF}; // 0x00RRGGBB
    const auto bits = static_cast<uint16_t>(form.bits);
    std::vector<std::byte> info, rows;
    if (form.isShort)
        append(info, platform::BITMAPCOREHEADER{.bcWidth = 8, .bcHeight = 4, .bcBitCount = bits});
    else
        append(info, BITMAPINFOHEADER{.biWidth = 8, .biHeight = 4, .biBitCount = bits});
    // The table is filled to its full length by repeating the four colours: 16 entries for 4 bits.
    // With 1 bit it has just red and green.
    for (int i = 0; bits <= 8 && i < 1 << bits; ++i) {
        const auto color = std::as_bytes(std::span(&colors[i % 4], 1));
        info.insert(info.end(), color.begin(), color.begin() + (form.isShort ? 3 : 4));
    }
    // The height is positive, so the lowest row comes first.
    for (int y = 3; y >= 0; --y) {
        // Rows end on a multiple of four bytes: at 1 bit, (8 + 31) / 32 * 4 gives 4 bytes for a
        // single one in use.
        std::vector<std::byte> row((8 * bits + 31) / 32 * 4);
        for (int x = 0; x < 8; ++x) {
            const int color = (x + y) % 4;
            // Small pixels fill a byte from its high end. At 4 bits, x = 0 is shifted by 4 and x =
            // 1 by 0 in the same byte. With 1 bit just the lowest bit of the colour is kept, so
            // blue becomes red and white becomes green.
            if (bits > 8)
                std::memcpy(&row[x * bits / 8], &colors[color], bits / 8);
            else
                row[x * bits / 8] |=
                    static_cast<std::byte>((bits == 1 ? color & 1 : color) << (8 - bits - x * bits % 8));
        }
        rows.insert(rows.end(), row.begin(), row.end());
    }
    std::vector<std::byte> all;
    if (form.isFile) {
        // The 14 bytes of a file header: the letters BM, the size of the whole, a reserved field
        // and where the pixels begin. At 8 bits that is 14 + 40 + 1024 = 1078, and the whole has
        // 1110.
        append(all, uint16_t{0x4D42});
        append(all, static_cast<uint32_t>(14 + info.size() + rows.size()));
        append(all, uint32_t{0});
        append(all, static_cast<uint32_t>(14 + info.size()));
    }
    all.insert(all.end(), info.begin(), info.end());
    all.insert(all.end(), rows.begin(), rows.end());
    return all;
}

std::vector<std::byte> records(const std::function<void(platform::DeviceContext)> &draw) {
    const platform::DeviceContext context = platform::CreateMetaFile();
    draw(context);
    const platform::Block block = platform::GetMetaFileBits(platform::CloseMetaFile(context));
    const auto bytes = platform::blockBytes(block);
    // Copied before the block is freed, as the span points into it.
    const std::vector<std::byte> copy(bytes.begin(), bytes.end());
    platform::GlobalFree(block);
    return copy;
}

class PicturesTest : public PageTest {
protected:
    // The page is shown before anything is inserted, so new pictures get their form at once.
    PicturesTest() { window.show(client); }

    // On the page, and shown.
    Picture *insert(const ImportedPicture &picture) {
        // The command leaves the new object selected, and that is how it is found. On null, the
        // reason is in the status of call.
        if (!CDBSENDSELECT(call, client, data::command::createFromDescription, &picture)) return nullptr;
        return static_cast<Picture *>(selectedObjects(*threadOf(client)).front());
    }
    Picture *insertBitmap(const Form &form) {
        return insert({.kind = ImportedPicture::bitmap, .data = bitmap(form)});
    }
    Picture *insertDrawing() { // red with a green middle
        return insert(
            {.kind = ImportedPicture::metafile,
             .data = records([](platform::DeviceContext context) {
                 // Without a pen a rectangle falls short at its right and lower edge, so the sides
                 // lie one unit further out than the frame.
                 platform::SelectObject(context, platform::GetStockObject(platform::NULL_PEN));
                 platform::SelectObject(context, platform::CreateSolidBrush(platform::RGB(255, 0, 0)));
                 platform::Rectangle(context, 100, 100, 301, 201);
                 platform::SelectObject(context, platform::CreateSolidBrush(platform::RGB(0, 255, 0)));
                 platform::Rectangle(context, 150, 125, 251, 176);
             }),
             .frame = {platform::MM_ANISOTROPIC, {100, 100, 300, 200}},
             .unitsPerInch = 960});
    }

    // Pixels of the window as letters: r g b . # and ? for any other.
    std::string row(int y, int left, int right) {
        // Painting that is still due has to reach the screen before its pixels are read.
        CDBSYNCSCREENS(call, client);
        std::string letters;
        for (int x = left; x < right; ++x) switch (platform::screenSurface().pixel(x, y)) {
            case 0xFF0000: letters += 'r'; break;
            case 0x00FF00: letters += 'g'; break;
            case 0x0000FF: letters += 'b'; break;
            // White is the bare page as well as a colour of the bitmap, so a dot alone doesn't
            // tell them apart.
            case 0xFFFFFF: letters += '.'; break;
            case 0: letters += '#'; break;
            default: letters += '?';
            }
        return letters;
    }

    ViewWindow window{{360, 220}};
};

TEST_F(PicturesTest, ShowBitmapsOfAllKinds) {
    for (const Form form :
         {Form{1}, {4}, {8}, {24}, {32}, {4, true}, {24, true}, {8, false, true}, {24, true, true}}) {
        SCOPED_TRACE(testing::Message() << form.bits << form.isShort << form.isFile);
        Picture *const picture = insertBitmap(form);
        ASSERT_NE(picture, nullptr) << int{call.status};
        set(*picture, property::linestyle, lineStyle::none);
        // The ninth letter is the page beside the bitmap. With 1 bit there are just two colours,
        // so red and green alternate.
        EXPECT_EQ(row(0, 0, 9), form.bits == 1 ? "rgrgrgrg." : "rgb.rgb..");
        EXPECT_EQ(row(1, 0, 9), form.bits == 1 ? "grgrgrgr." : "gb.rgb.r.");
        // 8 by 4 pixels of 15 units each.
        EXPECT_EQ(onPage(picture->bounds), (PageRect{0, 0, 120, 60}));
        const uint32_t id = picture->id;
        // The next one goes to the same place and must find it empty.
        EXPECT_TRUE(RemoveObjects(call, *layer, {&id, 1}));
    }
}

TEST_F(PicturesTest, KeepTheirSizeInAnyFrame) {
    Picture &picture = *insertBitmap({24});
    set(picture, property::linestyle, lineStyle::none);
    set(picture, property::bounds, pack(150, 150), pack(180, 210));
    // The fourth pixel of this row is white in any case. The next row has red there, and its
    // absence shows that the bitmap is cut and not shrunk.
    EXPECT_EQ(row(10, 9, 15), ".rgb..") << "as much as has room";
    EXPECT_EQ(row(11, 9, 15), ".gb...");
    set(picture, property::size, 300, 300);
    // The frame now has room for 20 pixels, yet the bitmap ends after its own 8.
    EXPECT_EQ(row(10, 9, 20), ".rgb.rgb...");
}

TEST_F(PicturesTest, LetTheGroundShowThrough) {
    PageObject &ground = add(objectClass::Rectangle, PageRect{0, 0, 500, 500});
    set(ground, property::linestyle, lineStyle::none);
    set(ground, property::fillColor, 0x0000FF);
    Picture &picture = *insertBitmap({24});
    set(picture, property::linestyle, lineStyle::none);
    set(picture, property::transparent, true);
    // The ground is red, as a colour value has red in its lowest byte. Combined by AND, red stays,
    // green and blue turn black, and white gives way to the ground.
    EXPECT_EQ(row(0, 0, 5), "r##rr") << "white is what it lies on";
    set(picture, property::transparent, false);
    set(picture, property::fillColor, 0x00FF00);
    set(picture, property::usechromakey, true);
    // Green is the key, so the second pixel shows the red ground; white is painted again.
    EXPECT_EQ(row(0, 0, 5), "rrb.r");
    set(picture, property::fillColor, 0xFF0000);
    // 0xFF0000 is blue as a colour value. Green can return because the form is made from the data
    // again and not from the last form.
    EXPECT_EQ(row(0, 0, 5), "rgr.r") << "another colour, and the old one is back";
    set(picture, property::usechromakey, false);
    EXPECT_EQ(row(0, 0, 5), "rgb.r");
}

TEST_F(PicturesTest, MetafilesAreDrawnAsLargeAsTheirObject) {
    Picture &picture = *insertDrawing();
    set(picture, property::linestyle, lineStyle::none);
    // 200 units at 960 an inch are 300 at the page's 1440, and 100 are 150.
    EXPECT_EQ(onPage(picture.bounds), (PageRect{0, 0, 300, 150}));
    // 20 pixels for 200 units: the green from 150 to 250 lies 50 to 150 into the frame, which is
    // pixels 5 to 15.
    EXPECT_EQ(row(5, 0, 21), "rrrrrggggggggggrrrrr.");
    set(picture, property::size, 600, 150);
    // Twice as wide, so each part doubles, unlike a bitmap, which would keep its size.
    EXPECT_EQ(row(5, 0, 41), "rrrrrrrrrrggggggggggggggggggggrrrrrrrrrr.");
    EXPECT_FALSE(set(picture, property::transparent, true));
    EXPECT_EQ(call.status, status::unknownProperty);

    // Moving by nothing is enough to switch to the outline, and the place stays the same for the
    // comparison.
    send(picture, objectMessage::moveBy, 0, 0);
    EXPECT_EQ(row(5, 0, 41).find_first_of("rg"), std::string::npos) << "an outline while it is dragged";
    send(picture, objectMessage::moveEnd);
    // The end of the move has to paint the drawing again without any other change.
    EXPECT_EQ(row(5, 0, 12), "rrrrrrrrrrgg");
}

TEST_F(PicturesTest, PhotographsInMetafilesKeepTheirColoursWhenTheyShrink) {
    const std::vector<std::byte> photograph = bitmap({24});
    Picture &picture =
        *insert({.kind = ImportedPicture::metafile,
                 .data = records([&](platform::DeviceContext context) {
                     // One buffer serves as header and, behind it, as pixels: at 24 bits no colour
                     // table lies between them.
                     platform::StretchDIBits(context, 0, 0, 8, 4, 0, 0, 8, 4,
                                             std::span(photograph).subspan(sizeof(BITMAPINFOHEADER)),
                                             photograph, platform::DIB_RGB_COLORS, platform::SRCCOPY);
                 }),
                 .frame = {platform::MM_ANISOTROPIC, {0, 0, 8, 4}},
                 .unitsPerInch = 96});
    set(picture, property::linestyle, lineStyle::none);
    set(picture, property::size, 75, 45);
    // Eight pixels shrink to 75 / 15 = 5, so some must go. Dropping them leaves pure colours;
    // merging neighbours, as the default stretch mode does, would turn red and green into black.
    EXPECT_EQ(row(0, 0, 5).find_first_of("#?"), std::string::npos) << row(0, 0, 5);
}

TEST_F(PicturesTest, ComeBackWithTheirBook) {
    set(*insertBitmap({8}), property::position, pack(150, 0));
    set(*insertDrawing(), property::position, pack(600, 0));
    // This vector is cut down to a header and filled anew. A row of 90 pixels has 270 bytes,
    // padded to 272, so 40 rows make 10880. The fixed seed gives the same noise in each run.
    std::vector<std::byte> noise = bitmap({24}); // does not pack, and is larger than a record may be
    BITMAPINFOHEADER header{.biWidth = 90, .biHeight = 40, .biBitCount = 24};
    noise.resize(sizeof header);
    std::memcpy(noise.data(), &header, sizeof header);
    std::mt19937 random(1);
    for (int i = 0; i < 272 * 40; ++i) noise.push_back(static_cast<std::byte>(random()));
    set(*insert({.kind = ImportedPicture::bitmap, .data = noise}), property::position, pack(0, 900));
    const auto picture = [&] {
        std::string all;
        for (int y = 0; y < 120; ++y) all += row(y, 0, 120);
        return all;
    };
    const std::string before = picture();
    // Records found before this belong to the closed book, so pixels are compared and not objects.
    reopen("C:\\PICTURES.QVN");
    CDBVIEWPAGE(call, client, pageKind::first);
    window.refresh();
    EXPECT_EQ(picture(), before);
}

TEST_F(PicturesTest, BecomeBitmapsAndDrawingsAgain) {
    Picture &drawing = *insertDrawing();
    const std::string_view name = "sign";
    set(drawing, property::name, &name);
    set(drawing, property::position, pack(150, 150));
    const uint32_t id = drawing.id;
    const std::string before = row(15, 0, 40);
    // Looked up by number each time: conversion and undo put another record in the object's place,
    // and the old reference must not be used after them.
    const auto find = [&]() -> PageObject * {
        for (const ObjectPlace place : objectsOf(call, *layer->page()))
            if (PageObject *const object = nearRecord(layer->record, place); object->id == id) return object;
        return nullptr;
    };
    EXPECT_EQ(send(drawing, objectMessage::convertToBitmap, client), 1) << int{call.status};
    EXPECT_EQ(classOf(find()), objectClass::PaintObject);
    std::string text;
    get(*find(), property::name, &text);
    EXPECT_EQ(text, name);
    // The bitmap was made at the size on screen, so it matches pixel by pixel.
    EXPECT_EQ(row(15, 0, 40), before);
    EXPECT_EQ(send(*find(), objectMessage::convertToBitmap, client), 1) << "it is one already";
    // One undo must reverse both the removal and the insertion.
    EXPECT_TRUE(undo(call, client));
    EXPECT_EQ(classOf(find()), objectClass::Picture);
    EXPECT_EQ(row(15, 0, 40), before);
}

TEST_F(PicturesTest, GoToOtherProgramsAndComeFromThem) {
    for (const bool isDrawing : {false, true}) {
        Picture &picture = isDrawing ? *insertDrawing() : *insertBitmap({8});
        set(picture, property::linestyle, lineStyle::none);
        const std::string before = row(2, 0, 40);
        EXPECT_TRUE(CDBSENDSELECT(call, client, data::command::copy)) << int{call.status};
        CDBSENDSELECT(call, client, data::command::clear);
        // Makes sure the picture is gone; otherwise the comparison after pasting would prove
        // nothing.
        EXPECT_NE(row(2, 0, 40), before);
        int formats = 0;
        for (const unsigned format : {platform::CF_METAFILEPICT, platform::CF_DIB, platform::CF_BITMAP}) {
            if (!platform::IsClipboardFormatAvailable(format)) continue;
            ++formats;
            // Each format is pasted alone onto the empty place, and cleared before the next. The
            // border is taken off again, as a pasted object comes with one.
            EXPECT_TRUE(CDBSENDSELECT(call, client, data::command::paste, format)) << int{call.status};
            set(*selectedObjects(*threadOf(client)).front(), property::linestyle, lineStyle::none);
            EXPECT_EQ(row(2, 0, 40), before) << format;
            CDBSENDSELECT(call, client, data::command::clear);
        }
        // A bitmap is offered as CF_DIB and CF_BITMAP, a drawing as CF_METAFILEPICT alone.
        EXPECT_EQ(formats, isDrawing ? 1 : 2);
    }
}

TEST_F(PicturesTest, ComeBackInTheirGroup) {
    const uint32_t picture = insertBitmap({8})->id,
                   box = add(objectClass::Rectangle, {900, 900, 990, 990}).id;
    // The box lies far from the row that is compared; it is there so that a group can be made.
    selectObjects(client, {picture, box});
    CDBSENDSELECT(call, client, data::command::group);
    const std::string before = row(2, 0, 40);
    CDBSENDSELECT(call, client, data::command::clear);
    EXPECT_NE(row(2, 0, 40), before);
    CDBSENDUNDO(call, client, data::command::undo);
    // It isn't enough that the objects return: the picture needs its form again, or the row would
    // stay empty.
    EXPECT_EQ(row(2, 0, 40), before);
}

TEST_F(PicturesTest, RefuseWhatIsNoPicture) {
    std::mt19937 random(3);
    const int before = static_cast<int>(DispatchSend(call, layer->record, objectMessage::count));
    const std::vector<ImportedPicture> sound = {
        {.kind = ImportedPicture::bitmap, .data = bitmap({8, false, true})},
        {.kind = ImportedPicture::bitmap, .data = bitmap({24})},
        someDrawing()};
    for (int round = 0; round < 3000; ++round) {
        ImportedPicture picture = sound[random() % sound.size()];
        // Up to four bytes change, within the first 80, where the headers are. A value may by
        // chance stay the same.
        for (int i = random() % 5; i > 0; --i)
            picture.data[random() % std::min<size_t>(picture.data.size(), 80)] =
                static_cast<std::byte>(random());
        // A third of the rounds cut the data, down to nothing at times.
        if (random() % 3 == 0) picture.data.resize(random() % picture.data.size());
        if (random() % 9 == 0) picture.frame.frame.right = 0;
        // Damaged input may still make a picture, which is then cleared. What counts is that a
        // refusal always comes with a status.
        if (insert(picture))
            CDBSENDSELECT(call, client, data::command::clear);
        else
            EXPECT_NE(call.status, 0);
    }
    // Neither a refusal nor the clearing may leave an object on the page.
    EXPECT_EQ(DispatchSend(call, layer->record, objectMessage::count), before);
}

} // namespace
} // namespace engine
