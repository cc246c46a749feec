// Objects of another program for tests, and the fixture of those that show them.
#pragma once

#include "data/commands.h"
#include "engine/copying/clipboard.h"
#include "engine/display/view_test_fixture.h"
#include "engine/editing/selection.h"
#include "engine/objects/pictures_test_fixture.h"
#include "engine/ole/ole_data.h"
#include "platform/clipboard.h"

#include <algorithm>

namespace engine {

// With the picture of `someDrawing`, an inch across.
inline std::vector<std::byte> someOleData(std::string_view className, const std::vector<std::byte> &native) {
    // The sizes are in hundredths of a millimetre: 2540 is 25.4 mm, an inch, and 1270 is half of
    // that. `pictureSize` below repeats them.
    const platform::METAFILEPICT header{platform::MM_ANISOTROPIC, 2540, 1270, 0};
    const auto bytes = std::as_bytes(std::span(&header, 1));
    std::vector<std::byte> picture(bytes.begin(), bytes.end());
    const ImportedPicture drawing = someDrawing();
    // The bytes of the drawing follow directly after the header, and both together are stored as
    // the picture.
    std::ranges::copy(withWindow(drawing.data, drawing.frame.frame), std::back_inserter(picture));
    return platform::storedOleContent({.type = platform::OleType::embedded,
                                       .className = className,
                                       .native = native,
                                       .pictureFormat = platform::CF_METAFILEPICT,
                                       .pictureSize = {2540, 1270},
                                       .picture = picture});
}

// A book in a window, with an object of a chart program on its way there.
class OleTest : public PageTest {
protected:
    OleTest() { window.show(client); }

    void copyFromProgram(const std::vector<std::byte> &native) {
        const ImportedPicture drawing = someDrawing();
        const platform::OleFormats formats = platform::oleFormats();
        // The same three names serve both link formats. The owner link tells where an embedded
        // object comes from, the object link lets it be pasted as a link. The file name has a
        // comma in it, which the reference text must keep.
        const auto names = platform::writeOleLink({"Chart", "C:\\A, B.CHT", "Range 1"});
        std::vector<ClipboardItem> items{
            {formats.native, native}, {formats.ownerLink, names}, {formats.objectLink, names}};
        // The drawing is added after the native data, as the clipboard lists formats in order of
        // preference.
        addDrawing(items, withWindow(drawing.data, drawing.frame.frame), {1440, 720});
        ASSERT_TRUE(PutOnClipboard(call, items)) << int{call.status};
    }
    data::OleObject *paste(uint16_t command = data::command::paste) {
        // Null means that the command failed, and the reason is then in `call.status`. On success
        // the pasted object is taken from the selection.
        if (!CDBSENDSELECT(call, client, command, platform::oleFormats().native)) return nullptr;
        return selected();
    }
    data::OleObject *selected() {
        // Something has to be selected, as front() needs a list that isn't empty.
        return static_cast<data::OleObject *>(selectedObjects(*threadOf(client)).front());
    }
    data::OleObject *first() { // after the book has been opened again
        CDBVIEWPAGE(call, client, pageKind::first);
        // Tests empty `layer` before they open the book again; here it gets the page of the new
        // view. The page must have at least one object.
        layer = threadOf(client)->page;
        return static_cast<data::OleObject *>(
            nearRecord(layer->record, objectsOf(call, *layer->page()).front()));
    }
    std::string referenceText(data::OleObject &object) {
        std::string text;
        get(object, property::reference, &text);
        return text;
    }
    std::vector<std::byte> nativeIn(const data::OleObject &object) {
        const std::vector<std::byte> data = oleDataOf(object);
        const auto content = platform::readOleContent(data);
        // An empty result can mean that there are no native data or that the content can't be
        // read.
        return content ? std::vector(content->native.begin(), content->native.end())
                       : std::vector<std::byte>();
    }
    // All pixels of the window.
    std::vector<uint32_t> shown() {
        // Outstanding painting has to be finished before the pixels are read, or two calls could
        // differ without any change to the page.
        window.refresh();
        CDBSYNCSCREENS(call, client);
        std::vector<uint32_t> pixels;
        // Read row by row in a fixed order, so two results are equal only if each pixel matches
        // the one at the same place.
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 330; ++x) pixels.push_back(platform::screenSurface().pixel(x, y));
        return pixels;
    }
    static size_t blackIn(const std::vector<uint32_t> &pixels) {
        return static_cast<size_t>(std::ranges::count(pixels, uint32_t{0}));
    }

    ViewWindow window{{360, 220}};
    const std::vector<std::byte> native{std::byte{1}, std::byte{2}, std::byte{3}};
};

} // namespace engine
