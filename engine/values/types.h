// The numbers of value types (0 to 33), constraint types (34 to 95) and keyword types (128 to 196). They
// stand in compiled scripts, arrays and books. A conversion takes any of them as a TypeCode.
#pragma once

#include <cstdint>

namespace engine {

// What a value word holds: its top six bits.
enum class ValueType : uint16_t {
    any = 0,
    name = 1,
    integer = 2,
    color = 3,
    handlerText = 4,
    handlerReal = 5,
    stackText = 6,
    stackReal = 7,
    stackPoint = 8,
    string = 9,
    double_ = 10,
    longInteger = 11,
    point = 12,
    rect = 13,
    date = 14,
    time = 15,
    stack = 16,
    array = 17,
    colorTable = 18,
    icon = 19,
    book = 20,
    layer = 21,
    graphic = 22,
    connection = 23,
    query = 24,
    resourceRef = 25,
    bookReference = 26,
    layerReference = 27,
    graphicReference = 28,
    reserved29 = 29,
    reserved30 = 30,
    keyword = 31,
    rgbColor = 32,
    propertyEnumeration = 33,
};

// What a property, a parameter or a conversion wants beyond one plain value type.
enum class ConstraintType : uint16_t {
    number = 34,
    int_ = 35,
    word = 36,
    plusInt = 37,
    long_ = 38,
    dword = 39,
    plusLong = 40,
    fileObject = 41,
    windowOrGraphic = 42,
    propObject = 43,
    selectable = 44,
    fieldish = 45,
    captioned = 46,
    textish = 47,
    bookOrButton = 48,
    button = 49,
    buttonOrHotword = 50,
    plainGraphic = 51,
    backgroundOrGraphic = 52,
    selectableObjects = 53,
    page = 54,
    bookOrPage = 55,
    background = 56,
    bookOrBackground = 57,
    objects = 58,
    points = 59,
    fileObjects = 60,
    fields = 61,
    drawable = 62,
    container = 63,
    twoPointType = 64,
    threePointType = 65,
    vertexType = 66,
    pointer = 67,
    style = 68,
    window = 69,
    cursor = 70,
    queryOrConnection = 71,
    graphicDrawStyles = 72,
    nonZeroWord = 73,
    lineEndStyles = 74,
    lineEndSizes = 75,
    lineEndSize = 76,
    graphicOrQuery = 77,
    anyGraphic = 78,
    caretLocation = 79,
    anyPoint = 80,
    anyRect = 81,
    anyString = 82,
    bookOrLayer = 83,
    hideable = 84,
    pageOrGraphic = 85,
    hideableObjects = 86,
    viewer = 87,
    sizeLimit = 88,
    defaultPosition = 89,
    defaultClientSize = 90,
    listOrArray = 91,
    nothing = 92,
    draggable = 93,
    float_ = 94,
    parentWindow = 95,
};

// The sets of words that a keyword value can hold.
enum class KeywordType : uint16_t {
    bool_ = 128,
    recType = 129,
    align = 130,
    fontStyle = 131,
    borderStyle = 132,
    fieldStyle = 133,
    lineStyle = 134,
    pattern = 135,
    objectType = 136,
    spacing = 137,
    tabType = 138,
    paragraph = 139,
    printStyle = 140,
    level = 141,
    units = 142,
    cursorType = 143,
    windowName = 144,
    menuLevel = 145,
    keyState = 146,
    hotwordStyle = 147,
    valueType = 148,
    effect = 149,
    direction = 150,
    speed = 151,
    fillType = 152,
    chartStyle = 153,
    windowStyleBit = 154,
    type = 155,
    state = 156,
    saveOnClose = 157,
    oleUpdateType = 158,
    resType = 159,
    sysTool = 160,
    graphicDrawStyle = 161,
    buttonGraphicBorderStyle = 162,
    buttonGraphicLabelPosition = 163,
    seekLocation = 164,
    systemMetrics = 165,
    lineEndStyle = 166,
    caretLocationWord = 167,
    tiling = 168,
    sizeLimitWord = 169,
    defaultPositionWord = 170,
    defaultClientSizeWord = 171,
    stageSizing = 184,
    stageAnchor = 185,
    printerScaling = 186,
    captionBar = 187,
    mediaCommand = 188,
    mediaStatus = 189,
    buildCacheFile = 190,
    cacheFileType = 191,
    controlStyle = 196,
};

// Any of the three, as calls take the type that they want.
struct TypeCode {
    uint16_t number = 0;

    constexpr TypeCode() = default;
    constexpr explicit TypeCode(uint16_t code) : number(code) {}
    constexpr TypeCode(ValueType type) : number(static_cast<uint16_t>(type)) {}
    constexpr TypeCode(ConstraintType type) : number(static_cast<uint16_t>(type)) {}
    constexpr TypeCode(KeywordType type) : number(static_cast<uint16_t>(type)) {}

    constexpr bool isValueType() const { return number < 34; }
    constexpr bool isConstraint() const { return number >= 34 && number < 96; }
    constexpr bool isKeyword() const { return number >= 128 && number < 197; }
    friend constexpr bool operator==(TypeCode, TypeCode) = default;
};

} // namespace engine
