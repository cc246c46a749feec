#include "compiler/emitter.h"

#include "compiler/hash.h"
#include "data/lookup.h"

#include <cstring>
#include <stdexcept>

namespace compiler {

Emitter::Emitter(bool withDebugEntries) : withDebugEntries(withDebugEntries) {}

void Emitter::grow(size_t added) {
    if (length + added > MAX_LENGTH + LONGEST_INSTRUCTION) tooLarge();
    capacity = std::max(2 * capacity, length + added + 4096);
    auto larger = std::make_unique_for_overwrite<uint8_t[]>(capacity);
    std::copy_n(code.get(), length, larger.get());
    code = std::move(larger);
}

void Emitter::start() {
    length = 0;
    depth = 0;
    reachable = true;
    poolBytes.clear();
    pool.clear();
    firstWithHash.fill(0);
    debug.clear();
}

void Emitter::beginStatement(Span span) {
    if (reachable && depth != 0) throw std::logic_error("A statement has left something on the stack.");
    depth = 0;
    place = span;
}

void Emitter::op(Opcode opcode) {
    begin(opcode);
    moveBy(opcode);
}

void Emitter::byte(Opcode opcode, unsigned operand) {
    begin(opcode);
    addByte(operand);
    moveBy(opcode);
}

void Emitter::word(Opcode opcode, unsigned operand) {
    begin(opcode);
    addWord(operand);
    moveBy(opcode);
}

void Emitter::dword(Opcode opcode, uint32_t operand) {
    begin(opcode);
    addWord(operand & 0xFFFF);
    addWord(operand >> 16);
    moveBy(opcode);
}

void Emitter::words(Opcode opcode, unsigned first, unsigned second) {
    begin(opcode);
    addWord(first);
    addWord(second);
    moveBy(opcode);
}

void Emitter::byteAndWord(Opcode opcode, unsigned first, unsigned second) {
    begin(opcode);
    addByte(first);
    addWord(second);
    moveBy(opcode);
}

// ---- Places ----

void Emitter::jump(Opcode opcode, Label &target) {
    begin(opcode);
    addLabel(target);
    moveBy(opcode);
    if (reachable) {
        if (target.depth == Label::NONE) target.depth = depth;
        if (target.depth != depth) throw std::logic_error("A jump brings a different stack.");
    }
    if (opcode == Opcode::OP_JUMP) reachable = false;
}

void Emitter::define(Label &label) {
    const bool isJumpedTo = label.depth != Label::NONE;
    if (!reachable && isJumpedTo) depth = label.depth;
    if (isJumpedTo && depth != label.depth) throw std::logic_error("Two ways meet with different stacks.");
    reachable |= isJumpedTo;
    if (reachable) label.depth = depth;
    resolve(label);
}

void Emitter::pushResume(Label &place) {
    begin(Opcode::OP_PUSH_RESUME_FAR);
    addLabel(place);
    moveBy(Opcode::OP_PUSH_RESUME_FAR);
}

void Emitter::addLabel(Label &label) {
    if (label.position != Label::NONE) return addWord(label.position - length - 2);
    const int32_t before = label.chain;
    label.chain = int32_t(length);
    addWord(before == Label::NONE ? END_OF_CHAIN : before);
}

void Emitter::resolve(Label &label) {
    label.position = int32_t(length);
    for (unsigned at = label.chain; label.chain != Label::NONE;) {
        const unsigned next = code[at] | code[at + 1] << 8;
        putWord(at, length - at - 2);
        if (next == END_OF_CHAIN) break;
        at = next;
    }
    label.chain = Label::NONE;
}

// ---- The stack ----

void Emitter::drop(int bytes) {
    if (bytes == 0) return;
    begin(Opcode::OP_DROP);
    addWord(unsigned(bytes));
    move(bytes, 0);
}

void Emitter::copy(int bytes) {
    if (bytes == 0) return;
    begin(Opcode::OP_DUP);
    addByte(bytes);
    move(0, bytes);
}

void Emitter::pushWord(unsigned number) {
    if (number < 256)
        byte(Opcode::OP_PUSH_BYTE, number);
    else
        word(Opcode::OP_PUSH_WORD, number);
}

void Emitter::pushNumber(int32_t number) {
    const auto bits = uint32_t(number);
    if (bits < 256)
        byte(Opcode::OP_PUSH_NUMBER_BYTE, bits);
    else if (bits < 65536)
        word(Opcode::OP_PUSH_NUMBER_WORD, bits);
    else
        dword(Opcode::OP_PUSH_NUMBER_DWORD, bits);
}

void Emitter::pushReal(double number) {
    begin(Opcode::OP_PUSH_QWORD);
    std::memcpy(&code[length], &number, sizeof number);
    length += sizeof number;
    moveBy(Opcode::OP_PUSH_QWORD);
}

void Emitter::convert(TypeNumber from, TypeNumber to) {
    if (from == to || to == type::Void) return;
    if (isRaw(from)) {
        const data::Type &source = typeInfo(from), &target = typeInfo(to);
        if (isRaw(to) && source.numeric && target.numeric) {
            constexpr int SIGNED = 255;
            const unsigned sizes = target.rawSize / 2 | source.rawSize * 8;
            const unsigned signs = (source.signClass == SIGNED ? 0x80 : 0) | (target.signClass & 3);
            word(Opcode::OP_CONVERT_NUMBER, sizes | signs << 8);
            return move(source.rawSize, target.rawSize);
        }
        switch (source.rawSize) {
        case 2: byte(Opcode::OP_RAW16_TO_VALUE, source.runtimeCode); break;
        case 4: byte(Opcode::OP_RAW32_TO_VALUE, source.runtimeCode); break;
        case 8: op(Opcode::OP_DOUBLE_TO_VALUE); break;
        case 10: op(Opcode::OP_NUMBER_TO_VALUE); break;
        }
        from = -from;
    }
    if (from == to || to == type::Value) return;
    if (isRaw(to))
        toRaw(to);
    else
        byte(Opcode::OP_COERCE, typeInfo(to).runtimeCode);
}

void Emitter::toRaw(TypeNumber raw) {
    byte(Opcode::OP_VALUE_TO_RAW, typeInfo(raw).runtimeCode);
    move(0, typeInfo(raw).runtimeSize);
}

void Emitter::loadNumber() {
    byte(Opcode::OP_LOAD_INDIRECT, typeInfo(type::Number).runtimeCode);
    move(0, sizeOf(-type::Number));
}

void Emitter::call(const Routine &routine) {
    const auto opcode = Opcode(routine.callKind);
    begin(opcode);
    addWord(routine.slot);
    move(routine.argumentBytes, data::opcodes[routine.callKind].pushes);
}

void Emitter::callCounted(int slot, int argumentBytes) {
    const Routine &called = routine(slot);
    begin(Opcode(called.callKind));
    addWord(slot);
    addByte(argumentBytes);
    move(argumentBytes, data::opcodes[called.callKind].pushes);
}

// ---- Constants ----

Emitter::Constant Emitter::constant(std::string_view bytes, bool isText) {
    uint16_t &first = firstWithHash[hashOf(bytes) % firstWithHash.size()];
    for (unsigned index = first; index != 0; index = pool[index - 1].next) {
        const PoolEntry &entry = pool[index - 1];
        if (entry.isText == isText && bytes == std::string_view(poolBytes).substr(entry.start, entry.length))
            return Constant(index - 1);
    }
    if (poolBytes.size() + bytes.size() > MAX_LENGTH) tooLarge();
    pool.push_back({{}, uint32_t(poolBytes.size()), uint32_t(bytes.size()), isText, first});
    poolBytes += bytes;
    if (isText) poolBytes += '\0';
    first = uint16_t(pool.size());
    return Constant(first - 1);
}

void Emitter::reference(Opcode opcode, Constant constant) {
    begin(opcode);
    addLabel(pool[constant].label);
    moveBy(opcode);
}

void Emitter::named(Opcode opcode, std::string_view name, unsigned kind, unsigned hashedKind) {
    const uint16_t hash = data::nameHash(name) + hashedKind;
    std::string record{char(hash), char(hash >> 8)};
    record += name;
    const Constant stored = constant(record, true);
    begin(opcode);
    addLabel(pool[stored].label);
    addByte(kind);
    moveBy(opcode);
}

void Emitter::callNamed(std::string_view name, unsigned kind, int argumentBytes) {
    named(Opcode::OP_CALL_BY_NAME, name, kind, kind);
    addWord(argumentBytes);
    constexpr int SET = 2, TARGET_BYTES = 8, VALUE_BYTES = 4;
    move(TARGET_BYTES + argumentBytes + (kind == SET ? VALUE_BYTES : 0), kind == SET ? 0 : VALUE_BYTES);
}

void Emitter::forwardNamed(std::string_view name, unsigned kind) {
    constexpr unsigned GET = 1, VALUE_BYTES = 4;
    named(Opcode::OP_FORWARD_BY_NAME, name, kind, kind);
    if (kind == GET) move(0, VALUE_BYTES);
}

void Emitter::callHandler(int argumentBytes) {
    constexpr int ADDRESS_AND_SIZE = 6;
    pushWord(argumentBytes);
    op(Opcode::OP_CALL);
    move(ADDRESS_AND_SIZE + argumentBytes, 0);
}

void Emitter::systemVariable(Opcode opcode, unsigned cache, Constant name) {
    begin(opcode);
    addWord(cache);
    addLabel(pool[name].label);
    moveBy(opcode);
}

void Emitter::systemVariable(Opcode opcode, unsigned link, unsigned cache, Constant name) {
    begin(opcode);
    addWord(link);
    addWord(cache);
    addLabel(pool[name].label);
    moveBy(opcode);
}

// ---- The end ----

void Emitter::addDebugEntry(DebugKind kind, Span span) {
    for (const unsigned number : {length, unsigned(span.start), unsigned(span.length)}) {
        if (debug.size() % 7 == 0) debug.push_back(uint8_t(kind));
        debug.push_back(uint8_t(number));
        debug.push_back(uint8_t(number >> 8));
    }
}

std::string_view Emitter::finish(unsigned &codeLength) {
    begin(Opcode::OP_END);
    addWord(length + 2);
    codeLength = length;
    if (length + poolBytes.size() > MAX_LENGTH) tooLarge();
    if (length + poolBytes.size() > capacity) grow(poolBytes.size());
    for (PoolEntry &entry : pool) {
        resolve(entry.label);
        const uint32_t size = entry.length + entry.isText;
        std::memcpy(&code[length], &poolBytes[entry.start], size);
        length += size;
    }
    return {reinterpret_cast<const char *>(code.get()), length};
}

} // namespace compiler
