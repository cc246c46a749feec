// The fixture of every test that uses the machine: each test body is a task of its own headless machine,
// with a fresh folder that is drive C: and holds the ini and temporary files. The clock stands still until
// the test moves it.
#pragma once

#include "platform/machine.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>
#include <string>

#include <ftw.h>
#include <stdio.h>

namespace platform {

class MachineTest : public testing::Test {
protected:
    // A fixture that derives from this one may ask for another machine.
    explicit MachineTest(MachineOptions options = testOptions()) : folder_(options), machine_(options) {
        here_.emplace(machine_);
    }
    ~MachineTest() override { here_.reset(); }

    static MachineOptions testOptions() {
        MachineOptions options;
        options.testFont = true;
        return options;
    }

    // The host folder that the test sees as C:\.
    const std::string &folder() const { return folder_.path; }

private:
    struct Folder {
        explicit Folder(MachineOptions &options) {
            char name[] = "/tmp/quorvane-test-XXXXXX";
            if (!mkdtemp(name)) throw std::runtime_error("No temporary folder can be made for the test.");
            path = options.root = options.settings = options.temporary = name;
        }
        ~Folder() {
            nftw(
                path.c_str(),
                [](const char *name, const struct stat *, int, FTW *) { return ::remove(name); }, 16,
                FTW_DEPTH | FTW_PHYS);
        }
        std::string path;
    };

    Folder folder_;
    Machine machine_;
    std::optional<TaskHere> here_;
};

} // namespace platform
