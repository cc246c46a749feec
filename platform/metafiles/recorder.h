// The device that writes down what is drawn on it.
#pragma once

#include "platform/drawing/device.h"
#include "platform/metafiles.h"

#include <string>
#include <vector>

namespace platform {

using Words = std::vector<uint16_t>;

class Recorder : public Device {
public:
    // The finished metafile goes to the file, too, if there is a name.
    explicit Recorder(std::string file) : file(std::move(file)), words_(headerWords) {}
    const std::string file;

    // All records, with the header; nothing is recorded any more.
    Words finish() &&;

    int figure(int index) const override;
    void call(uint16_t function, std::initializer_list<Parameter> parameters) override;
    void select(uint16_t function, const ObjectData *object) override;
    void points(uint16_t function, std::span<const Point> points, std::span<const int> counts) override;
    void text(Point at, int options, const Rect *box, std::string_view text,
              std::span<const int> widths) override;
    void fill(const Context &context, std::span<const Rect> boxes, const BrushData &brush) override;
    void region(uint16_t function, const RegionData &region, const BrushData *brush, Size size) override;
    void copy(const Rect &to, const Surface &source, const Rect &from, uint32_t code, uint32_t zero,
              uint32_t one) override;
    void picture(uint16_t function, std::initializer_list<Parameter> parameters,
                 std::span<const std::byte> info, std::span<const std::byte> bits) override;

    static constexpr size_t headerWords = 9;

private:
    void add(uint16_t function, const Words &parameters);
    uint16_t indexOf(const ObjectData &object);

    Words words_;
    size_t longest_ = 0;
    // How each object was made. An equal one needs no second place, whatever its handle is.
    std::vector<std::pair<uint16_t, Words>> objects_;
};

} // namespace platform
