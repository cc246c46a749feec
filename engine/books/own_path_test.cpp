/*
 * Gives a book references that contain its own path, saves it under another name and checks that
 * they have lost the path. The references are placed in the book, a viewer, a page, its background
 * and an object, once as a short list and once as a long one. Afterwards both files are opened
 * again and compared with the same lists made with an empty path.
 */
#include "engine/books/viewers.h"
#include "engine/classes/near_text.h"
#include "engine/classes/object_parts.h"
#include "engine/objects/page_test_fixture.h"

namespace engine {
namespace {

class OwnPathTest : public PageTest {
protected:
    // The stored form of a list with references to the first page, as books once had it.
    static std::vector<std::byte> kept(size_t count, std::string_view path) {
        std::string text;
        for (; count > 0; --count)
            text.append("Page id 0 of Book \"").append(path).append(count > 1 ? "\"," : "\"");
        // The head holds the type and the length without the closing zero, which is stored all the
        // same. For one reference with an empty path the length is 20, and 4 + 21 = 25 bytes are
        // stored.
        const uint16_t head[] = {valueType::stack, static_cast<uint16_t>(text.size())};
        const auto bytes = std::as_bytes(std::span(head));
        std::vector<std::byte> stored(bytes.begin(), bytes.end());
        const auto characters = std::as_bytes(std::span(text.c_str(), text.size() + 1));
        stored.insert(stored.end(), characters.begin(), characters.end());
        return stored;
    }

    // All that can hold references: what is short lies beside it, what is long in a large block.
    void forEachHolder(const std::function<void(const void *)> &visit) {
        visit(book().record.get());
        const LockedViewer viewer(call, *book().record, book().record->mainViewer);
        visit(viewer.get());
        visit(layer->record);
        visit(layer->background->record);
        // Objects lie in the same segment as their page, so the first one is reached from the
        // page's record.
        visit(nearRecord(layer->record, objectsOf(call, *layer->page())[0]));
    }
    std::string defaultPage() {
        const LockedViewer viewer(call, *book().record, book().record->mainViewer);
        return std::string(nearText(viewer.get(), viewer->defaultPage));
    }

    void expectNoPath() {
        forEachHolder([&](const void *object) {
            // The number of references also serves as the property's name, "1" or "100".
            for (const size_t count : {1, 100})
                EXPECT_EQ(
                    userPropertyBytes(call, object, partsOf(object)->userProperties, std::to_string(count)),
                    kept(count, ""))
                    << classOf(object);
        });
        EXPECT_EQ(defaultPage(), "Page id 0 of Book \"\"");
    }
    void open(std::string_view path) {
        // The pointer counts as a use of the page, so it is let go before the book is closed, and
        // fetched again from the thread at the end.
        layer = {};
        CDBVIEWNONE(call, client);
        ASSERT_TRUE(CDBFILECLOSE(call, client, true)) << int{call.status};
        ASSERT_TRUE(CDBFILEOPEN(call, client, path)) << int{call.status};
        CDBVIEWPAGE(call, client, pageKind::first);
        layer = threadOf(client)->page;
    }
};

TEST_F(OwnPathTest, BooksThatHaveItFromLongAgoLoseItWhenTheyAreSaved) {
    const std::string old = "C:\\OLD.QVN", copy = "C:\\COPY.QVN";
    add(objectClass::Rectangle, PageRect{100, 100, 900, 900});
    // Saved and opened under this name first, so that the book's path is the one the references
    // are about to contain.
    ASSERT_TRUE(CDBFILESAVEAS(call, client, old));
    open(old);
    forEachHolder([&](const void *object) {
        for (const size_t count : {1, 100})
            ASSERT_TRUE(setUserPropertyBytes(call, object, partsOf(object)->userProperties,
                                             std::to_string(count), kept(count, old)));
    });
    {
        // The block ends the lock on the viewer before the book is saved.
        const LockedViewer viewer(call, *book().record, book().record->mainViewer);
        ASSERT_TRUE(setNearText(call, viewer.get(), viewer->defaultPage, "Page id 0 of Book \"" + old + '"'));
    }
    // Clears the two highest bits. One of them, 0x40, says that the path was already removed; with
    // it set, saving would skip the search.
    book().record->flags2 &= 0x3F;
    // Placing the references has marked the file as changed; cleared here, the mark can show below
    // whether saving sets it.
    ObjFileClearChanged(call, book().file);
    ASSERT_TRUE(CDBFILESAVEAS(call, client, copy));
    EXPECT_FALSE(book().isChanged());
    // Marks the page as changed, so that the next save has something to write.
    OBJTOUCH(layer->record);
    ASSERT_TRUE(CDBFILESAVE(call, client));
    for (const std::string &path : {copy, old}) {
        open(path);
        expectNoPath();
    }
}

} // namespace
} // namespace engine
