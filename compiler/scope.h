// The variables of one handler: which names are variables, of which type each is and where it lies.
//
// A name that is never assigned reads as its own text, and only the whole handler shows that it is never
// assigned. So the handler is walked once to note how each name is used, then settle() decides.
//
// Undeclared types. A local variable holds raw numbers when only such are assigned to it; that saves making
// and reading values. It then begins with 0, wherever the script goes. A variable that the text reads before
// it assigns it, or that is mostly read as text, holds values and begins with its own name.
#pragma once

#include "compiler/frame.h"
#include "compiler/types.h"

#include <span>
#include <string>
#include <vector>

namespace compiler {

struct Variable {
    std::string_view name;
    DeclarationKind kind = DeclarationKind::LOCAL;
    const Declaration *declaration = nullptr; // null: made by its use
    bool isNew = true;     // false: it existed before this text, which so starts with its value
    bool isPlaced = false; // it has its slot
    bool isBeside = false; // lies in the block beside the frame
    bool isUsed = true;    // false: the name has only been read, and reads as its own text
    bool isFixed = false;
    TypeNumber type = 0;        // of what the slot holds; 0 while it is not known
    TypeNumber elementType = 0; // of an array
    uint16_t dimensionCount = 0;
    int slot = 0;
    Variable *next = nullptr;

    bool isArray() const { return type == type::Array; }
    bool isSystem() const { return kind == DeclarationKind::SYSTEM; }

    // How it is used; only while its type is not known.
    TypeNumber assigned = 0; // holds all that is assigned; 0: nothing yet
    int numberReads = 0, otherReads = 0;
    bool isAssigned = false, isRead = false, isReadFirst = false;
    // What a declared variable starts with is the zero of this type: 0 or false when it is read as such
    // before anything else, nothing for Value.
    TypeNumber start = data::type::Value;
};

class Scope {
public:
    explicit Scope(Arena &arena) : arena(arena) {}

    // Parameters get their slots at once.
    void declare(const HandlerNode &handler);
    // The variables of a table, as a suspended handler brings them.
    void import(std::span<const uint8_t> table, bool isBeside);

    // The variable of this name if there is one already.
    Variable *find(Name &name);
    // Makes the name a local variable unless it is a variable.
    Variable &use(Name &name);

    // Uses, in the order of the text.
    void noteRead(Name &name, TypeNumber wanted); // 0: whatever it is
    void noteKeyword(Name &name);                 // read where its text is a keyword
    void noteAssignment(Variable &variable, TypeNumber assigned);
    // The same with the type of another variable; `asNumber`: of a number made of it.
    void noteAssignment(Variable &variable, Name &from, bool asNumber);

    // Decides on everything. In a handler that runs texts, these may use any name as a variable. `isBeside`:
    // the text itself runs in the frame of another handler.
    void settle(Frame &frame, bool isBeside, bool runsTexts);

    Variable *first() const { return variables; }
    // As the debugger and texts that run in the frame read it: all variables, or those beside the frame.
    std::string table(bool beside) const;

private:
    struct Transfer {
        Variable *to;
        Name *from;
        bool asNumber;
    };

    Variable &add(std::string_view name, DeclarationKind kind);
    Variable &noted(Name &name); // with a record, though it may be no variable
    void inferTypes();

    Arena &arena;
    Variable *variables = nullptr, **end = &variables;
    std::vector<Variable *> imported;
    std::vector<Transfer> transfers;
};

} // namespace compiler
