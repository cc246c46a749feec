// The clipboard: one handle for each format, in the order in which they were set. Data are global blocks, but
// for bitmaps and palettes; the metafile that a METAFILEPICT names goes with its block. No format is made
// from another.
#pragma once

#include "platform/handles.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

constexpr unsigned CF_TEXT = 1; // ends at its first NUL; the block may be larger
constexpr unsigned CF_BITMAP = 2;
constexpr unsigned CF_METAFILEPICT = 3;
constexpr unsigned CF_OEMTEXT = 7;
constexpr unsigned CF_DIB = 8;
constexpr unsigned CF_PALETTE = 9;

// False while another window has it open. The same window may open it twice.
bool OpenClipboard(Window window);
bool CloseClipboard();
// Frees all data; the window that has the clipboard open becomes its owner. The old one gets
// WM_DESTROYCLIPBOARD.
bool EmptyClipboard();

// The number of a block, bitmap or palette. It passes to the clipboard; 0 when that is not open.
uint16_t SetClipboardData(unsigned format, uint16_t handle);
// Belongs to the clipboard and is valid until that is emptied; 0 when there is none.
uint16_t GetClipboardData(unsigned format);
unsigned EnumClipboardFormats(unsigned format); // the one after it; after 0 the first, after the last 0
int CountClipboardFormats();
bool IsClipboardFormatAvailable(unsigned format); // also while it is closed

// The same number from 0xC000 on for the same name, ignoring case; 0 when there is none left.
unsigned RegisterClipboardFormat(std::string_view name);
std::string GetClipboardFormatName(unsigned format); // empty for the numbered formats

} // namespace platform
