/*
 * Builds copies of objects and pages, in the same book or in another. An object's copy starts as a
 * new record of the same class and takes over the plain fields, then the parts that lie in places
 * of their own, then its place in front, and last its script. A page's copy is made by the newPage
 * message and filled object by object, so both ways meet in CopyObjectTo. Undo is suspended while
 * either is built, and what fails half-way is taken away again.
 */
#include "engine/objects/object_copies.h"

#include "engine/classes/near_text.h"
#include "engine/classes/object_parts.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/display/damage.h"
#include "engine/display/record_styles.h"
#include "engine/editing/undo.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/object_list.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "engine/scripts/object_scripts.h"
#include "engine/store/parts.h"
#include "engine/text/text_undo.h"

#include <cstring>

namespace engine {
namespace {

// ---- Objects ----

// What has no place of its own goes along as it is. Whatever leads to other records is copied afterwards.
void copyPlainFields(PageObject &copy, const PageObject &object) {
    // The memcpy below overwrites the whole record. The copy's own parent and the head of its own
    // vertex list are therefore set aside and put back at the end; otherwise both would be those
    // of the source.
    const auto parent = copy.parent;
    const data::VertexList *const list = vertexListOf(copy);
    const data::VertexList points = list ? *list : data::VertexList();
    std::memcpy(&copy, &object, classFacts(&object).size);

    // These offsets were taken from the source and don't lead to parts of the copy. They become 0,
    // for no part, until copyParts makes new ones.
    eachRecordAt(&copy, Near<PageObject>(placeOf(copy)), 1, [](auto &record, size_t size) {
        data::eachPart(record, size, [](auto &place, size_t) { place.offset = 0; });
        data::clearRunTimeValues(record);
    });
    // The copy must not pass for the source, so it starts without an id. The script and its flag
    // are dropped too, because CopyObjectScript brings the script when everything else is in
    // place.
    copy.id = 0;
    copy.parent = parent;
    copy.script = 0;
    setFlag(copy.objectFlags, objectFlag::scriptKind, false);
    if (list) *vertexListOf(copy) = points;
}

// A format number counts within one book. The format is described from the source's book and found
// or added in the copy's; 0 means no format and stays 0, but a 0 from FormatFindOrAdd is a
// failure.
bool copyButtonParts(CallRecord &call, const data::Button &from, data::Button &to) {
    to.format = 0;
    if (from.format) {
        data::Book &source = *bookOfObject(&from)->record, &book = *bookOfObject(&to)->record;
        to.format = FormatFindOrAdd(call, book, FormatDescribe(source, from.format));
        if (!to.format) return false;
    }
    return setNearText(call, &to, to.caption, std::string(nearText(&from, from.caption)));
}

// The words travel as an undo step, the form that TextTakeOver reads back in takeWords.
UndoStep wordsOf(CallRecord &call, data::Field &field) {
    const Text text(call, field);
    return TextUndoStep(text, textChange::paste);
}
bool takeWords(CallRecord &call, data::Field &field, const UndoStep &words) {
    Text text(call, field);
    return TextTakeOver(text, words);
}
// The default format and hotword count that came with the plain fields describe the source's text,
// so they are reset before the words are put in.
bool copyFieldParts(CallRecord &call, data::Field &from, data::Field &to) {
    to.defaultFormat = plainFormat;
    to.hotwordCount = 0;
    // A record field has its words on each page.
    return classOf(&from) == objectClass::RecordField || takeWords(call, to, wordsOf(call, from));
}

// Without settings the place stays 0. Otherwise it is entered in the copy last, when the settings
// are already in it.
bool copyDragDrop(CallRecord &call, const PageObject &from, PageObject &to) {
    const data::DragDrop *const settings = nearRecord(&from, from.dragDrop);
    if (!settings) return true;
    const Near<data::DragDrop> made(OBJNEWNEAR(call, &to, sizeof *settings).offset);
    if (!made) return false;
    *nearRecord(&to, made) = *settings;
    to.dragDrop = made;
    return true;
}

// Stops at the first part that fails and leaves the copy half made, for CopyObjectTo to discard.
bool copyParts(CallRecord &call, PageObject &from, PageObject &to) {
    if (vertexListOf(from) && !ReplaceVertices(call, to, VerticesToPage(from))) return false;
    if (classOf(&from) == objectClass::Button &&
        !copyButtonParts(call, static_cast<data::Button &>(from), static_cast<data::Button &>(to)))
        return false;
    if ((classOf(&from) == objectClass::Field || classOf(&from) == objectClass::RecordField) &&
        !copyFieldParts(call, static_cast<data::Field &>(from), static_cast<data::Field &>(to)))
        return false;
    return copyDragDrop(call, from, to) &&
           setNearText(call, &to, to.name, std::string(nearText(&from, from.name))) &&
           UserPropertiesCopy(call, &from, from.userProperties, &to, to.userProperties);
}

} // namespace

PageObject *CopyObjectTo(CallRecord &call, PageObject &object, Layer &layer, int offset) {
    call.status = 0;
    const UndoSuspended building;
    PageObject *const copy = NewPageObjectRecord(call, layer.record, classOf(&object));
    if (!copy) return nullptr;
    copyPlainFields(*copy, object);
    // Parts come first, so a copy that lacks one never enters the list. `isInList` tells
    // DiscardNewObject whether there is a place to give back.
    const bool isInList = copyParts(call, object, *copy) && PutInFront(call, layer.record, *copy);
    // A script may want to hear of messages to the page, which has to know the object then.
    if (!isInList || !CopyObjectScript(call, &object, copy)) {
        DiscardNewObject(*copy, layer.record, isInList);
        return nullptr;
    }
    // The move goes by message, so that the class can shift all that depends on its position, such
    // as vertices. The damage comes after it and covers the final place.
    if (offset) DispatchSend(call, copy, objectMessage::moveBy, offset, offset);
    DamageObject(*copy, change::picture);
    return copy;
}

// ---- Pages ----

namespace {

// The places are copied to a vector first, because the list may change while CopyObjectTo adds
// objects. Each copy goes in front of the one before, which keeps the order. After a failure the
// finished copies stay: CopyPageBehind deletes the whole page.
bool copyLayerParts(CallRecord &call, const Layer &from, Layer &to) {
    const std::span<ObjectPlace> places = objectsOf(call, *from.page());
    for (const ObjectPlace place : std::vector(places.begin(), places.end()))
        if (!CopyObjectTo(call, *nearRecord(from.record, place), to)) return false;
    return UserPropertiesCopy(call, from.record, from.page()->userProperties, to.record,
                              to.page()->userProperties) &&
           CopyObjectScript(call, from.record, to.record);
}

bool copyBackground(CallRecord &call, const Layer &from, Layer &to) {
    const data::Background &source = *from.asBackground();
    data::Background &copy = *to.asBackground();
    copy.pattern = source.pattern;
    copy.colorFlags = source.colorFlags;
    copy.strokeColor = source.strokeColor;
    copy.fillColor = source.fillColor;
    copy.width = source.width;
    copy.height = source.height;
    return copyLayerParts(call, from, to);
}

// The page whose words record fields have meanwhile.
class WordsOf {
public:
    // `before_` is a member, so it is constructed before this body runs and saves the old context
    // before the new one is set.
    explicit WordsOf(Layer &page) {
        context() = {.book = page.book, .page = &page, .background = page.background};
    }

private:
    SavedContext before_;
};

// What a page has written into the record fields of its background.
bool copyRecordWords(CallRecord &call, Layer &from, Layer &to) {
    // Record fields are gathered in the order of the background's list and matched by index. In
    // the same book both pages share one background, so source and copy are the same fields, and
    // only the page in the context tells their words apart.
    const auto fieldsOf = [&](const Layer &page) {
        std::vector<data::Field *> fields;
        for (const ObjectPlace place : objectsOf(call, *page.background->page()))
            if (PageObject *const object = nearRecord(page.background->record, place);
                object && classOf(object) == objectClass::RecordField)
                fields.push_back(static_cast<data::Field *>(object));
        return fields;
    };
    const std::vector<data::Field *> source = fieldsOf(from), copies = fieldsOf(to);
    for (size_t i = 0; i < std::min(source.size(), copies.size()); ++i) {
        // The inner block ends the source page's context before that of the new page begins.
        const UndoStep words = [&] {
            const WordsOf page(from);
            return wordsOf(call, *source[i]);
        }();
        const WordsOf page(to);
        if (!takeWords(call, *copies[i], words)) return false;
    }
    return true;
}

} // namespace

LayerPointer CopyPageBehind(CallRecord &call, Layer &page, Layer &other) {
    call.status = 0;
    BookFile &book = *other.book;
    const UndoSuspended building;
    const int position = positionOf(call, other) + 1;
    const bool isAtHome = page.book == &book;
    // Within one book the new page shares the background. In another book this number would not
    // mean the same record, so 0 is sent, and the new background is filled from the old one.
    const uint32_t background = isAtHome ? page.background->reference.number() : 0;
    const auto made = static_cast<uint32_t>(
        DispatchSend(call, book.record.get(), objectMessage::newPage, background, position));
    const LayerPointer copy = call.status ? LayerPointer() : layerOf(call, book, data::ObjRef(made));
    if (!copy || !LayerLoad(call, *copy)) return {};
    // The background's objects must be there before copyRecordWords looks for its record fields.
    if ((isAtHome || copyBackground(call, *page.background, *copy->background)) &&
        copyLayerParts(call, page, *copy) && copyRecordWords(call, page, *copy))
        return copy;
    // Deleting the page may change the status, so the cause of the failure is kept for the caller.
    const uint8_t status = call.status;
    DispatchSend(call, book.record.get(), objectMessage::deletePage, position);
    call.status = status;
    return {};
}

// ---- For scripts ----

Value CDBCOPYOBJECTVALUE(CallRecord &call, Value source, Value destination, int offset) {
    constexpr uint16_t notThere = 8381;
    const uint16_t sourceClass = source.referenceClass(), classOfPlace = destination.referenceClass();
    const bool isPage = sourceClass == objectClass::Page;
    const bool isObject = source.type() == valueType::graphicReference &&
                          sourceClass != objectClass::Viewer && sourceClass != objectClass::Hotword &&
                          sourceClass != objectClass::RHOTWORD;
    const bool fits = isPage ? classOfPlace == objectClass::Page
                             : isObject && destination.type() == valueType::layerReference;
    if (!fits) {
        CDBSETPLERR(call, notThere, destination);
        return noValue;
    }
    const Target from(call, source);
    // When the source was not found, the destination is not looked up, and the status reaches the
    // error at the end.
    const LayerPointer to(call.status ? nullptr : layerBehind(destination));
    Value copy = noValue;
    if (to && LayerLoad(call, *to)) {
        const SavedContext saved;
        if (isPage) {
            if (const LayerPointer made = CopyPageBehind(call, *from.layer(), *to)) copy = referenceTo(*made);
        } else if (const PageObject *const made =
                       CopyObjectTo(call, *reinterpret_cast<PageObject *>(from.record()),
                                    holderOf(*to, sourceClass), offset)) {
            copy = ReferenceFromObject(call, made);
        }
    }
    if (!copy) CDBSETPLERR(call, call.status, source);
    return copy;
}

} // namespace engine
