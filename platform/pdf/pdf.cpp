/*
 * Turns the boxes, pictures and texts of pages into a PDF with cairo and passes the bytes on to a
 * function of the caller as they come. Between beginPage and endPage there is a drawing context
 * that the drawing methods share, so they may be called only there. Errors don't stop the work:
 * they are remembered, and finish() reports them for the whole file. Fonts are opened once for
 * each file name and kept while the PDF is made. The module offers its two entries through the
 * registration at the end.
 */
#include "platform/pdf/pdf.h"

#include "platform/modules.h"
#include "platform/text.h"

#include <cairo-ft.h>
#include <cairo-pdf.h>

#include <map>

namespace platform {

namespace {

// Makes a deleter out of a C function at compile time, so that the pointers below free their
// objects themselves. unique_ptr doesn't call it for null.
template<class T, void (*destroy)(T *)>
struct Destroy {
    void operator()(T *object) const { destroy(object); }
};
using FontFace = std::unique_ptr<cairo_font_face_t, Destroy<cairo_font_face_t, cairo_font_face_destroy>>;
using Drawing = std::unique_ptr<cairo_t, Destroy<cairo_t, cairo_destroy>>;
using Paper = std::unique_ptr<cairo_surface_t, Destroy<cairo_surface_t, cairo_surface_destroy>>;
using Options =
    std::unique_ptr<cairo_font_options_t, Destroy<cairo_font_options_t, cairo_font_options_destroy>>;

// The outlines of a font. The library of pictures keeps fonts beyond the file that used them, so each has all
// that it needs.
struct Outlines {
    // Whatever goes wrong leaves `face` null, which is the one thing that openFont has to check.
    explicit Outlines(const std::string &file) {
        if (FT_Init_FreeType(&library) != 0) library = nullptr;
        if (library && FT_New_Face(library, file.c_str(), 0, &face) != 0) face = nullptr;
    }
    ~Outlines() {
        if (library) FT_Done_FreeType(library); // closes the face
    }
    // A copy would close the same library a second time.
    Outlines(const Outlines &) = delete;
    Outlines &operator=(const Outlines &) = delete;

    FT_Library library = nullptr;
    FT_Face face = nullptr;
};

// Null when the file can't be opened as a font. cairo doesn't take over the FreeType face it is
// given, so the outlines are tied to cairo's own face as user data and deleted when its last
// reference goes.
FontFace openFont(const std::string &file) {
    // cairo tells user data apart by the address of the key; what it contains doesn't matter.
    static constexpr cairo_user_data_key_t key{};
    auto outlines = std::make_unique<Outlines>(file);
    if (!outlines->face) return nullptr;
    FontFace face(cairo_ft_font_face_create_for_ft_face(outlines->face, 0));
    const auto drop = [](void *object) { delete static_cast<Outlines *>(object); };
    // Only after success do the outlines belong to cairo. Otherwise they are deleted on return
    // from here, so a face that still points to them must not get out.
    if (cairo_font_face_set_user_data(face.get(), &key, outlines.get(), drop) == CAIRO_STATUS_SUCCESS)
        outlines.release();
    else
        face.reset();
    return face;
}

// cairo keeps the address of this object for its callback, so the object has to stay where it is.
// `write_` is declared before `paper_` because the surface may call it for as long as it exists.
class CairoFile : public PdfFile {
public:
    // The size of 1 by 1 is only a start; beginPage sets the real one for each page.
    CairoFile(const std::string &title, std::function<bool(std::span<const std::byte>)> write)
        : write_(std::move(write)),
          paper_(cairo_pdf_surface_create_for_stream(
              [](void *file, const unsigned char *data, unsigned length) {
                  // A C callback can't capture anything, so the object comes in through the
                  // pointer that was given to cairo along with the function.
                  const auto &write = static_cast<CairoFile *>(file)->write_;
                  return write(std::as_bytes(std::span(data, length))) ? CAIRO_STATUS_SUCCESS
                                                                       : CAIRO_STATUS_WRITE_ERROR;
              },
              this, 1, 1)) {
        cairo_pdf_surface_set_metadata(paper_.get(), CAIRO_PDF_METADATA_TITLE, toUtf8(title).c_str());
    }
    // Finishing may still write, and here `write_` is still alive. After an earlier finish() this
    // does nothing more, as cairo ignores a second one.
    ~CairoFile() override { finish(); }

    // PDF measures in points, 72 to the inch. At 300 pixels per inch the scale is 0.24, so a page
    // 2550 pixels wide becomes 612 points.
    void beginPage(Size paper, int pixelsPerInch, Point offset) override {
        constexpr double points = 72;
        const double scale = points / pixelsPerInch;
        // cairo wants the size before anything is drawn on the page.
        cairo_pdf_surface_set_size(paper_.get(), paper.width * scale, paper.height * scale);
        drawing_.reset(cairo_create(paper_.get()));
        cairo_scale(drawing_.get(), scale, scale);
        // Comes after the scaling, so the offset counts in pixels and not in points.
        cairo_translate(drawing_.get(), offset.x, offset.y);
    }

    void box(const Rect &box, ColorRef colour) override {
        setColour(colour);
        cairo_rectangle(drawing_.get(), box.left, box.top, box.width(), box.height());
        cairo_fill(drawing_.get());
    }

