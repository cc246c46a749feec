// Texts on their way, in the streams of objects and pages (copying/object_stream.h) and over the clipboard.
// Formats travel as what they look like, since their numbers mean something in one book alone.
#pragma once

#include "data/records.h"
#include "engine/store/store.h"

#include <span>
#include <vector>

namespace engine {

class ReadBuffer;
class WriteBuffer;

// The words with their style runs, from the segment in which they lie; nothing for a text that isn't there.
void SerialWriteText(CallRecord &call, const void *inSegment, Near<data::TextHeader> text, WriteBuffer &to);
// Into an empty text, which is made when there is none. False, with a status here or in the buffer: what has
// been read so far belongs to the text, and goes with it.
bool SerialReadText(CallRecord &call, const void *inSegment, const data::Field &field,
                    Near<data::TextHeader> &text, ReadBuffer &from);

// The runs alone, with their hotwords. Their starts count from that of the text which travels. A status: the
// stream is of no use.
void SerialWriteRuns(CallRecord &call, const void *inSegment, std::span<const data::StyleRun> runs, int start,
                     WriteBuffer &to);
// Each run counts its format already, and its hotword lies beside the text. Hotwords that the text still has
// are found again, so it says which runs it has now. Empty when they can't be read.
std::vector<data::StyleRun> SerialReadRuns(CallRecord &call, const void *inSegment, const data::Field &field,
                                           std::span<const data::StyleRun> present, int length,
                                           ReadBuffer &from);
// Gives back what runs have that were read, once a text has taken over what it needs of them.
void releaseRuns(const void *inSegment, std::span<const data::StyleRun> read,
                 std::span<const data::StyleRun> taken);

// A text of one look in its own record, as the items of a combo box are.
std::string_view plainWords(const void *inSegment, Near<data::TextHeader> text);
Near<data::TextHeader> newPlainText(CallRecord &call, const void *inSegment, std::string_view words);

// The look of a text or a caption, as an object's format has it. The font of the system is `none`, the number
// that names no format there.
void writeFont(const void *object, uint16_t format, WriteBuffer &to);
uint16_t readFont(CallRecord &call, const void *object, uint16_t none, ReadBuffer &from);

} // namespace engine
