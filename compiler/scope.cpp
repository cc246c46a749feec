/*
 * Notes how a handler's names are read and assigned, then gives the variables among them a type
 * and a slot. All variables stand in one list in the order of their making, and a Name keeps a
 * pointer to its own once that is found. What import() brings must be there before declare() looks
 * for earlier variables. The uses follow as the text is walked, and settle() comes last, since it
 * weighs them all. Only then has table() types and slots to write, in the form that import()
 * reads.
 */
#include "compiler/scope.h"

#include "compiler/variable_table.h"
#include "platform/text.h"

namespace compiler {
namespace {

constexpr int MAX_PARAMETERS = 63; // the head counts their bytes in one byte

bool isColor(TypeNumber number) {
    return number == -type::Color || number == -type::rgbColor;
}
// A Dword can exceed a signed long, and a color is no quantity, so neither may be merged into
// Long.
bool fitsLong(TypeNumber number) {
    return isRawNumber(number) && !isColor(number) && typeInfo(number).kind == data::TypeKind::integer &&
           number != -type::Dword;
}

// Declared variables of these types hold 0 or false until they are assigned.
bool startsAtZero(TypeNumber number) {
    return isRaw(number) && (isNumber(number) || number == -type::Bool);
}

// The narrowest type that holds the values of both; 0 holds nothing yet.
TypeNumber commonType(TypeNumber a, TypeNumber b) {
    // Equal types come first, so two of -type::Dword stay as they are, while Dword with Long
    // becomes -type::Number and a color with a number becomes Value.
    if (a == b || b == 0) return a;
    if (a == 0) return b;
    if (fitsLong(a) && fitsLong(b)) return -type::Long;
    if (isRawNumber(a) && isRawNumber(b) && !isColor(a) && !isColor(b)) return -type::Number;
    return type::Value;
}

// In which form a variable keeps values of a type.
TypeNumber storedType(TypeNumber number) {
    return number == type::Stack || (isRaw(number) && number != -type::String) ? number : type::Value;
}

} // namespace

void Scope::declare(const HandlerNode &handler) {
    int slot = 8; // above the frame base, the saved base, the return address and the size of the arguments
    int count = 0;
    // A setter keeps the place at 8 for the parameter marked isValue; its other parameters begin
    // at 12.
    if (handler.kind == HandlerKind::SET) slot += 4;
    for (const Declaration *item = handler.parameters; item; item = item->next) {
        if (item->name->variable) fail(Error::PARAMETER_DECLARED_TWICE, item->span);
        if (++count > MAX_PARAMETERS) fail(Error::TOO_LARGE, item->span);
        Variable &variable = add(item->name->text, DeclarationKind::PARAMETER);
        item->name->variable = &variable;
        variable.declaration = item;
        // Parameters come in as values, so a raw type, which is negative, loses its sign:
        // -type::Long becomes type::Long.
        variable.type = item->type ? TypeNumber(std::abs(item->type)) : type::Value;
        variable.isPlaced = true;
        variable.slot = item->isValue ? 8 : slot;
        if (!item->isValue) slot += 4;
    }
    for (const Declaration *item = handler.declarations; item; item = item->next) {
        // A text that runs again declares again what its last run has left.
        Variable *known = find(*item->name);
        // Only a variable that import() brought from beside the frame may be declared again.
        // Setting isNew below makes a second declaration in the same text fail.
        if (known && (known->isNew || !known->isBeside)) fail(Error::DECLARED_TWICE, item->span);
        if (item->isFixed && !item->dimensions && item->kind == DeclarationKind::LOCAL)
            fail(Error::FIXED_WITHOUT_SIZES, item->span);
        Variable &variable = known ? *known : add(item->name->text, item->kind);
        item->name->variable = &variable;
        variable.isNew = true;
        // The old place is kept only if it has the four bytes of a value and the new type is not
        // raw; otherwise settle() finds another.
        variable.isPlaced = known && sizeOf(known->type) == 4 && !isRaw(item->type);
        variable.kind = item->kind;
        variable.declaration = item;
        variable.type = item->type;
        if (variable.isSystem()) variable.type = item->type ? TypeNumber(std::abs(item->type)) : type::Value;
    }
    for (Variable *variable = variables; variable; variable = variable->next) {
        const Declaration *item = variable->declaration;
        if (!item || !item->isArray) continue;
        variable->type = type::Array;
        // The element type keeps its sign, so the elements can be raw though the variable itself
        // is of type Array.
        variable->elementType = item->type ? item->type : type::Value;
        variable->dimensionCount = item->dimensionCount;
        variable->isFixed = item->isFixed;
    }
}

void Scope::import(std::span<const uint8_t> table, bool isBeside) {
    for (const ListedVariable &listed : readVariables(table)) {
        const VariableTableEntry &entry = *listed.entry;
        Variable &variable = add(listed.name, entry.kind());
        variable.isNew = false;
        // The slot belongs to storage that exists already, so settle() must pass it over.
        variable.isPlaced = true;
        variable.isBeside = isBeside;
        variable.type = entry.type;
        variable.slot = entry.slot;
        variable.elementType = entry.elementType;
        variable.dimensionCount = entry.dimensionCount;
        variable.isFixed = entry.isFixed != 0;
        imported.push_back(&variable);
    }
}

Variable &Scope::add(std::string_view name, DeclarationKind kind) {
    auto *variable = arena.make<Variable>();
    variable->name = name;
    variable->kind = kind;
    *end = variable;
    end = &variable->next;
    return *variable;
}

Variable *Scope::find(Name &name) {
    // The search goes on after a match, so of several imported variables with one name the last
    // counts.
    if (!name.variable)
        for (Variable *variable : imported)
            if (platform::lstrcmpi(variable->name, name.text) == 0) name.variable = variable;
    return name.variable && name.variable->isUsed ? name.variable : nullptr;
}

Variable &Scope::noted(Name &name) {
    // find() also answers null for a name with an unused record; the second test keeps that record
    // and its counts from being replaced.
    if (!find(name) && !name.variable) {
        name.variable = &add(name.text, DeclarationKind::LOCAL);
        name.variable->isUsed = false;
    }
    return *name.variable;
}

Variable &Scope::use(Name &name) {
    Variable &variable = noted(name);
    variable.isUsed = true;
    return variable;
}

// ---- Uses ----

void Scope::noteRead(Name &name, TypeNumber wanted) {
    Variable &variable = noted(name);
    // Only the first read decides the start, and only while no type is declared.
    if (!variable.isRead && variable.type == 0 && startsAtZero(wanted)) variable.start = wanted;
    variable.isReadFirst |= !variable.isAssigned;
    variable.isRead = true;
    if (isRaw(wanted) && wanted != -type::String)
        ++variable.numberReads;
    else if (wanted != 0)
        ++variable.otherReads;
}

void Scope::noteKeyword(Name &name) {
    Variable &variable = noted(name);
    // isRead stays false, so this use alone gives the name no place in settle(), and it tilts
    // neither of the read counts.
    variable.isReadFirst |= !variable.isAssigned;
}

void Scope::noteAssignment(Variable &variable, TypeNumber assigned) {
    variable.isAssigned = true;
    // This only widens: -type::Long followed by -type::Dword gives -type::Number, and a text after
    // that gives type::Value.
    if (assigned != 0) variable.assigned = commonType(variable.assigned, storedType(assigned));
}

void Scope::noteAssignment(Variable &variable, Name &from, bool asNumber) {
    noteAssignment(variable, 0);
    // The type of the source may still change, so the pair waits for inferTypes(). By then `from`
    // must have a variable, as its pointer is followed without a test.
    transfers.push_back({&variable, &from, asNumber});
}

// ---- Decisions ----

void Scope::settle(Frame &frame, bool isBeside, bool runsTexts) {
    for (Variable *variable = variables; variable; variable = variable->next) {
        // A text that runs here may assign the name, so it needs a place.
        if (runsTexts && variable->isRead) variable->isUsed = true;
        if (!variable->isUsed) variable->type = -type::String;
    }
    // Texts that run in the frame may assign anything to its variables, so no raw type can be
    // deduced; undeclared ones become Value below.
    if (!runsTexts && !isBeside) inferTypes();

    const auto place = [&](bool values) {
        for (Variable *variable = variables; variable; variable = variable->next) {
            if (variable->type == 0) variable->type = type::Value;
            if (!variable->isUsed || variable->isPlaced) continue;
            const bool holdsValue = !variable->isSystem() && !isRaw(variable->type);
            if (holdsValue != values) continue;
            variable->isPlaced = true;
            variable->isBeside = isBeside;
            // A system variable lies elsewhere; in the frame is the cache that finds it.
            variable->slot =
                values ? frame.addValue() : frame.add(variable->isSystem() ? 4 : sizeOf(variable->type));
        }
    };
    // Values are placed in a pass of their own, ahead of raw data and the caches of system
    // variables.
    place(true);
    place(false);
}

void Scope::inferTypes() {
    const auto typeOf = [](const Variable &variable) {
        if (variable.type != 0) return storedType(variable.type);
        // A declared variable that is read first can begin with 0 or false and stay raw; an
        // undeclared one has to begin with its name, which needs a Value.
        const bool hasStart = variable.declaration && startsAtZero(variable.assigned);
        return variable.isReadFirst && !hasStart ? type::Value : variable.assigned;
    };
    // What a variable gets from another one is known when that one's type is; each round widens some type.
    for (bool isChanged = true; isChanged;) {
        // With c = b noted before b = a, and a of -type::Long, the first round types b, the second
        // c, and the third finds no change. The loop ends because commonType() does not narrow.
        isChanged = false;
        for (const Transfer &transfer : transfers) {
            TypeNumber brought = typeOf(*transfer.from->variable);
            if (transfer.asNumber && brought != 0)
                brought = isWholeNumber(brought) ? -type::Long : -type::Number;
            const TypeNumber common = commonType(transfer.to->assigned, brought);
            isChanged |= common != transfer.to->assigned;
            transfer.to->assigned = common;
        }
    }
    // Two reads as text against one as a number turn a raw variable into Value; a tie leaves it
    // raw. This waits until the rounds are over, so it does not spread to variables assigned from
    // this one.
    for (Variable *variable = variables; variable; variable = variable->next)
        if (variable->type == 0)
            variable->type = variable->otherReads > variable->numberReads && isRaw(variable->assigned)
                                 ? type::Value
                                 : typeOf(*variable);
}

std::string Scope::table(bool beside) const {
    std::string entries, names;
    uint16_t count = 0;
    for (const Variable *variable = variables; variable; variable = variable->next) {
        if (!variable->isUsed || variable->isBeside != beside) continue;
        VariableTableEntry entry;
        entry.type = variable->type;
        entry.size = uint8_t(sizeOf(variable->type));
        entry.flags = uint8_t(variable->kind) | (beside ? VariableTableEntry::BESIDE : 0);
        entry.slot = int16_t(variable->slot);
        // Offsets count from the first name, not from the start of the table: x and then total get
        // 0 and 2.
        entry.name = uint16_t(names.size());
        entry.elementType = variable->elementType;
        entry.dimensionCount = variable->dimensionCount;
        entry.isFixed = variable->isFixed;
        entries.append(reinterpret_cast<const char *>(&entry), sizeof entry);
        names += variable->name;
        names += '\0';
        ++count;
    }
    VariableTableHeader header;
    header.size = uint16_t(sizeof header + entries.size() + names.size());
    header.count = count;
    return std::string(reinterpret_cast<const char *>(&header), sizeof header) + entries + names;
}

} // namespace compiler
