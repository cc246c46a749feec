/*
 * Tests the resource filters through askFilter: sample files are copied into the folder of the
 * test machine, imported from there, and the resulting resources are exported, queried, drawn or
 * made into objects. A FilterRequest carries both question and answer: message and data go in,
 * made comes back in it beside the returned number, and the status is left in the CallRecord of
 * the fixture. The same files have two names, one in the folder for read and write, and one on C:
 * for requests.
 */
#include "engine/resources/filters.h"
#include "engine/status.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/drawing_objects.h"
#include "platform/files.h"
#include "platform/images.h"
#include "platform/ini.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

namespace engine {
namespace {

using std::string;

class FiltersTest : public platform::MachineTest {
protected:
    // Runs anew for each test, so a test may change or lock its files. The paths are relative: the
    // tests must run from the folder that contains tests.
    FiltersTest() {
        for (const auto &file : std::filesystem::directory_iterator("tests/resources"))
            std::filesystem::copy(file.path(), folder());
        // A sound palette under a name that isn't one; SayWhatIsWrong needs it to be refused for
        // its name alone.
        std::filesystem::copy("tests/resources/colours.pal", folder() + "/colours.txt");
    }

    string read(const string &name) {
        std::ifstream file(folder() + '/' + name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void write(const string &name, const string &bytes) {
        // The stream ends with the statement, so the file is written and closed before a filter
        // opens it.
        std::ofstream(folder() + '/' + name, std::ios::binary) << bytes;
    }
    int64_t ask(FilterRequest &request) {
        const int64_t answer = askFilter(call, request);
        return answer;
    }
    ResourceBytes import(uint16_t type, std::string_view path) {
        FilterRequest request{.type = type, .message = filterRequest::import, .name = path};
        ask(request);
        return request.made;
    }
    int64_t query(uint16_t type, const ResourceBytes &data, uint16_t code) {
        FilterRequest request{.type = type, .message = filterRequest::query, .data = data, .code = code};
        return ask(request);
    }

    CallRecord call;
};

struct Sample {
    uint16_t type;
    const char *file;
};
// One sound file for each type that filterOf in library.cpp knows; tests that loop over the types
// use this list.
constexpr Sample samples[] = {
    {resourceType::cursor, "hand.cur"},     {resourceType::bitmap, "sun.bmp"},
    {resourceType::icon, "stop.ico"},       {resourceType::menuBar, "bar.mnu"},
    {resourceType::palette, "colours.pal"}, {resourceType::sharedScript, "greet.txt"},
};

TEST_F(FiltersTest, FilesComeBackAsTheyWere) {
    constexpr size_t trailer = 12;
    for (const auto &[type, file] : samples) {
        SCOPED_TRACE(file);
        // The copy keeps the extension, since import may insist on it: hand.cur goes out as
        // C:\AGAIN.cur and is read back as again.cur.
        const string before = read(file), path = string("C:\\") + file,
                     other = "C:\\AGAIN" + path.substr(path.size() - 4);
        ResourceBytes data = import(type, path);
        ASSERT_FALSE(data.empty()) << int{call.status};
        // The size leaves out the 8 bytes of the resource's head. Menu bars and scripts answer no
        // queries, hence 0.
        EXPECT_EQ(query(type, data, filterQuery::size),
                  type == resourceType::menuBar || type == resourceType::sharedScript ? 0 : data.size() - 8);
        for (int round = 0; round < 2; ++round) { // a bitmap gets its trailer once
            FilterRequest out{.type = type, .message = filterRequest::export_, .data = data, .name = other};
            EXPECT_EQ(ask(out), 1) << int{call.status};
            string after = read("again" + path.substr(path.size() - 4));
            if (type == resourceType::bitmap) {
                // A bitmap file tells its own length in the four bytes from 2 on; with the trailer
                // it must be 12 more than before.
                constexpr size_t sizeAt = 2;
                uint32_t size;
                std::memcpy(&size, &after[sizeAt], sizeof size);
                EXPECT_EQ(size, before.size() + trailer)
                    << "others refuse a file that is longer than it says";
                EXPECT_EQ(after.size(), size);
                // Undoes the two differences that are allowed, the length and the trailer, so that
                // the rest can be compared byte for byte.
                after.replace(sizeAt, sizeof size, before, sizeAt, sizeof size).resize(before.size());
            }
            EXPECT_EQ(after, before);
            EXPECT_EQ(import(type, other), data);
        }
    }
}

TEST_F(FiltersTest, TellWhatIsInThem) {
    const ResourceBytes sun = import(resourceType::bitmap, "C:\\SUN.BMP"),
                        hand = import(resourceType::cursor, "C:\\HAND.CUR"),
                        stop = import(resourceType::icon, "C:\\STOP.ICO"),
                        colours = import(resourceType::palette, "C:\\COLOURS.PAL");
    // The expected numbers are properties of the sample files: whoever replaces one must change
    // them here too.
    EXPECT_EQ(query(resourceType::bitmap, sun, filterQuery::extent), platform::pack(48, 40));
    EXPECT_EQ(query(resourceType::bitmap, sun, filterQuery::hasPalette), 1);
    EXPECT_EQ(query(resourceType::cursor, hand, filterQuery::hotSpot), platform::pack(3, 5));
    EXPECT_EQ(query(resourceType::icon, stop, filterQuery::bitsPerPixel), 4);
    EXPECT_EQ(query(resourceType::palette, colours, filterQuery::paletteSize), 3);
}

// Many icons of web sites are so.
TEST_F(FiltersTest, IconsWithoutAMaskCoverAll) {
    string icon = read("stop.ico");
    // The file header takes 6 bytes, and size and offset stand at 8 and 12 in the entry, hence 14
    // and 18. The mask has one bit a pixel: 32 * 32 / 8 = 128 bytes at the end of the image.
    constexpr size_t sizeAt = 14, offsetAt = 18, mask = 32 * 32 / 8;
    uint32_t size, offset;
    std::memcpy(&size, &icon[sizeAt], sizeof size);
    std::memcpy(&offset, &icon[offsetAt], sizeof offset);
    ASSERT_EQ(icon.size(), offset + size) << "it has one image";
    // The entry must shrink with the file; otherwise its image would reach 128 bytes past the end
    // and fromFile would refuse it.
    size -= mask;
    std::memcpy(&icon[sizeAt], &size, sizeof size);
    icon.resize(icon.size() - mask);
    write("bare.ico", icon);
    const ResourceBytes data = import(resourceType::icon, "C:\\BARE.ICO");
    FilterRequest make{.type = resourceType::icon, .message = filterRequest::makeObject, .data = data};
    const platform::Image *const image =
        platform::findImage(platform::Icon(static_cast<uint16_t>(ask(make))));
    ASSERT_TRUE(image);
    // A mask bit of 0 means that the icon covers what is behind it.
    EXPECT_EQ(image->mask.pixel(0, 0), 0u);
}

TEST_F(FiltersTest, AllCanBeSeenInLists) {
    constexpr platform::Rect room{0, 0, 40, 36};
    const platform::DeviceContext context = platform::CreateDC("DISPLAY");
    for (const auto &[type, file] : samples) {
        // Filled again for each sample, or the picture before it would be counted as well.
        FillRect(context, room, GetStockObject(platform::GRAY_BRUSH));
        const platform::ColorRef ground = platform::GetPixel(context, 0, 0);
        const ResourceBytes data = import(type, string("C:\\") + file);
        FilterRequest draw{.type = type,
                           .message = filterRequest::drawPreviewInset,
                           .data = data,
                           .context = context,
                           .rectangle = room};
        ask(draw);
        int drawn = 0;
        for (int y = 0; y < room.height(); ++y)
            for (int x = 0; x < room.width(); ++x) drawn += GetPixel(context, x, y) != ground;
        EXPECT_GT(drawn, 20) << file;
    }
    platform::DeleteDC(context);
}

TEST_F(FiltersTest, PicturesOfTheSystemBecomeBitmaps) {
    // In front of the packed bitmap stand 8 bytes of resource head and 14 of file header.
    constexpr size_t heads = 8 + 14, trailer = 12;
    const ResourceBytes sun = import(resourceType::bitmap, "C:\\SUN.BMP");
    FilterRequest make{.type = resourceType::bitmap, .message = filterRequest::makeObject, .data = sun};
    const platform::Bitmap bitmap(static_cast<uint16_t>(ask(make)));
    FilterRequest back{.type = resourceType::bitmap,
                       .message = filterRequest::fromObject,
                       .code = bitmapSource::system,
                       .bitmap = bitmap};
    EXPECT_EQ(ask(back), 1);
    EXPECT_EQ(query(resourceType::bitmap, back.made, filterQuery::extent), platform::pack(48, 40));
    // Leaves out both headers and the trailer, which the filter must put back to give the very
    // same resource.
    FilterRequest packed{.type = resourceType::bitmap,
                         .message = filterRequest::fromObject,
                         .data = std::span(sun).subspan(heads, sun.size() - heads - trailer),
                         .code = bitmapSource::packed};
    EXPECT_EQ(ask(packed), 1);
    EXPECT_EQ(packed.made, sun);
    // The filter gave away the bitmap with its number, so the test has to delete it.
    platform::DeleteObject(platform::DrawingObject(bitmap));
}

TEST_F(FiltersTest, MenuBarsOfTheSystemCanBecomeFiles) {
    FilterRequest bar{.type = resourceType::menuBar, .message = filterRequest::builtInResource, .code = 800};
    ASSERT_EQ(ask(bar), 1);
    FilterRequest out{.type = resourceType::menuBar,
                      .message = filterRequest::export_,
                      .data = bar.made,
                      .name = "C:\\USUAL.MNU"};
    EXPECT_EQ(ask(out), 1) << int{call.status};
    EXPECT_EQ(import(resourceType::menuBar, "C:\\USUAL.MNU"), bar.made) << int{call.status};
    bar.code = 1;
    EXPECT_EQ(ask(bar), 0);
}

TEST_F(FiltersTest, SayWhatIsWrong) {
    // The header still promises more pixels than the 900 bytes hold.
    write("small.bmp", read("sun.bmp").substr(0, 900));
    write("none.txt", "to handle\r\nend end end");
    // The type asked for decides, not the content: a sound bitmap is no icon. Type 5 has no filter
    // at all.
    const struct {
        uint16_t type;
        const char *path;
        uint8_t status;
    } cases[] = {
        {resourceType::icon, "C:\\SUN.BMP", status::noResource},
        {resourceType::bitmap, "C:\\SMALL.BMP", status::noResource},
        {resourceType::palette, "C:\\COLOURS.TXT", status::noResource},
        {resourceType::sharedScript, "C:\\NONE.TXT", status::noResource},
        {resourceType::icon, "C:\\NOBODY.ICO", status::fileNotFound},
        {5, "C:\\SUN.BMP", status::noFilter},
    };
    for (const auto &[type, path, expected] : cases) {
        import(type, path);
        EXPECT_EQ(call.status, expected) << path;
    }
    const ResourceBytes sun = import(resourceType::bitmap, "C:\\SUN.BMP");
    // Three ways for a write to fail: the file is read-only, it is open elsewhere, or its folder
    // doesn't exist. The second needs the file to stay open until after the loop.
    platform::setAttributes("C:\\STOP.ICO", platform::readOnlyFile);
    const platform::File open = platform::_lopen("C:\\SMALL.BMP", platform::OF_READWRITE);
    for (const auto &[path, expected] :
         {std::pair{"C:\\STOP.ICO", status::readOnlyFile}, std::pair{"C:\\SMALL.BMP", status::readOnlyFile},
          std::pair{"C:\\NOWHERE\\SUN.BMP", status::fileNotFound}}) {
        FilterRequest out{
            .type = resourceType::bitmap, .message = filterRequest::export_, .data = sun, .name = path};
        EXPECT_EQ(ask(out), 0);
        EXPECT_EQ(call.status, expected) << path;
    }
    platform::_lclose(open);
}

TEST_F(FiltersTest, SettingsNameTheLibraries) {
    // Only the last name is the library of these filters; the entries before it mustn't stop the
    // search.
    platform::WritePrivateProfileString("Resources", "filters", "NOBODY.DLL;QV40NET.EXE;QV40FLT.DLL",
                                        "QV40.INI");
    EXPECT_FALSE(import(resourceType::icon, "C:\\STOP.ICO").empty()) << int{call.status};
    // The libraries are let go so that the next import goes by the new setting. That one names
    // only a library that doesn't exist, and the icon must still be read.
    unloadFilters();
    platform::WritePrivateProfileString("Resources", "filters", "NOBODY.DLL", "QV40.INI");
    EXPECT_FALSE(import(resourceType::icon, "C:\\STOP.ICO").empty()) << int{call.status};
}

// Whatever a file holds, there is a status or something that can be drawn.
TEST_F(FiltersTest, DamagedFilesDoNoHarm) {
    constexpr int rounds = 60;
    // A fixed seed damages the same bytes in every run, so a failure can be repeated.
    std::mt19937 random(1);
    const platform::DeviceContext context = platform::CreateDC("DISPLAY");
    for (const auto &[type, file] : samples) {
        const string sound = read(file), name = string("d") + file;
        for (int i = 0; i < rounds; ++i) {
            string damaged = sound;
            // Changes up to three bytes, about half of them among the first 80, where the headers
            // are. This comes before shortening, because it needs at least one byte to choose
            // from.
            for (unsigned n = random() % 4; n > 0; --n)
                damaged[random() % (random() % 2 ? damaged.size() : std::min<size_t>(damaged.size(), 80))] =
                    static_cast<char>(random());
            if (random() % 4 == 0) damaged.resize(random() % damaged.size());
            write(name, damaged);
            const ResourceBytes data = import(type, "C:\\" + name);
            if (data.empty()) {
                EXPECT_NE(call.status, 0);
                continue;
            }
            // Asks every code from 0 to 15, whether the filter knows it or not; the answers don't
            // matter, only that they come.
            for (uint16_t code = 0; code < 16; ++code) query(type, data, code);
            FilterRequest make{.type = type, .message = filterRequest::makeObject, .data = data};
            const auto made = static_cast<uint16_t>(ask(make));
            // Cursors and icons aren't drawing objects and have a function of their own for
            // destroying them.
            if (type == resourceType::cursor || type == resourceType::icon)
                platform::destroyImage(platform::Icon(made));
            else
                platform::DeleteObject(platform::DrawingObject(made));
            for (const uint16_t message : {filterRequest::drawPreview, filterRequest::drawThumbnail}) {
                FilterRequest draw{.type = type,
                                   .message = message,
                                   .data = data,
                                   .context = context,
                                   .rectangle = {0, 0, 40, 36}};
                ask(draw);
            }
        }
    }
    platform::DeleteDC(context);
}

} // namespace
} // namespace engine
