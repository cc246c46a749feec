// Words on their way over the clipboard, and pages into another book.
#include "benchmarks/measure.h"

#include "engine/books/book_pages.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/engine_start.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/text/looks.h"
#include "engine/text/rtf/reader.h"
#include "engine/text/rtf/writer.h"
#include "engine/text/text_clipboard.h"
#include "engine/text/text_focus.h"
#include "platform/files.h"
#include "platform/machine.h"

namespace {

using namespace engine;

std::string path() {
    return platform::fromHostPath("/tmp/quorvane-copying.qvn");
}

// Does its work in every build, unlike assert, which NDEBUG would remove together with the call
// inside its brackets. The steps of the benchmark themselves stand in such brackets.
void check(bool done) {
    if (!done) std::abort();
}

// Both subjects share this call record and this client with its open book, so what words() leaves
// on the first page is still there when pages() saves the book.
struct Work {
    CallRecord call;
    Client client;

    Work() {
        CDBINIT(call);
        client = CDBCREATEINSTANCE(call, {}, true, 0);
        check(CDBFILENEW(call, client, {8000, 6000}));
        check(CDBVIEWPAGE(call, client, pageKind::first));
    }
    Layer &page() { return *threadOf(client)->page; }

    // Gives back a reference to the record that now belongs to the page. The caller may cast it
    // only to the type that fits the class it asked for, as words() does with a field.
    PageObject &add(uint16_t classId) {
        PageObject *const object = NewPageObjectRecord(call, page().record, classId);
        check(object);
        placeObject(*object, {100, 100, 5000, 4000});
        check(PutInFront(call, page().record, *object));
        return *object;
    }

    void words() {
        auto &field = static_cast<data::Field &>(add(objectClass::Field));
        check(CdbEnterClient(call, client, ClientKind::any));
        TextFocusGained(call, field);
        Text text(call, field);
        std::string characters;
        std::vector<data::StyleRun> runs;
        for (int i = 0; i < 15000; ++i) {
            // A blank at 0, 7, 14 and so on gives words of six letters.
            characters += i % 7 ? 'a' : ' ';
            // Runs start at 0, 15, up to 14985, which makes 1,000. Each takes its own start as its
            // colour, so no two neighbours look alike and could count as one. The positions stay
            // below 65536 and fit into 16 bits.
            if (i % 15 == 0)
                runs.push_back(
                    {static_cast<uint16_t>(i), plainFormat, {}, runFlag::ownColor, static_cast<uint32_t>(i)});
        }
        check(text.replaceAll(characters, runs));
        TextSetSelection(text, text.length(), 0);
        const benchmarks::StopWatch copying;
        check(TextCopy(text));
        // Read before the selection changes, so that neither this nor the paste counts as copying.
        const double copy = copying.milliseconds();
        TextSetSelection(text, 0, 0);
        const benchmarks::StopWatch pasting;
        check(TextPaste(text));
        std::printf("15000 letters, 1000 runs   copy %.2f ms   paste %.2f ms\n", copy,
                    pasting.milliseconds());
        richText(text);
    }

    // 1,000 looks, and as many behind a picture that is most of a megabyte.
    static void richText(Text &text) {
        std::string document =
            "{\\rtf1{\\fonttbl{\\f0 Times New Roman;}}{\\pict " + std::string(950'000, '0');
        // Ends the picture alone. Its 950,000 digits are hexadecimal, as RTF has it by default,
        // and stand for 475,000 bytes.
        document += "}";
        // RTF counts sizes in half points: group 13 gets \fs26 and \b1, which is 13 points and
        // bold. Group 14 differs in both. The blank after \b1 only ends the control word and isn't
        // part of the text.
        for (int i = 0; i < 1000; ++i)
            document += "{\\f0\\fs" + std::to_string(20 + i % 10 * 2) + "\\b" + std::to_string(i & 1) +
                        " thirty-one letters and blanks}";
        const double reading = benchmarks::timeOf(5, [&] { check(TextInsertRtf(text, document)); });
        // Comes after the reading, since it writes the text that the insertions have left, as do
        // the length and the runs printed below.
        const double writing = benchmarks::timeOf(5, [&] {
            TextExportRtf(text, {0, text.length()}, RtfPictures::drawn);
        });
        std::printf("%d letters, %zu runs as rich text   read %.2f ms   written %.2f ms\n", text.length(),
                    text.runs().size(), reading, writing);
    }

    void pages() {
        const Reference book(CDBCREATEBOOKREF(call, {}, client));
        const Reference first(CDBCREATEPAGEREF(call, book, pageKind::first));
        const auto background = CDBGETVALUE(call, first, property::backgroundOfPage);
        // Starts at 1 because the book already has its first page: 999 new ones make 1,000. All
        // get the background of that first page.
        for (int i = 1; i < 1000; ++i) check(CDBSENDVALUE(call, book, objectMessage::newPage, background, i));
        // The import reads from a file, so the book must be saved first. A file that an earlier
        // run left behind is replaced.
        check(CDBFILESAVEAS(call, client, path(), {.overwrite = true}));
        // The pages go into a second book with a client of its own, made before the watch starts.
        const Client other = CDBCREATEINSTANCE(call, {}, true, 0);
        check(CDBFILENEW(call, other, {8000, 6000}));
        const benchmarks::StopWatch importing;
        check(CDBFILEMERGE(call, other, path(), {}));
        std::printf("1000 pages   import %.0f ms\n", importing.milliseconds());
    }
};

} // namespace

int main() {
    platform::Machine machine;
    const platform::TaskHere task(machine);
    Work work;
    work.words();
    work.pages();
    std::fflush(stdout);
    platform::deleteFile(path());
    // Skips destructors and the flushing of streams, which is why stdout is flushed above and the
    // file deleted by hand.
    std::_Exit(0); // nothing is saved
}
