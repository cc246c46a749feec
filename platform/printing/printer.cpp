/*
 * Gathers what is drawn on a page and hands it to the PDF driver as words, plain boxes and
 * pictures, so that text stays text wherever possible. Drawing arrives through letters(), through
 * boxes(), or as pixels on `page_`, which announces each change beforehand. endPage() puts
 * everything out in layers and clears the lists for the next page. The driver's bytes go into a
 * temporary file, which endDocument() delivers and abort() deletes. A job is running as long as
 * `pdf_` is set. The functions at the end find the printer behind a device context and pass calls
 * on to it.
 */
#include "platform/printing/printer.h"

#include "platform/common_dialogs.h"
#include "platform/contexts.h"
#include "platform/counters.h"
#include "platform/drawing/context.h"
#include "platform/drawing/raster.h"
#include "platform/files/file_system.h"
#include "platform/machine.h"
#include "platform/machine/host_programs.h"
#include "platform/modules.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>
#include <utility>

namespace platform {

// The surface starts empty, and startPage makes the real one, so a printer that is only asked for
// its figures doesn't take up the memory of a page.
Printer::Printer(const std::string &device, std::string port)
    : port_(std::move(port)), page_({0, 0}, PixelFormat::colour) {
    const PrinterSetup setup = PrinterSetup::of(device);
    inColour_ = setup.inColour;
    // Both at 300 pixels per inch: 8.5 by 11 inches make 2550 by 3300.
    paper_ = setup.isA4 ? Size{2480, 3508} : Size{2550, 3300};
    offset_ = {75, 50}; // the same border on the other side
    if (setup.isOnItsSide) {
        std::swap(paper_.width, paper_.height);
        std::swap(offset_.x, offset_.y);
    }
    // Letter upright leaves 2550 - 150 = 2400 by 3300 - 100 = 3200 pixels; on its side, with size
    // and offset swapped, it is 3200 by 2400.
    printable_ = {paper_.width - 2 * offset_.x, paper_.height - 2 * offset_.y};
}

// Drops a job that was never ended, along with its temporary file. After endDocument there is
// nothing left to drop.
Printer::~Printer() {
    abort();
}

int Printer::figure(int index) const {
    // An inch has 25.4 mm, written as 254 over ten times the pixels to stay with whole numbers:
    // 2400 pixels at 300 per inch are 203 mm.
    const auto millimetres = [&](int pixels) { return scaled(pixels, 254, pixelsPerInch_ * 10); };
    constexpr int rasterPrinter = 2, textCapabilities = 0x7807, rasterCapabilities = 0x7E99;
    switch (index) {
    case TECHNOLOGY: return rasterPrinter;
    case HORZSIZE: return millimetres(printable_.width);
    case VERTSIZE: return millimetres(printable_.height);
    case HORZRES: return printable_.width;
    case VERTRES: return printable_.height;
    // Without colours the printer claims one bit and two colours, yet the page itself stays in
    // colour and is turned gray only on its way out.
    case BITSPIXEL: return inColour_ ? bitsPixel(page_.format()) : 1;
    case PLANES: return 1;
    case NUMCOLORS: return inColour_ ? 32767 : 2;
    case TEXTCAPS: return textCapabilities;
    case CLIPCAPS: return 2; // regions
    case RASTERCAPS: return rasterCapabilities;
    case LOGPIXELSX:
    case LOGPIXELSY: return pixelsPerInch_;
    default: return 0;
    }
}

namespace {

bool meet(const Rect &a, const Rect &b) {
    Rect common;
    return IntersectRect(common, a, b) != 0;
}

} // namespace

// ---- Words ----

void Printer::letters(Context &context, const PlacedLetters &letters) {
    // What can't be seen at all is dropped here, so a waiting text always has a clip with at least
    // one box. putText relies on that.
    Boxes clip = context.clip() & Boxes(letters.clip);
    if (!clip.touches(letters.cell)) return;
    // Nothing is drawn yet. The text is copied because it waits beyond this call, until something
    // touches it or the page ends.
    waiting_.push_back({letters.font, std::string(letters.text), letters.places, letters.pixel, letters.cell,
                        std::move(clip)});
}

// Whether one of its letters has a pixel there. A line along the edge of a page touches only their cells.
bool Printer::WaitingText::hasInk(const Rect &box) const {
    // The cell is the cheap question; only when it is met are the shapes of the letters compared
    // one by one.
    if (!meet(box, cell)) return false;
    for (size_t i = 0; i < text.size(); ++i)
        for (Rect part : font->shape(text[i]).list()) {
            OffsetRect(part, places[i].x, places[i].y);
            if (meet(part, box)) return true;
        }
    return false;
}

// Texts that are touched, and those below them, are drawn like on the screen.
void Printer::bringIn(const Rect &box) {
    // Goes from the newest text to the oldest. Words still waiting are put above all pictures, so
    // when a text becomes part of a picture, older ones below it must come along, or they would
    // end up on top of it. That is why the cell of each text brought in joins the touched places.
    // Newer texts that aren't touched may wait on, as they belong on top anyway.
    std::vector<Rect> touched{box};
    std::vector<WaitingText> coming;
    for (size_t i = waiting_.size(); i-- > 0;) {
        // Copied, since the text is moved away before the cell is last used.
        const Rect cell = waiting_[i].cell;
        if (std::ranges::none_of(touched, [&](const Rect &one) { return waiting_[i].hasInk(one); })) continue;
        touched.push_back(cell);
        coming.push_back(std::move(waiting_[i]));
        waiting_.erase(waiting_.begin() + static_cast<ptrdiff_t>(i));
    }
    // They were gathered newest first, so the way back gives the order in which they were drawn.
    for (auto text = coming.rbegin(); text != coming.rend(); ++text) {
        draw(*text);
        pictures_ |= Boxes(text->cell) & Boxes(page_.box());
    }
}

void Printer::draw(const WaitingText &text) {
    // Noted so that clean() whitens these pixels after the page.
    markDrawn(text.cell);
    const Ink ink(page_.format(), text.pixel);
    for (size_t i = 0; i < text.text.size(); ++i)
        for (Rect part : text.font->shape(text.text[i]).list()) {
            OffsetRect(part, text.places[i].x, text.places[i].y);
            text.clip.eachWithin(part, [&](const Rect &seen) { fillBox(page_, seen, ink); });
        }
}

void Printer::putText(const WaitingText &text) {
    const RealFont &font = *text.font;
    PdfText words{.fontFile = font.outlines.file, .size = font.outlines.size, .colour = colourOf(text.pixel)};
    for (size_t i = 0; i < text.text.size(); ++i) {
        const char character = text.text[i];
        const unsigned glyph = font.glyph(static_cast<unsigned char>(character));
        // Letters that the font lacks, with glyph 0, are left out. Places are the top of the
        // letters, while the PDF wants the baseline, so the ascent is added.
        if (glyph)
            words.letters.push_back({glyph, character, text.places[i] + Point{0, font.figures.ascent}});
    }
    if (words.letters.empty()) return;
    const std::span<const Rect> clip = text.clip.list();
    Rect seen;
    // One box that holds the whole cell hides nothing. The clip is then left empty, which the
    // driver takes as no clip.
    const bool showsAll = clip.size() == 1 && IntersectRect(seen, clip[0], text.cell) && seen == text.cell;
    if (!showsAll) words.clip = clip;
    pdf_->text(words);
}

// ---- Pages ----

void Printer::boxes(std::span<const PlainBox> boxes) {
    // beforeDrawing has just noted this area in case it was a picture. Plain boxes are put out as
    // boxes, so the note is taken back.
    touched_ = {};
    if (boxes.empty()) return;
    struct Part {
        uint32_t pixel;
        Boxes area;
    };
    std::vector<Part> parts; // by colour
    Boxes all;
    for (const auto &[box, pixel] : boxes) {
        // A later box covers earlier ones, also those of its own colour, which gets the area back
        // just below. So the parts never overlap, and their order is free.
        for (Part &part : parts) part.area -= Boxes(box);
        auto part = std::ranges::find(parts, pixel, &Part::pixel);
        if (part == parts.end()) part = parts.insert(part, {pixel, {}});
        part->area |= Boxes(box);
        all |= Boxes(box);
    }
    // The boxes cover what pictures had there. Left in, it would come out above them, as pictures
    // are put after boxes.
    pictures_ -= all;
    // Where boxes only touch each other some programs show seams, or lose a thin line. So the inside of a
    // frame reaches below it.
    std::ranges::stable_sort(parts, std::greater(), [](const Part &part) {
        int64_t size = 0;
        for (const Rect &box : part.area.list()) size += int64_t{box.width()} * box.height();
        return size;
    });
    // When all boxes together fill one rectangle, the largest colour gets all of it and the others
    // lie on top. In a square of 100 with a border of 1, the inside has 9604 pixels and the border
    // 396, so the inside is put first, at the full size.
    if (all.type() == RegionType::simple) parts[0].area = all;
    for (const Part &part : parts)
        for (const Rect &box : part.area.list()) boxes_.push_back({box, part.pixel});
}

// Thin lines that nothing has touched since. Programs that show pictures and boxes a little too large would
// cover them.
std::vector<PlainBox> Printer::takeLinesOnTop() {
    constexpr int thin = 4;
    constexpr size_t most = 5000; // each is compared with all that follow
    std::vector<PlainBox> lines, others;
    // Beyond that number every line stays with the other boxes, below the pictures.
    if (boxes_.size() > most) return lines;
    for (auto one = boxes_.begin(); one != boxes_.end(); ++one) {
        const Rect &box = one->box;
        // A line qualifies if it is at most 4 pixels thick, no picture touches it and no later box
        // meets it. Only then does moving it to the top change nothing that can be seen.
        const bool isOnTop =
            std::min(box.width(), box.height()) <= thin && !pictures_.touches(box) &&
            std::none_of(one + 1, boxes_.end(), [&](const PlainBox &later) { return meet(later.box, box); });
        (isOnTop ? lines : others).push_back(*one);
    }
    // Both lists keep the order of drawing. The lines are gone from `boxes_` now, so endPage must
    // put them itself.
    boxes_ = std::move(others);
    return lines;
}

// Nor do the pictures touch each other. Each shows a little of what lies around it: one that is a dot high,
// as broken lines are, would vanish where both its edges fall on the same dot of the paper.
void Printer::putPictures() {
    // Parts that stay separate lie at least 8 pixels apart. As each then grows by 3 on every side,
    // 2 pixels remain between them.
    constexpr int near = 8, around = 3;
    std::vector<Rect> parts;
    for (Rect part : pictures_.list()) {
        for (size_t i = 0; i < parts.size();) {
            Rect reach = parts[i], common;
            InflateRect(reach, near, near);
            if (!IntersectRect(common, reach, part)) {
                ++i;
                continue;
            }
            // Joins the two and takes the old part out of the list. The larger one may now come
            // near parts that were passed already, hence the new start.
            UnionRect(part, part, parts[i]);
            parts.erase(parts.begin() + static_cast<ptrdiff_t>(i));
            i = 0; // it is larger now
        }
        parts.push_back(part);
    }
    for (Rect part : parts) {
        InflateRect(part, around, around);
        IntersectRect(part, part, page_.box());
        // Changes the page itself, which does no harm at this point, as the page is wiped right
        // after it has been put out.
        if (!inColour_) makeGray(part);
        pdf_->picture(page_, part);
    }
}

// ---- Without colours ----

namespace {

// As bright as it looks. Grays stay as they are.
uint8_t grayOf(ColorRef colour) {
    // The weights add up to 1000, so a gray of 200 stays 200. Pure red gives 255 * 299 / 1000 =
    // 76.
    return static_cast<uint8_t>(
        (GetRValue(colour) * 299 + GetGValue(colour) * 587 + GetBValue(colour) * 114) / 1000);
}

} // namespace

ColorRef Printer::colourOf(uint32_t pixel) const {
    const ColorRef colour = colourOfPixel(page_.format(), pixel);
    const uint8_t gray = grayOf(colour);
    return inColour_ ? colour : RGB(gray, gray, gray);
}

void Printer::makeGray(const Rect &part) {
    for (int y = part.top; y < part.bottom; ++y) {
        auto *const row = reinterpret_cast<uint32_t *>(page_.row(y));
        // The factor repeats the gray in all three colours: 76 is 0x4C and becomes 0x4C4C4C.
        for (int x = part.left; x < part.right; ++x)
            row[x] = grayOf(colourOfPixel(page_.format(), row[x])) * 0x10101u;
    }
}

void Printer::forgetPage() {
    waiting_.clear();
    boxes_.clear();
    pictures_ = {};
    touched_ = {};
    clean();
}

// ---- The surface ----

void Printer::markDrawn(const Rect &box) {
    // Each row remembers one stretch from the leftmost to the rightmost change: 10 to 20 and 50 to
    // 60 become 10 to 60. Equal ends mean an untouched row. Before the first page the surface is
    // empty, so nothing is noted.
    Rect seen;
    if (!IntersectRect(seen, box, page_.box())) return;
    for (int y = seen.top; y < seen.bottom; ++y) {
        Span &row = drawn_[static_cast<size_t>(y)];
        row = row.from < row.to ? Span{std::min(row.from, seen.left), std::max(row.to, seen.right)}
                                : Span{seen.left, seen.right};
    }
}

// White again. A page has 35 MB, and words don't touch it.
void Printer::clean() {
    for (size_t y = 0; y < drawn_.size(); ++y) {
        // Takes the stretch and leaves an empty one behind. A row that nobody touched then costs
        // nothing, with 0 bytes to fill.
        const Span row = std::exchange(drawn_[y], {});
        std::memset(page_.row(static_cast<int>(y)) + row.from * 4, 0xFF,
                    static_cast<size_t>(row.to - row.from) * 4);
    }
}

int Printer::startPage() {
    if (!pdf_ || isOnPage_) return SP_ERROR;
    // The program may stop the job before each page; that ends all of it and not just this page.
    if (mayGoOn && !mayGoOn()) return abort();
    // Only for the first page, as later ones use the surface again. All rows count as drawn over
    // their full width, so clean() whitens the new surface completely.
    if (drawn_.empty()) {
        page_ = Surface(printable_, PixelFormat::colour);
        drawn_.assign(static_cast<size_t>(printable_.height), {0, printable_.width});
        clean();
    }
    // Runs before the pixels change, so waiting text gets onto the page below what comes now. The
    // new area is held back in `touched_` and joins the pictures only with the next change or at
    // the end of the page, because boxes() may still claim it.
    page_.beforeDrawing = [this](const Rect &box) {
        markDrawn(box);
        bringIn(box);
        pictures_ |= Boxes(std::exchange(touched_, box));
    };
    isOnPage_ = true;
    return 1;
}

int Printer::endPage() {
    if (!pdf_ || !isOnPage_) return SP_ERROR;
    isOnPage_ = false;
    // The last change has had no successor to move it into the pictures.
    pictures_ |= Boxes(touched_);
    pdf_->beginPage(paper_, pixelsPerInch_, offset_);
    const auto put = [&](const PlainBox &one) { pdf_->box(one.box, colourOf(one.pixel)); };
    // From here on the order decides what covers what: boxes, pictures, untouched lines, words.
    // The lines must be taken out before the boxes are put.
    const std::vector<PlainBox> lines = takeLinesOnTop();
    std::ranges::for_each(boxes_, put);
    putPictures();
    std::ranges::for_each(lines, put);
    for (const WaitingText &text : waiting_) putText(text);
    pdf_->endPage(); // has read the pictures then
    forgetPage();
    hasPages_ = true;
    ++counters().sheets;
    // write() has closed the file after an error; the reason is in `failure_`.
    if (spool_ == noFile) return abort(failure_);
    return mayGoOn && !mayGoOn() ? abort() : 1;
}

// ---- Jobs ----

bool Printer::write(std::span<const std::byte> bytes) {
    // The driver may call this during endPage, at the finish and when it is destroyed. After a
    // failure or an abort there is no file, and every further piece is refused.
    if (spool_ == noFile) return false;
    if (_lwrite(spool_, bytes.data(), bytes.size()) == static_cast<int64_t>(bytes.size())) return true;
    // A short write without any error counts as a full disk.
    failure_ = lastFileError() == 0 || lastFileError() == diskFull ? SP_OUTOFDISK : SP_ERROR;
    // The missing file is the sign by which endPage and endDocument learn of the failure.
    _lclose(std::exchange(spool_, noFile));
    return false;
}

int Printer::startDocument(std::string_view title) {
    if (pdf_) return SP_ERROR;
    const Module driver = LoadLibrary("QVPDF.DRV");
    // A number below lowestModule is an error and not a module.
    const auto open = driver.number() >= lowestModule ? procedure<OpenPdf>(driver, "OPENPDF") : nullptr;
    if (!open) return SP_ERROR;
    // Set before the question for the file, which suggests a name made from it.
    title_ = title;
    if (!askForFile()) return SP_USERABORT;
    // Made anew, it can be read by whoever may read the user's other files.
    spoolFile_ = GetTempFileName(0, "PRN");
    if (!spoolFile_.empty()) deleteFile(spoolFile_);
    spool_ = spoolFile_.empty() ? noFile : _lcreat(spoolFile_, 0);
    if (spool_ == noFile) return SP_OUTOFDISK;
    failure_ = SP_ERROR;
    hasPages_ = false;
    // Set last: until here a failure leaves no running job. The temporary file is open already, so
    // the driver can write at once.
    pdf_ = open(title_, [this](std::span<const std::byte> bytes) { return write(bytes); });
    return 1;
}

// What the document is called, as a name for its file: "people" for people.qvn.
std::string Printer::nameOfFile() const {
    // Cuts the extension if there is one, and a slash becomes a dash, as it would otherwise name a
    // folder: "a/b.qvn" gives "a-b".
    std::string name = title_.substr(0, hasExtension(title_) ? title_.rfind('.') : title_.size());
    std::ranges::replace(name, '/', '-');
    return name;
}

// Where the finished file is to go. False: the user has thought better of it.
bool Printer::askForFile() {
    file_ = port_;
    if (lstrcmpi(port_, "FILE:") != 0) return true;
    // The filter has zeros inside, so its length is given: 11 + 1 + 5 + 1 characters and the
    // closing zero of the literal make 19.
    OPENFILENAME dialog{.filter = std::string("PDF (*.pdf)\0*.pdf\0", 19),
                        .file = nameOfFile() + ".pdf",
                        .title = "Print into File",
                        .flags = OFN_OVERWRITEPROMPT | OFN_HIDEREADONLY | OFN_NOCHANGEDIR | OFN_PATHMUSTEXIST,
                        .defaultExtension = "pdf"};
    if (!GetSaveFileName(dialog)) return false;
    file_ = dialog.file;
    return true;
}

// The program reads the file when it has time, also when this one has ended before. It shows the file's name
// among its jobs.
bool Printer::giveTo(std::string_view name) {
    const HostRules &rules = shared<FileSystem>().rules();
    // "lp" in any case of letters means the user's printing program; other names are looked up in
    // the rules of the host.
    const std::string program = lstrcmpi(name, "lp") == 0 ? rules.printing() : rules.program(name);
    if (program.empty()) return false;
    const auto folder = std::make_shared<OwnFolder>();
    constexpr size_t longest = 80;
    // Cut before the conversion, so no character of several bytes is split in the middle.
    const std::string paper =
        folder->folder("paper") + '/' + toUtf8(nameOfFile().substr(0, longest)) + ".pdf";
    std::error_code error;
    std::filesystem::copy_file(hostPath(spoolFile_), paper, error);
    if (error) return failure_ = SP_OUTOFDISK, false;
    deleteFile(spoolFile_);
    // Holds the folder until the program has finished with the copy, and has its own copy of the
    // procedure, as the printer may be gone by then.
    const auto whenRead = [folder, whenFailed = whenPaperFails](int status) {
        if (status && whenFailed) whenFailed();
    };
    // Answers up to 32 are errors, as with other calls that start programs.
    constexpr unsigned started = 32;
    return openInHostProgram(program, paper, folder->shareLock(), whenRead) > started;
}

// Brings the finished file to its place.
bool Printer::deliver() {
    // "LP:" names a program without its colon. Two characters, such as "C:", are a drive and not a
    // program.
    if (file_.size() > 2 && file_.ends_with(':'))
        return giveTo(std::string_view(file_).substr(0, file_.size() - 1));
    if (ReplaceFile(spoolFile_, file_)) return true;
    failure_ = lastFileError() == diskFull ? SP_OUTOFDISK : SP_ERROR;
    return false;
}

int Printer::endDocument() {
    if (!pdf_ || isOnPage_) return SP_ERROR;
    // This counts as success, though no file is delivered.
    if (!hasPages_) return abort(), 1; // a file without pages can't be read
    // finish() must come first, since it writes the last bytes and may thereby lose the file.
    const bool isWhole = pdf_->finish() && spool_ != noFile;
    // Closed before it is delivered, so that all of it has been written when it is moved or
    // copied.
    if (spool_ != noFile) _lclose(std::exchange(spool_, noFile));
    if (!isWhole || !deliver()) return abort(failure_);
    // The temporary file has been moved or deleted, so nothing may try to delete it again.
    spoolFile_.clear();
    pdf_.reset();
    return 1;
}

// Answers the given reason, so that callers can return it directly; without a job it is an error.
int Printer::abort(int reason) {
    if (!pdf_) return SP_ERROR;
    isOnPage_ = false;
    forgetPage();
    // Closed before the driver goes. Destroying the driver finishes the PDF, and write() then
    // refuses those bytes. The file can be deleted only after that.
    if (spool_ != noFile) _lclose(std::exchange(spool_, noFile));
    pdf_.reset();
    deleteFile(std::exchange(spoolFile_, {}));
    return reason;
}

// ---- What callers say ----

namespace {

// Null for an unknown context and for one of another device, such as the screen.
Printer *printerOf(DeviceContext handle) {
    const Context *const context = findContext(handle);
    return context ? dynamic_cast<Printer *>(context->device.get()) : nullptr;
}

// The printer stays while it works, whatever becomes of its context meanwhile.
template<class... Parameters, class... Arguments>
int tell(DeviceContext handle, int (Printer::*work)(Parameters...), Arguments... arguments) {
    const Context *const context = findContext(handle);
    // Holds its own share of the printer, because the abort procedure is the program's code and
    // may delete the context in the middle of a call.
    const auto printer = context ? std::dynamic_pointer_cast<Printer>(context->device) : nullptr;
    return printer ? (printer.get()->*work)(arguments...) : SP_ERROR;
}

} // namespace

std::optional<PrinterFacts> printerFacts(DeviceContext context) {
    const Printer *const printer = printerOf(context);
    return printer ? std::optional(printer->facts()) : std::nullopt;
}

int SetAbortProc(DeviceContext context, Callback<bool()> procedure) {
    Printer *const printer = printerOf(context);
    if (!printer) return SP_ERROR;
    printer->mayGoOn = std::move(procedure);
    return 1;
}
void whenPaperFails(DeviceContext context, std::function<void()> procedure) {
    // Must be set before EndDoc, which takes a copy of it for the program of the host.
    if (Printer *const printer = printerOf(context)) printer->whenPaperFails = std::move(procedure);
}
int StartDoc(DeviceContext context, std::string_view document) {
    return tell(context, &Printer::startDocument, document);
}
int StartPage(DeviceContext handle) {
    const int result = tell(handle, &Printer::startPage);
    // Looked up again after the work, as the context may have gone meanwhile. If the page didn't
    // begin, its state is left alone.
    if (Context *const context = findContext(handle); context && result > 0) {
        context->state = ContextState();
        context->saved.clear();
        context->clipChanged();
    }
    return result;
}
int EndPage(DeviceContext context) {
    return tell(context, &Printer::endPage);
}
int EndDoc(DeviceContext context) {
    return tell(context, &Printer::endDocument);
}
int AbortDoc(DeviceContext context) {
    // The reason is given here because default arguments don't apply through a pointer to a
    // method.
    return tell(context, &Printer::abort, int{SP_APPABORT});
}

} // namespace platform
