// The fixture of every test that uses the machine: each test body is a task of its own headless machine,
// with a fresh folder that is drive C: and holds the temporary files; another one holds the ini files. The
// clock stands still until the test moves it.
#pragma once

#include "platform/machine.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>
#include <string>

#include <ftw.h>
#include <stdio.h>
#include <sys/stat.h>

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
    const std::string &folder() const { return folder_.drive; }
    const std::string &settings() const { return folder_.settings; } // where the ini files are

private:
    struct Folder {
        explicit Folder(MachineOptions &options) {
            char name[] = "/tmp/quorvane-test-XXXXXX";
            if (!mkdtemp(name)) throw std::runtime_error("No temporary folder can be made for the test.");
            path = name;
            drive = options.root = options.temporary = path + "/drive";
            settings = options.settings = path + "/settings";
            for (const std::string &folder : {drive, settings}) mkdir(folder.c_str(), 0700);
        }
        ~Folder() {
            nftw(
                path.c_str(),
                [](const char *name, const struct stat *, int, FTW *) { return ::remove(name); }, 16,
                FTW_DEPTH | FTW_PHYS);
        }
        std::string path, drive, settings;
    };

    Folder folder_;
    Machine machine_;
    std::optional<TaskHere> here_;
};

} // namespace platform
