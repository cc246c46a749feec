// Printers: contexts whose pages go into a file, or on from there to real paper.
//
// Everything is drawn as on the screen, between StartPage and EndPage; (0, 0) is the first pixel that the
// printer reaches. Printers stand in WIN.INI: the section "devices" lists them, and `device` in "windows" is
// the one that is used: its name, driver and port. CreateDC and CreateIC take the three
// (platform/contexts.h).
//
// The port says where a finished job goes: "FILE:" asks the user for a name, "LP:" hands it to a
// program of the host that the user has listed as lp (platform/files/host_rules.h), and any other one is the
// path of the file. The file takes its place when all of it is there; a job that fails or is aborted leaves
// nothing.
#pragma once

#include "platform/callback.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

inline constexpr std::string_view printerDriver = "QVPDF";

// What GetDeviceCaps doesn't tell; in pixels of the printer.
struct PrinterFacts {
    Size paper;
    Point offset; // of the printable area on the paper
};
std::optional<PrinterFacts> printerFacts(DeviceContext context); // none: it is no printer

// The entry DEVICEMODE of a driver: asks the user about paper and colours, in a dialog over this window.
using DeviceMode = bool(Window owner, Module driver, const std::string &device, const std::string &port);

// What the calls below answer: above 0 it is done.
inline constexpr int SP_ERROR = -1, SP_APPABORT = -2, SP_USERABORT = -3, SP_OUTOFDISK = -4,
                     SP_OUTOFMEMORY = -5;

// Called when a page begins and ends. False: the job is to be aborted.
int SetAbortProc(DeviceContext context, Callback<bool()> procedure);
// Called when the program of the host that got the finished pages has failed. The context may have gone by
// then.
void whenPaperFails(DeviceContext context, std::function<void()> procedure);
int StartDoc(DeviceContext context, std::string_view document);
int StartPage(DeviceContext context); // the context is as fresh as after CreateDC
int EndPage(DeviceContext context);
int EndDoc(DeviceContext context);
int AbortDoc(DeviceContext context);

} // namespace platform
