// The fixture of tests whose client shows a page and is told what happens. The call record knows what `this
// book` and `this page` are, as the script machine keeps it.
#pragma once

#include "engine/books/books_test_fixture.h"
#include "engine/clients/reference_table.h"

#include <functional>
#include <vector>

namespace engine {

class ShownBookTest : public BookTest {
protected:
    ShownBookTest() {
        instanceOf(client)->notify = listener();
        EXPECT_TRUE(CDBVIEWPAGE(call, client, pageKind::first)) << int{call.status};
        call.book = bookReference().release();
        call.page = page(pageKind::first).release();
        call.background = CDBCREATEBKGNDREF(call, call.page);
        events.clear();
    }
    ~ShownBookTest() override {
        // The client still learns of its end when what it keeps here is gone.
        if (Instance *const instance = instanceOf(client)) instance->notify = {};
        for (Value *reference : {&call.page, &call.background, &call.book})
            CDBDEREFVALUE(std::exchange(*reference, noValue));
    }

    // Keeps events; `onEvent` may do anything while one is told.
    NotificationProcedure listener() {
        return [this](const Event &event) -> int64_t {
            events.push_back(event);
            return onEvent ? onEvent(event) : 0;
        };
    }
    std::vector<int> eventNumbers() const {
        std::vector<int> numbers;
        for (const Event &event : events) numbers.push_back(event.number);
        return numbers;
    }

    Reference pageAt(int position) { return page(pageKind::position, position); }
    Reference backgroundOf(Value page) { return Reference(CDBCREATEBKGNDREF(call, page)); }
    // On a background, or on a new one.
    Reference addPage(int position, Value background = noValue) {
        const uint32_t place = background ? layerBehind(background)->reference.number() : 0;
        EXPECT_NE(CDBSENDVALUE(call, call.book, objectMessage::newPage, place, position), 0)
            << int{call.status};
        return pageAt(position);
    }
    std::string nameOf(Value object) { return getText(object, property::name); }
    bool setName(Value object, std::string_view name) { return setText(object, property::name, name); }
    int positionOf(Value page) { return CDBQUERYVALUE(call, page).position; }

    std::vector<Event> events;
    std::function<int64_t(const Event &)> onEvent;
};

} // namespace engine
