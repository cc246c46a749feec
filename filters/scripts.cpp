// Shared scripts. A file is the text alone; a resource has it packed, and compiled.
#include "compiler/compiler.h"
#include "engine/resources/shared_scripts.h"
#include "filters/filters.h"
#include "platform/text.h"

#include <algorithm>
#include <string>

namespace filters {
namespace {

// The same bytes, not a copy: they must outlive the view.
std::string_view asText(View bytes) {
    return {reinterpret_cast<const char *>(bytes.data()), bytes.size()};
}

// Length and zero characters are checked before the compiler sees the text, and the block and the
// packed text are read after it has succeeded.
std::optional<Bytes> fromFile(Bytes file) {
    compiler::CompileRequest request;
    const std::string script = platform::fromTextFile(asText(file));
    if (script.size() > compiler::MAX_TEXT_LENGTH || script.find('\0') != std::string::npos ||
        !COMPILERCOMPILETEXT(request, script, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK))
        return std::nullopt;
    const auto compiled = std::as_bytes(std::span(request.block)),
               text = std::as_bytes(std::span(request.packedText));
    // Each of the two parts may have 65535 bytes, the most that 16 bits can count.
    if (std::max(compiled.size(), text.size()) > UINT16_MAX) return std::nullopt;
    return engine::contentOfScript({{compiled.begin(), compiled.end()}, {text.begin(), text.end()}});
}

// Goes by the packed text alone, which is enough to get the script back; nothing when it cannot be
// expanded.
std::optional<Bytes> toFile(View content) {
    std::string text;
    if (!COMPILEREXPANDTEXT(text, asText(engine::scriptInContent(content).text))) return std::nullopt;
    const auto bytes = std::as_bytes(std::span(text));
    return Bytes(bytes.begin(), bytes.end());
}

} // namespace

constinit const TypeFilter scriptFilter{.fromFile = fromFile, .toFile = toFile};

} // namespace filters
