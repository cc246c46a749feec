/*
 * Holds an ini file as a list of lines, each of which is parsed once, when it is made. Looking
 * something up walks the list, first for the heading and then for the key; a change replaces,
 * inserts or removes whole lines and leaves the others as they are. In memory all lines are UTF-8,
 * and bytes() turns them back into the encoding in which they came.
 */
#include "platform/files/ini_text.h"

#include "platform/text.h"

#include <algorithm>

namespace platform {
namespace {

constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";

// What is written must stay one line. A value is cut for that; a name that would be is refused.
std::string_view oneLine(std::string_view text) {
    // The length is given because the zero would otherwise end the string and not be searched for.
    return text.substr(0, text.find_first_of(std::string_view("\r\n\0", 3)));
}

} // namespace

std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t");
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(" \t") + 1 - first);
}

// The heading is tried first, so "[a=b]" is a section and no entry.
IniText::Line::Line(std::string_view utf8) : text(utf8) {
    const std::string_view content = trimmed(utf8);
    const size_t equals = content.find('=');
    if (content.starts_with('[')) {
        kind = section;
        // In "[one] x" the bracket is at 4, so 3 characters are taken: "one". Without a closing
        // bracket the rest of the line is the name.
        name = fromUtf8(trimmed(content.substr(1, content.find(']') - 1)));
    } else if (!content.starts_with(';') && equals != std::string_view::npos) {
        kind = entry;
        name = fromUtf8(trimmed(content.substr(0, equals)));
        std::string_view said = trimmed(content.substr(equals + 1));
        // One pair of equal quotes goes, and the blanks inside stay. A single quote alone is too
        // short to be a pair.
        if (said.size() >= 2 && (said[0] == '"' || said[0] == '\'') && said.back() == said[0])
            said = said.substr(1, said.size() - 2);
        value = said;
    }
}

IniText::IniText(std::string_view bytes) {
    hasMark_ = bytes.starts_with(byteOrderMark);
    if (hasMark_) bytes.remove_prefix(byteOrderMark.size());
    // A mark settles it; without one the bytes themselves decide.
    isUtf8_ = hasMark_ || isUtf8(bytes);
    for (size_t at = 0; at < bytes.size();) {
        // A line break at the very end starts no further line, and a last line without one counts
        // as well.
        const size_t end = std::min(bytes.find('\n', at), bytes.size());
        std::string_view line = bytes.substr(at, end - at);
        if (line.ends_with('\r')) line.remove_suffix(1);
        lines_.emplace_back(isUtf8_ ? std::string(line) : toUtf8(line));
        at = end + 1;
    }
}

std::string IniText::bytes() const {
    std::string text(hasMark_ ? byteOrderMark : "");
    // Lines that ended in a bare line feed get a carriage return, too, and the last line gets an
    // end.
    for (const Line &line : lines_) text += (isUtf8_ ? line.text : fromUtf8(line.text)) + "\r\n";
    return text;
}

// The first section of that name counts; a later one with the same name is not seen. The heading
// stands just before begin, which erase() relies on.
std::optional<IniText::Range> IniText::section(std::string_view name) const {
    name = trimmed(name);
    for (size_t i = 0; i < lines_.size(); ++i)
        if (lines_[i].kind == Line::section && lstrcmpi(lines_[i].name, name) == 0) {
            size_t end = i + 1;
            while (end < lines_.size() && lines_[end].kind != Line::section) ++end;
            return Range{i + 1, end};
        }
    return std::nullopt;
}

size_t IniText::entry(Range range, std::string_view key) const {
    key = trimmed(key);
    size_t i = range.begin;
    while (i < range.end && (lines_[i].kind != Line::entry || lstrcmpi(lines_[i].name, key) != 0)) ++i;
    return i;
}

// Points into lines_, so it holds until the text is changed or replaced.
const std::string *IniText::value(std::string_view section, std::string_view key) const {
    const std::optional<Range> range = this->section(section);
    const size_t at = range ? entry(*range, key) : 0;
    return range && at < range->end ? &lines_[at].value : nullptr;
}

std::vector<std::string> IniText::keys(std::string_view section) const {
    std::vector<std::string> keys;
    if (const std::optional<Range> range = this->section(section))
        for (size_t i = range->begin; i < range->end; ++i)
            if (lines_[i].kind == Line::entry) keys.push_back(lines_[i].name);
    return keys;
}

bool IniText::set(std::string_view section, std::string_view key, std::string_view value) {
    // Both lines are built and parsed as if they came from a file. If another name comes out than
    // went in, it is refused before anything changes: "a]b" would come back as "a".
    const Line heading(toUtf8('[' + std::string(section) + ']'));
    const Line line(toUtf8(std::string(key) + '=' + std::string(oneLine(value))));
    if (heading.name != trimmed(oneLine(section)) || line.kind != Line::entry || line.name.empty() ||
        line.name != trimmed(oneLine(key)))
        return false;

    std::optional<Range> range = this->section(heading.name);
    if (!range) {
        if (!lines_.empty() && !lines_.back().text.empty()) lines_.emplace_back("");
        lines_.push_back(heading);
        // Empty and at the end, so entry() finds nothing and the new line goes right below the
        // heading.
        range = {lines_.size(), lines_.size()};
    }
    size_t at = entry(*range, line.name);
    if (at < range->end) {
        lines_[at] = line;
        return true;
    }
    // Blank lines at the end of a section belong to the next one.
    while (at > range->begin && trimmed(lines_[at - 1].text).empty()) --at;
    // With the lines [one], a=1, a blank and [two], the range is 1 to 3, and the new entry goes in
    // at 2.
    lines_.insert(lines_.begin() + at, line);
    return true;
}

bool IniText::erase(std::string_view section, std::optional<std::string_view> key) {
    const std::optional<Range> range = this->section(section);
    if (!range) return false;
    // For a range from 3 to 5, a key at 4 removes that line, and no key removes 2 to 4 with the
    // heading. A key that is not found gives 5 for both ends, so nothing goes and the answer is
    // false.
    const size_t begin = key ? entry(*range, *key) : range->begin - 1;
    const size_t end = key ? std::min(begin + 1, range->end) : range->end;
    lines_.erase(lines_.begin() + begin, lines_.begin() + end);
    return begin < end;
}

} // namespace platform
