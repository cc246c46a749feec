// The part of the code generator that reads and writes variables, properties and array elements.
#include "compiler/generator.h"

#include "data/properties.h"

namespace compiler {
namespace {

// The routine that reads elements; the next one writes them.
int elementRoutine(TypeNumber elementType) {
    // Elements that are not raw are passed as values, whatever their type. Raw ones get the
    // routine for their size, and any size other than 2 or 4 is taken for a number.
    if (!isRaw(elementType)) return builtin::getArrayValue;
    switch (sizeOf(elementType)) {
    case 2: return builtin::getArrayWord;
    case 4: return builtin::getArrayDword;
    default: return builtin::getArrayNumber;
    }
}

} // namespace

// ---- Slots ----

void Generator::pushSlot(int slot, int bytes, bool beside) {
    static constexpr Opcode own[] = {Opcode::OP_PUSH_LOCAL_WORD, Opcode::OP_PUSH_LOCAL_DWORD,
                                     Opcode::OP_PUSH_LOCAL_QWORD, Opcode::OP_PUSH_LOCAL_NUMBER};
    static constexpr Opcode outer[] = {Opcode::OP_PUSH_OUTER_WORD, Opcode::OP_PUSH_OUTER_DWORD,
                                       Opcode::OP_PUSH_OUTER_QWORD, Opcode::OP_PUSH_OUTER_NUMBER};
    // Index into both tables, which must keep the same order. Any size other than 2, 4 or 8
    // selects the opcode for numbers.
    const int size = bytes == 2 ? 0 : bytes == 4 ? 1 : bytes == 8 ? 2 : 3;
    if (beside)
        emitter.words(outer[size], words.link, slot);
    else
        emitter.word(own[size], slot);
}

// Counterpart of pushSlot with a fifth opcode for values that may already have a holder. mayBelong
// overrides `bytes`, so it may be set only for a slot that holds a value. save makes sure of this
// by clearing it for raw variables.
void Generator::popSlot(int slot, int bytes, bool beside, bool mayBelong) {
    static constexpr Opcode own[] = {Opcode::OP_POP_LOCAL_WORD, Opcode::OP_POP_LOCAL_DWORD,
                                     Opcode::OP_POP_LOCAL_QWORD, Opcode::OP_POP_LOCAL_NUMBER,
                                     Opcode::OP_POP_LOCAL_VALUE};
    static constexpr Opcode outer[] = {Opcode::OP_POP_OUTER_WORD, Opcode::OP_POP_OUTER_DWORD,
                                       Opcode::OP_POP_OUTER_QWORD, Opcode::OP_POP_OUTER_NUMBER,
                                       Opcode::OP_POP_OUTER_VALUE};
    const int size = mayBelong ? 4 : bytes == 2 ? 0 : bytes == 4 ? 1 : bytes == 8 ? 2 : 3;
    if (beside)
        emitter.words(outer[size], words.link, slot);
    else
        emitter.word(own[size], slot);
}

// ---- Variables ----

// Its kind of initial value, the hash with the high word first, and the name.
Emitter::Constant Generator::systemName(const Variable &variable) {
    // Raw types are the negative ones, so the sign is dropped to give a raw and a plain variable
    // of the same kind the same initial value.
    const TypeNumber kind = std::abs(variable.type);
    const uint32_t hash = COMPILERHASHVARNAME(variable.name);
    std::string record;
    record += char(kind == type::Bool ? 2 : kind == type::Point ? 3 : isNumber(kind) ? 1 : 0);
    // Each 16-bit half is written with its low byte first. A hash of 0x11223344 becomes the bytes
    // 22 11 44 33.
    for (const int shift : {16, 24, 0, 8}) record += char(hash >> shift);
    record += variable.name;
    return emitter.constant(record, true);
}

// Pushes the variable and returns the type that now lies on the stack, which callers need for
// their next conversion. Slots and system variables differ in how they are reached, and both have
// a second form that goes through words.link to the outer frame.
TypeNumber Generator::load(const Variable &variable) {
    if (!variable.isSystem()) {
        pushSlot(variable.slot, sizeOf(variable.type), variable.isBeside);
        return variable.type;
    }
    const Emitter::Constant name = systemName(variable);
    if (variable.isBeside)
        emitter.systemVariable(Opcode::OP_GET_SYSVAR_OUTER, words.link, variable.slot, name);
    else
        emitter.systemVariable(Opcode::OP_GET_SYSVAR, variable.slot, name);
    // Another script may have declared it in another way.
    if (!variable.isArray()) emitter.convert(type::Value, variable.type);
    return variable.type;
}

// Expects a value of type `from` on the stack and uses it up. The conversion comes first because
// popSlot takes as many bytes as the variable's type has, not as many as the value came with.
void Generator::save(const Variable &variable, TypeNumber from, bool mayBelong) {
    emitter.convert(from, variable.type);
    if (!variable.isSystem())
        return popSlot(variable.slot, sizeOf(variable.type), variable.isBeside,
                       mayBelong && !isRaw(variable.type));
    const Emitter::Constant name = systemName(variable);
    if (variable.isBeside)
        emitter.systemVariable(Opcode::OP_SET_SYSVAR_OUTER, words.link, variable.slot, name);
    else
        emitter.systemVariable(Opcode::OP_SET_SYSVAR, variable.slot, name);
}

// Whether a value can be a list that a variable or another list holds. Two holders would change it for each
// other.
bool Generator::mayBelong(const ExpressionNode &node) {
    // A chunk of text yields new text that nobody else holds, so among chunks only list elements
    // matter.
    if (node.chunks) return isElement(node);
    // Constants and argument lists are made on the spot and have no other holder yet.
    const TypeNumber type = naturalType(node, constants);
    return (type == type::Value || type == type::Stack) && !constants.constantOf(node) &&
           !as<ArgumentList>(&node);
}

// ---- Properties ----

TypeNumber Generator::property(const CatalogueEntry *entry, uint16_t number, const ExpressionNode &node) {
    // Expects the object or text place, if the property has one, on the stack already. The number
    // goes on top for the getter. An entry without a getter has a negative `get` and is refused
    // here.
    if (!entry || entry->get < 0) fail(Error::NOT_GETTABLE, node);
    debugPlace(node);
    emitter.pushWord(number);
    emitter.call(entry->get);
    // An entry of type -type::String is reported as type::String, so callers must convert from
    // this result and not from entry->type.
    return entry->type == -type::String ? type::String : entry->type;
}

// The new value must be on the stack in the entry's type already. There is no test for a missing
// setter here: prepareWhole has refused such system and object properties before any value was
// written.
void Generator::setProperty(const CatalogueEntry *entry, uint16_t number, const ExpressionNode &node) {
    debugPlace(node);
    emitter.pushWord(number);
    emitter.call(entry->set);
}

// Reads a container in two ways. Without a place it works out the object, arguments or indices
// from the node. With one, prepareWhole has done that already, so they come from the copied bytes
// and from place->object, and nothing with side effects runs twice.
TypeNumber Generator::containerValue(ExpressionNode &node, const Place *place, bool wantsArray) {
    // The parts that a place has already are copied, so that they are there for the new value.
    if (place) emitter.copy(place->bytes);
    switch (node.kind) {
    case NodeKind::VariableRef: debugPlace(node); return load(*variableOf(&node));
    case NodeKind::SystemPropertyRef: {
        const uint16_t number = static_cast<SystemPropertyRef &>(node).property;
        return property(systemPropertyEntry(number), number, node);
    }
    case NodeKind::ObjectPropertyRef: {
        auto &reference = static_cast<ObjectPropertyRef &>(node);
        const CatalogueEntry *range = textRangeProperty(node);
        if (place && !range)
            emitter.convert(type::Objects, type::PropObject);
        else if (!place && range)
            textPlace(*reference.object);
        else if (!place)
            value(*reference.object);
        return property(range ? range : objectPropertyEntry(reference.property), reference.property, node);
    }
    case NodeKind::TextOfRef:
        if (!place) value(*static_cast<TextOfRef &>(node).object);
        return property(objectPropertyEntry(data::property::text), data::property::text, node);
    case NodeKind::UserPropertyRef: {
        auto &reference = static_cast<UserPropertyRef &>(node);
        if (reference.isOfClass) {
            constants.write({Constant::TEXT, 0, 0, reference.name->text}, -type::String, node);
            if (place)
                pushTemporary(place->object, 4);
            else
                value(*reference.owner);
            debugPlace(node);
            emitter.call(builtin::GetPropertyByName);
            return type::Value;
        }
        int bytes = 0;
        // The copied bytes are the arguments. The owner is not among them, because it was moved to
        // a temporary in order to go on top of whatever is pushed later.
        if (place) {
            bytes = place->bytes;
            pushTemporary(place->object, 4);
        } else {
            bytes = 4 * pushReversed(reference.arguments, false);
            if (reference.owner)
                value(*reference.owner);
            else
                keywordObject(KeywordObject::SELF);
        }
        debugPlace(node);
        // The object is on the stack twice for the call, and `bytes` counts the arguments alone.
        // store does the same for the set handler.
        emitter.copy(4);
        emitter.callNamed(reference.name->text, unsigned(HandlerKind::GET), bytes);
        if (!wantsArray) emitter.op(Opcode::OP_REJECT_TYPE17);
        return type::Value;
    }
    case NodeKind::KeywordContainerRef:
        if (node.token == Token::TOK_IT) {
            pushSlot(words.it, 4, false);
            return type::Value;
        }
        debugPlace(node);
        emitter.call(builtin::GetCommand);
        return type::String;
    default: break;
    }

    // Every kind without a case of its own is taken for an array element, so a new kind of
    // container needs a case above, or this cast reads the wrong type.
    auto &element = static_cast<ArrayElementRef &>(node);
    const Variable &array = *variableOf(*element.name);
    if (place) {
        pushTemporary(place->object, 4);
    } else {
        pushReversed(element.indices, false);
        // The count carries a mark for arrays of fixed size: two indices give 2, or 258 with the
        // mark.
        emitter.pushWord(element.indexCount + (array.isFixed ? 256 : 0));
        load(array, type::Array);
    }
    debugPlace(node);
    const int routine = elementRoutine(array.elementType);
    // Bytes of the arguments: 4 for the array, 2 for the count and 2 for each index, so 10 with
    // two indices.
    emitter.callCounted(routine, 6 + 2 * element.indexCount);
    if (routine == builtin::getArrayNumber) emitter.loadNumber();
    return array.elementType;
}

// ---- Assignments ----

Generator::Place Generator::prepare(ExpressionNode &container, Placement placement) {
    // Works out where a value will go before the value itself is pushed. The result tells pushOld
    // and store what lies on the stack and in temporaries, so they must be used with the stack as
    // it was left here, with only the new value above it.
    Place place{&container};
    place.placement = placement;
    // Putting something before or after a whole container also counts as a chunk, since the old
    // text has to be kept.
    place.isChunk = container.chunks || placement != Placement::INTO;
    if (!place.isChunk) {
        prepareWhole(place);
        return place;
    }
    const ChunkSource source = chunkSource(container);
    // The text belongs to something other than a plain container, so a place in it is enough and
    // the change is made there directly, without writing the whole text back.
    if (source != ChunkSource::TEXT) {
        textPlace(container);
        place.type = -type::String;
    } else if (container.chunks && isElement(container) && !container.chunks->next) {
        bound(container.chunks->from, container.chunks->position);
        place.element = frame.add(2);
        popTemporary(place.element, 2);
    } else {
        // The parts of the whole container stay at the bottom, and the chunk of its present text
        // goes on top. store first changes the chunk and then needs those parts to write the whole
        // text back.
        prepareWhole(place);
        emitter.convert(containerValue(container, &place, false), -type::String);
        emitter.op(Opcode::OP_CHUNK_FROM_STRING);
        chunks(container.chunks, source);
        place.type = -type::String;
    }
    return place;
}

// Pushes what is needed to find the container again and records its size in place.bytes, which
// stays 0 for variables, system properties, `it` and the command. Entries without a setter fail
// here, before code for the value is written.
void Generator::prepareWhole(Place &place) {
    switch (place.container->kind) {
    case NodeKind::VariableRef: place.type = variableOf(place.container)->type; break;
    case NodeKind::SystemPropertyRef: {
        const auto *entry = systemPropertyEntry(static_cast<SystemPropertyRef *>(place.container)->property);
        if (!entry || entry->set < 0) fail(Error::NOT_SETTABLE, *place.container);
        place.type = entry->type;
        break;
    }
    case NodeKind::ObjectPropertyRef: {
        auto &reference = static_cast<ObjectPropertyRef &>(*place.container);
        place.textRange = textRangeProperty(reference);
        const CatalogueEntry *entry =
            place.textRange ? place.textRange : objectPropertyEntry(reference.property);
        if (!entry || entry->set < 0) fail(Error::NOT_SETTABLE, reference);
        place.type = entry->type;
        // A text place takes 14 bytes, the size that pushOld calls DESCRIPTOR; an object takes 4.
        place.bytes = place.textRange ? 14 : 4;
        if (place.textRange)
            textPlace(*reference.object);
        else
            value(*reference.object);
        break;
    }
    case NodeKind::TextOfRef:
        value(*static_cast<TextOfRef *>(place.container)->object);
        place.type = -type::String;
        place.bytes = 4;
        break;
    case NodeKind::UserPropertyRef: {
        auto &reference = static_cast<UserPropertyRef &>(*place.container);
        place.bytes = 4 * pushReversed(reference.arguments, false);
        if (reference.owner)
            value(*reference.owner);
        else
            keywordObject(KeywordObject::SELF);
        // The arguments stay below the new value, but the owner has to lie above it, so it waits
        // in a temporary until storeWhole pushes it.
        place.object = frame.add(4);
        popTemporary(place.object, 4);
        break;
    }
    case NodeKind::KeywordContainerRef:
        if (place.container->token == Token::TOK_COMMAND) place.type = -type::String;
        break;
    default: {
        auto &element = static_cast<ArrayElementRef &>(*place.container);
        const Variable &array = *variableOf(*element.name);
        place.type = array.elementType;
        // Two bytes for each index and two for the count, so 6 for two indices. The array itself
        // goes into a temporary, since it too belongs above the new value.
        place.bytes = 2 + 2 * pushReversed(element.indices, false);
        emitter.pushWord(element.indexCount + (array.isFixed ? 256 : 0));
        load(array, type::Array);
        place.object = frame.add(4);
        popTemporary(place.object, 4);
    }
    }
}

// Pushes the present value as `wanted` and leaves the place intact for the store that follows.
// With hasRoom there is also space for one number below the value, where a routine can write its
// result.
void Generator::pushOld(const Place &place, TypeNumber wanted, bool hasRoom) {
    constexpr int NUMBER = sizeOf(-type::Number), DESCRIPTOR = 14;
    const bool isAlone = !place.isChunk && place.bytes == 0;
    // Nothing of the place is on the stack, so the room can be made first and the value put on
    // top.
    if (hasRoom && isAlone) emitter.drop(-NUMBER);
    if (place.element != NO_SLOT) {
        load(*variableOf(place.container), type::Stack);
        pushTemporary(place.element, 2);
        emitter.call(builtin::getListElement);
        emitter.convert(type::Value, wanted);
    } else if (place.isChunk) {
        const bool isText = chunkSource(*place.container) == ChunkSource::TEXT;
        emitter.copy(DESCRIPTOR);
        emitter.op(isText ? Opcode::OP_CHUNK_TO_STRING : Opcode::OP_CHUNK_TEXT_VALUE);
        emitter.convert(type::String, wanted);
    } else {
        emitter.convert(containerValue(*place.container, &place, false), wanted);
    }
    // Here the room could not come first, as it would cover the parts that had to be copied from
    // the top of the stack. Instead the value is doubled: the lower copy serves as the room and
    // the upper one as the value. This needs `wanted` to be as large as a number.
    if (hasRoom && !isAlone) emitter.copy(NUMBER);
}

// Uses up the new value and what prepare left on the stack. List elements are set by index, whole
// containers go to storeWhole, and chunks are changed by an opcode that gets the placement as its
// operand.
void Generator::store(const Place &place, TypeNumber from, bool mayBelong) {
    if (place.element != NO_SLOT) {
        if (place.placement != Placement::INTO) from = joinWithElement(place, from);
        emitter.convert(from, type::Value);
        load(*variableOf(place.container), type::Stack);
        pushTemporary(place.element, 2);
        emitter.call(builtin::setListElement);
    } else if (!place.isChunk) {
        storeWhole(place, from, mayBelong);
    } else {
        emitter.convert(from, -type::String);
        // Changing a chunk of an object's text is the whole job. With other text the opcode leaves
        // the complete new text on the stack, and storeWhole has to put it back into its
        // container.
        if (chunkSource(*place.container) != ChunkSource::TEXT) {
            emitter.byte(Opcode::OP_CHUNK_OP_56, unsigned(place.placement));
        } else {
            emitter.byte(Opcode::OP_CHUNK_OP_55, unsigned(place.placement));
            storeWhole(place, type::String, false);
        }
    }
}

// The element of a list together with the text on the stack, which goes before or after it.
TypeNumber Generator::joinWithElement(const Place &place, TypeNumber from) {
    // opCat joins in the order of pushing. For `before`, the new text is already below and the old
    // element goes on top: "a" before "b" gives "ab". For `after`, the new text has to step aside
    // first, as a value that fits the 4-byte temporary, and comes back above the old one, giving
    // "ba".
    if (place.placement == Placement::BEFORE) {
        emitter.convert(from, -type::String);
        pushOld(place, -type::String, false);
    } else {
        emitter.convert(from, type::Value);
        const int added = frame.add(4);
        popTemporary(added, 4);
        pushOld(place, -type::String, false);
        pushTemporary(added, 4);
        emitter.convert(type::Value, -type::String);
    }
    emitter.call(builtin::opCat);
    return type::String;
}

// Its cases must match those of prepareWhole, which left the parts of each container in the order
// expected here: place.bytes bytes below the new value, and the object or array in a temporary.
void Generator::storeWhole(const Place &place, TypeNumber from, bool mayBelong) {
    ExpressionNode &node = *place.container;
    switch (node.kind) {
    case NodeKind::VariableRef: debugPlace(node); return save(*variableOf(&node), from, mayBelong);
    case NodeKind::SystemPropertyRef: {
        const uint16_t number = static_cast<SystemPropertyRef &>(node).property;
        const CatalogueEntry *entry = systemPropertyEntry(number);
        emitter.convert(from, entry->type);
        return setProperty(entry, number, node);
    }
    case NodeKind::ObjectPropertyRef: {
        const uint16_t number = static_cast<ObjectPropertyRef &>(node).property;
        const CatalogueEntry *entry = place.textRange ? place.textRange : objectPropertyEntry(number);
        emitter.convert(from, entry->type);
        if (!place.textRange) return setProperty(entry, number, node);
        // The routine wants the characters above the new value.
        const int size = sizeOf(entry->type);
        // Copies place and value together and drops the upper value, which leaves place, value,
        // place. With a 4-byte value, 18 bytes are copied and 4 dropped. The setter uses up the
        // upper two, and the original place is removed afterwards.
        emitter.copy(place.bytes + size);
        emitter.drop(size);
        setProperty(entry, number, node);
        return emitter.drop(place.bytes);
    }
    case NodeKind::TextOfRef: {
        const CatalogueEntry *entry = objectPropertyEntry(data::property::text);
        emitter.convert(from, entry->type);
        return setProperty(entry, data::property::text, node);
    }
    case NodeKind::UserPropertyRef: {
        const auto &reference = static_cast<UserPropertyRef &>(node);
        const std::string_view name = reference.name->text;
        emitter.convert(from, type::Value);
        // Needed when another variable or list may hold the same list, because a change through
        // one holder would otherwise show in the other.
        if (mayBelong) emitter.op(Opcode::OP_OWN_IF_TYPE16);
        // For a property of a class the name goes below the object, the same order as in
        // containerValue.
        if (reference.isOfClass) constants.write({Constant::TEXT, 0, 0, name}, -type::String, node);
        pushTemporary(place.object, 4);
        debugPlace(node);
        if (reference.isOfClass) return emitter.call(builtin::SetPropertyByName);
        emitter.copy(4);
        return emitter.callNamed(name, unsigned(HandlerKind::SET), place.bytes);
    }
    case NodeKind::KeywordContainerRef:
        // `it` can hold any value, so it is popped with the opcode for values that may have
        // another holder.
        if (node.token == Token::TOK_IT) {
            emitter.convert(from, type::Value);
            return popSlot(words.it, 4, false, true);
        }
        emitter.convert(from, -type::String);
        return emitter.call(builtin::SetCommand);
    default: break;
    }
    auto &element = static_cast<ArrayElementRef &>(node);
    const TypeNumber type = variableOf(*element.name)->elementType;
    emitter.convert(from, type);
    debugPlace(node);
    pushTemporary(place.object, 4);
    // The routine after the reading one writes. Its arguments include the new value: with two
    // indices and a 4-byte element that is 6 + 4 + 4 = 14 bytes.
    emitter.callCounted(elementRoutine(type) + 1, 6 + 2 * element.indexCount + sizeOf(type));
}

} // namespace compiler
