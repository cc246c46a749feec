// The fixture of tests that need a book: a client of the engine that works in a new one, with one page.
#pragma once

#include "engine/books/book_file.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/engine_start.h"
#include "engine/status.h"
#include "engine/values/values_test_fixture.h"

#include <string>
#include <string_view>

namespace engine {

class BookTest : public ValuesTest {
protected:
    BookTest() {
        EXPECT_TRUE(CDBINIT(call));
        client = CDBCREATEINSTANCE(call, {}, true, 0);
        call.client = client;
        EXPECT_TRUE(CDBFILENEW(call, client, {5000, 3000})) << int{call.status};
    }
    ~BookTest() override {
        // Takes down what the constructor made, backwards: the page leaves the view, the book
        // closes, and the client goes last because both calls name it.
        CDBVIEWNONE(call, client);
        CDBFILECLOSE(call, client, true);
        CDBDESTROYINSTANCE(call, client);
    }

    // Writes the book to a file and goes on with that.
    void reopen(std::string_view path) {
        // No page is viewed again after opening, so a test that needs one must ask for it. A
        // failed ASSERT returns from this function alone; the test goes on.
        CDBVIEWNONE(call, client);
        ASSERT_TRUE(CDBFILESAVEAS(call, client, path, {.overwrite = true})) << int{call.status};
        ASSERT_TRUE(CDBFILECLOSE(call, client, true)) << int{call.status};
        ASSERT_TRUE(CDBFILEOPEN(call, client, path)) << int{call.status};
    }

    // Looked up anew at each call, so it follows reopen. A reference kept from before belongs to
    // the closed book.
    BookFile &book() { return *threadOf(client)->book; }
    Reference bookReference() { return Reference(CDBCREATEBOOKREF(call, {}, client)); }
    Reference page(uint16_t kind, MessageValue key = {}) {
        return Reference(CDBCREATEPAGEREF(call, bookReference(), kind, key));
    }
    Reference pageNamed(std::string_view name) { return page(pageKind::name, &name); }

    int64_t get(Value object, uint16_t property) { return CDBGETVALUE(call, object, property); }
    std::string getText(Value object, uint16_t property) {
        std::string text;
        CDBGETVALUE(call, object, property, &text);
        return text;
    }
    bool setText(Value object, uint16_t property, std::string_view text) {
        CDBSETVALUE(call, object, property, &text);
        return call.status == 0;
    }

    Client client;
};

} // namespace engine