    void picture(const Surface &page, const Rect &part) override {
        // The library only reads them, and has done so at the end of the page.
        auto *const pixels = reinterpret_cast<unsigned char *>(
            const_cast<std::byte *>(page.row(part.top) + static_cast<size_t>(part.left) * 4));
        // Wraps the pixels without a copy. The stride is that of the whole page, as the rows of
        // the part lie that far apart. The drawing context holds its own reference to this
        // surface, so it may be let go here.
        const Paper picture(cairo_image_surface_create_for_data(pixels, CAIRO_FORMAT_RGB24, part.width(),
                                                                part.height(), page.stride()));
        cairo_t *const drawing = drawing_.get();
        cairo_set_source_surface(drawing, picture.get(), part.left, part.top);
        // Keeps the pixels sharp when they are enlarged. It belongs to the source just set, so it
        // can't come earlier.
        cairo_pattern_set_filter(cairo_get_source(drawing), CAIRO_FILTER_NEAREST);
        cairo_rectangle(drawing, part.left, part.top, part.width(), part.height());
        cairo_fill(drawing);
    }

    void text(const PdfText &text) override {
        cairo_font_face_t *const font = fontFor(text.fontFile);
        if (!font) { // better no file than one that lacks words
            failed_ = true;
            return;
        }
        cairo_t *const drawing = drawing_.get();
        // The clip below can only be made narrower, not taken back, so later drawing relies on the
        // restore.
        cairo_save(drawing);
        for (const Rect &box : text.clip)
            cairo_rectangle(drawing, box.left, box.top, box.width(), box.height());
        // Clipping to an empty path would hide everything, but an empty list means that all of it
        // shows.
        if (!text.clip.empty()) cairo_clip(drawing);
        setColour(text.colour);
        cairo_set_font_face(drawing, font);
        cairo_set_font_size(drawing, text.size);
        const Options options(cairo_font_options_create());
        // The places of the letters are settled already. Hinting would bend outlines and widths to
        // the pixels of some screen.
        cairo_font_options_set_hint_style(options.get(), CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_OFF);
        cairo_set_font_options(drawing, options.get());

        std::string characters;
        std::vector<cairo_glyph_t> glyphs;
        std::vector<cairo_text_cluster_t> clusters;
        for (const PdfText::Letter &letter : text.letters) {
            const std::string character = toUtf8({&letter.character, 1});
            characters += character;
            glyphs.push_back(
                {letter.glyph, static_cast<double>(letter.place.x), static_cast<double>(letter.place.y)});
            // Says how many bytes of text belong to one glyph: a character with two bytes in UTF-8
            // gives {2, 1}. Together the clusters must cover all bytes and all glyphs, or cairo
            // refuses the text.
            clusters.push_back({static_cast<int>(character.size()), 1});
        }
        const auto count = static_cast<int>(glyphs.size());
        cairo_show_text_glyphs(drawing, characters.data(), static_cast<int>(characters.size()), glyphs.data(),
                               count, clusters.data(), count, cairo_text_cluster_flags_t{});
        cairo_restore(drawing);
    }

    void endPage() override {
        cairo_show_page(drawing_.get());
        // An error sticks to the context and stops its further drawing, so one look at the end
        // covers the whole page. It has to come before the context goes.
        if (cairo_status(drawing_.get()) != CAIRO_STATUS_SUCCESS) failed_ = true;
        drawing_.reset();
    }

    // The surface writes its last bytes here, so only now is it known whether all of them were
    // taken. A refusal by `write_` shows up in the status of the surface.
    bool finish() override {
        drawing_.reset();
        cairo_surface_finish(paper_.get());
        return !failed_ && cairo_surface_status(paper_.get()) == CAIRO_STATUS_SUCCESS;
    }

private:
    void setColour(ColorRef colour) {
        cairo_set_source_rgb(drawing_.get(), GetRValue(colour) / 255.0, GetGValue(colour) / 255.0,
                             GetBValue(colour) / 255.0);
    }

    cairo_font_face_t *fontFor(const std::string &file) {
        // A font that couldn't be opened stays in the map as null, so its file isn't tried again
        // for each text.
        const auto [known, isNew] = fonts_.try_emplace(file);
        if (isNew) known->second = openFont(file);
        return known->second.get();
    }

    const std::function<bool(std::span<const std::byte>)> write_;
    std::map<std::string, FontFace> fonts_;
    Paper paper_;
    Drawing drawing_;
    // Never goes back to false: one lost text or page spoils the whole file.
    bool failed_ = false;
};

std::unique_ptr<PdfFile> openPdf(const std::string &title,
                                 const std::function<bool(std::span<const std::byte>)> &write) {
    return std::make_unique<CairoFile>(title, write);
}

// The printer finds the module by this file name and openPdf by this entry name. The functions
// must keep the types OpenPdf and DeviceMode, which callers use for them.
const ModuleRegistration registration{{.name = "QVPDF",
                                       .fileName = "QVPDF.DRV",
                                       .entries = {{"OPENPDF", openPdf}, {"DEVICEMODE", askForSetup}}}};

} // namespace

} // namespace platform
