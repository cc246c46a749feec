#include "app/runtime/passwords.h"
#include "platform/machine_test_fixture.h"

namespace app {
namespace {

using Passwords = platform::MachineTest;

TEST_F(Passwords, ComeBackFromTheirStoredForm) {
    std::string all;
    for (int code = 'A'; code < 256; ++code)
        if (code <= 'Z' || code >= 'a') all += static_cast<char>(code);
    for (size_t i = 0; i < all.size(); ++i) {
        const std::string word = all.substr(i, 9);
        const std::string stored = ScramblePassword(word);
        EXPECT_NE(stored, word);
        EXPECT_EQ(stored.find('\0'), stored.npos);
        EXPECT_EQ(UnscramblePassword(stored), word);
    }
    EXPECT_EQ(passwordCharacters("my secret 12!"), "mysecret");
}

} // namespace
} // namespace app
