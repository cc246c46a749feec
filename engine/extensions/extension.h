// Extensions: libraries that bring classes of objects. Each of them begins with this header.
//
// The library is a shared object, built with these headers and linked with QV40BAS:
//
//     g++ -std=gnu++20 -O2 -fPIC -shared -fno-gnu-unique -iquote SOURCES -I SOURCES/build/generated
//       lamp.cpp -L SOURCES/build/bin -l:QV40BAS.so -o LAMP.QVX
//
// Build it anew after each update of Quorvane: one that was made for other headers can end the program.
//
// It lies beside the program or in a folder that the user has listed in host.ini (`bookfile make` doesn't look
// there), and a script adds it to a book:
//
//     add extension "lamp.qvx"
//
// From then on the book loads it whenever it is opened. This is an extension, whole:
//
//     #include "engine/extensions/extension.h"
//     #include "platform/drawing.h"
//     using namespace engine;
//
//     struct Lamp : data::ExtensionObject { // what all objects on pages have, and what lamps have
//         data::Stored<uint16_t> level;
//     };
//
//     void draw(const Lamp &lamp, PaintRecord *paint) {
//         const platform::Rect box = BoundsToPixels(onPage(lamp.bounds));
//         platform::Ellipse(paint->hdc(), box.left, box.top, box.right, box.bottom);
//     }
//     void setLevel(Request<Lamp> lamp, uint16_t level) { lamp->level = level; }
//
//     constexpr uint16_t levelNumber = firstLibraryProperty;
//     constexpr MessageAnswer messages[] = {answer<objectMessage::draw, draw>};
//     constexpr PropertyAccess properties[] = {shows<levelNumber, &Lamp::level, setLevel>};
//     constexpr PropertyDescription descriptions[] = {{levelNumber, "level", data::PropertyType::integer}};
//
//     constexpr ClassDescription lamp{.name = "lamp",
//                                     .size = ownSize<Lamp>,
//                                     .messages = messages,
//                                     .properties = properties,
//                                     .descriptions = descriptions};
//
//     bool QVXInit(CallRecord &call, const ExtensionInterface &engine, ExtensionRegistration &registration) {
//         return engine.REGISTEROBJECT(call, registration, lamp);
//     }
//     const platform::ModuleRegistration library{
//         {.name = "LAMP", .fileName = "LAMP.QVX", .entries = {{"QVXInit", QVXInit}}}};
//
// Other scripts then draw lamps, and know them as they know all objects:
//
//     draw lamp from 1000,1000 to 2000,2000
//     level of lamp "hall" = 3
//
// docs/object-classes.md tells how a class answers, how it is copied, and what it may hold on to: classes of
// extensions are written like those of the system. samples/extensions has one to begin with.
//
// What holds besides:
//   - An object with mark `focusable` whose property takesFocus is not 0 gets messages keyDown and character
//     while it has the focus. Tab brings it there, and CDBSETFOCUS.
//   - A function that throws has failed: scripts learn of it, and the terminal shows why.
//   - The book stores the record. Its fields never move, and may say anything, since files can be damaged. To
//     add some, put them at the end and raise `version`: books then take the new library, and refuse the old.
//   - Properties of a class that builds on another one are numbered behind those of its base.
//   - The number in `level(2) of lamp "hall"` is the second argument of the property's functions. Without a
//     number that is 0.
//   - A field that leads to a record of its own is known to the class alone. Answer `destroy` to free it, and
//     `writeStream` and `readStream` to send it along. When `readStream` comes, such a field still has the
//     place of the object that was copied: clear it first.
//   - Pages are packed when a book is saved, unless a class on them doesn't answer `copyBlocks`. It gets the
//     address of a copy, puts copies of such records beside it, and answers true. Without any it answers
//     true.
#pragma once

#include "engine/classes/class_description.h"
#include "engine/classes/near_text.h"
#include "engine/display/painting.h"
#include "engine/extensions/interface.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/page_object.h"
#include "platform/modules.h"

namespace engine {

// What the library offers under the name "QVXInit". It is called for each book, and answers whether the book
// can have the library.
using ExtensionInit = bool(CallRecord &call, const ExtensionInterface &engine,
                           ExtensionRegistration &registration);

// What a record adds to that of all extension objects.
template<class Record>
inline constexpr uint32_t ownSize = sizeof(Record) - sizeof(data::ExtensionObject);

// The argument of objectMessage::prepareColors, with which a control of an object gets ready to draw itself.
// The answer is the brush for its ground. A colour with its highest bit set has the number of a system colour
// below.
struct ControlColors {
    platform::DeviceContext context;
    ColorRef text = 0, ground = 0xFFFFFF;
};

// The base of all classes of extensions. It draws a box with two diagonals.
extern const ClassProcedures extensionObjectClass;

} // namespace engine
