// What commands for looks work on: the words that are selected in the text with the focus, objects that are
// selected or that a script names, or else what is written next.
#pragma once

#include "app/runtime/runtime.h"
#include "engine/clients/references.h"
#include "engine/text/looks.h"
#include "engine/text/paragraphs.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace app {

class ChosenTexts {
public:
    explicit ChosenTexts(Runtime &runtime);                         // what is selected
    ChosenTexts(Runtime &runtime, const engine::Reference &object); // a group stands for its members

    // The object whose paragraphs are meant, when there is just one.
    engine::Reference paragraphHolder() const;

    engine::CommonFont font() const;
    std::vector<engine::ParagraphLook> paragraphs() const; // of each text, or of what is written next

    // Answer the engine's status. Nothing happens, and nothing is lost for undoing, when all look so already.
    uint8_t setFont(const engine::FontChange &change);
    uint8_t changeParagraphs(const std::function<void(engine::ParagraphLook &)> &change);

private:
    void add(const engine::Reference &object);
    template<class Look>
    using Read = Look (*)(engine::CallRecord &, engine::Value object);
    template<class Look>
    using Write = void (*)(engine::CallRecord &, engine::Client, engine::Value object, const Look &);
    template<class Look, class Change>
    uint8_t changeEach(const std::vector<engine::Reference> &objects, Read<Look> read, Write<Look> write,
                       Change change);

    Runtime &runtime_;
    engine::Reference edited_;               // whose words are selected
    uint16_t start_ = 0, length_ = 0;        // these
    std::vector<engine::Reference> objects_; // else: which change as a whole
};

} // namespace app
