#include "Tarvek/StoredBytes.h"

#include <nlohmann/json.hpp>
#include <unordered_map>

// The bytes hold one array: name of the format, its version, the table of shapes, the root value.
// A shape is a class with all names of its parts: [class, [part class, version, field, field ...] ...].
// A value is null, a number, a text, an array, or an object: [true, number of its shape, the fields' values ...]. No
// other value is a truth value, so the first item tells an object from a list.

namespace {

using json = nlohmann::json;

constexpr const char* formatName = "AscendraDB";
constexpr std::int64_t formatVersion = 1;
constexpr std::size_t maxDepth = 250, maxParts = 16, maxNameLength = 200;

// Length of the well-formed UTF-8 sequence at the start of the text; 0 when there is none.
std::size_t sequenceLength(std::string_view text) {
  const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
  if (byte(0) < 0x80) return 1;
  const std::size_t length = byte(0) >= 0xF0 ? 4 : byte(0) >= 0xE0 ? 3 : 2;
  if (text.size() < length) return 0;
  char32_t code = byte(0) & (0xFF >> (length + 1));
  for (std::size_t i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) return 0;
    code = code << 6 | (byte(i) & 0x3F);
  }
  constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
  const bool legal =
      byte(0) >= 0xC0 && code >= smallest[length] && code <= 0x10FFFF && (code < 0xD800 || code > 0xDFFF);
  return legal ? length : 0;
}

bool isUtf8(std::string_view text) {
  while (!text.empty()) {
    const std::size_t length = sequenceLength(text);
    if (!length) return false;
    text.remove_prefix(length);
  }
  return true;
}

// A document that could not be read again would be lost, so stray bytes become the replacement character.
std::string asUtf8(std::string_view text) {
  std::string out;
  while (!text.empty()) {
    const std::size_t length = sequenceLength(text);
    out += length ? text.substr(0, length) : "\uFFFD";
    text.remove_prefix(std::max<std::size_t>(length, 1));
  }
  return out;
}

bool haveSameShape(const StoredObject& a, const StoredObject& b) {
  const auto sameFields = [](const StoredPart& p, const StoredPart& q) {
    return p.version == q.version && p.className == q.className &&
           std::equal(p.fields.begin(), p.fields.end(), q.fields.begin(), q.fields.end(),
                      [](const StoredField& f, const StoredField& g) { return f.name == g.name; });
  };
  return a.className == b.className &&
         std::equal(a.parts.begin(), a.parts.end(), b.parts.begin(), b.parts.end(), sameFields);
}

class Writer {
 public:
  json write(const StoredValue& root) {
    json value = encode(root);
    return json::array_t{formatName, formatVersion, encodeShapes(), std::move(value)};
  }

 private:
  json encode(const StoredValue& value) {
    struct Visitor {
      Writer& writer;
      json operator()(std::monostate) const { return nullptr; }
      json operator()(std::int64_t number) const { return number; }
      json operator()(double number) const { return number; }
      json operator()(const std::string& text) const { return isUtf8(text) ? text : asUtf8(text); }
      json operator()(const StoredValue::List& list) const {
        json::array_t items;
        items.reserve(list.size());
        for (const StoredValue& item : list) items.push_back(writer.encode(item));
        return items;
      }
      json operator()(const StoredObject& object) const { return writer.encodeObject(object); }
    };
    return std::visit(Visitor{*this}, value.data);
  }

  json encodeObject(const StoredObject& object) {
    std::size_t count = 2;
    for (const StoredPart& part : object.parts) count += part.fields.size();
    json::array_t items;
    items.reserve(count);
    items.emplace_back(true);
    items.emplace_back(shapeOf(object));
    for (const StoredPart& part : object.parts)
      for (const StoredField& field : part.fields) items.push_back(encode(field.value));
    return items;
  }

  std::size_t shapeOf(const StoredObject& object) {
    // Value objects have no class name of their own.
    auto& sameClass =
        m_byClass[object.className.empty() && !object.parts.empty() ? object.parts.back().className : object.className];
    for (std::size_t shape : sameClass)
      if (haveSameShape(*m_shapes[shape], object)) return shape;
    sameClass.push_back(m_shapes.size());
    m_shapes.push_back(&object);
    return sameClass.back();
  }

  json encodeShapes() const {
    json::array_t shapes;
    for (const StoredObject* object : m_shapes) {
      json::array_t shape{object->className};
      for (const StoredPart& part : object->parts) {
        json::array_t names{part.className, part.version};
        for (const StoredField& field : part.fields) names.emplace_back(field.name);
        shape.emplace_back(std::move(names));
      }
      shapes.emplace_back(std::move(shape));
    }
    return shapes;
  }

  std::vector<const StoredObject*> m_shapes;  // the first object of each
  std::unordered_map<std::string, std::vector<std::size_t>> m_byClass;
};

// Builds the tree while the bytes are parsed. An operation that answers false ends the parsing.
class Reader {
 public:
  StoredValue takeRoot() {
    if (m_open.size() != 1 || m_open[0].items.size() != 1) throwCorruptData("no stored data");
    const StoredValue::List& all = m_open[0].items[0].list();
    if (all.size() != 4 || all[0].text() != formatName || all[1].whole() != formatVersion)
      throwCorruptData("another format");
    return std::move(const_cast<StoredValue&>(all[3]));
  }

  bool null() { return put({}); }
  bool boolean(bool value) {
    Frame& frame = m_open.back();
    const bool startsObject = value && m_open.size() > 2 && !frame.isObject && frame.items.empty();
    frame.isObject = true;
    return startsObject;
  }
  bool number_integer(std::int64_t value) { return put({value}); }
  bool number_unsigned(std::uint64_t value) {
    return std::in_range<std::int64_t>(value) && put({static_cast<std::int64_t>(value)});
  }
  bool number_float(double value, const std::string&) { return put({value}); }
  bool string(std::string& value) { return isUtf8(value) && put({std::move(value)}); }
  bool binary(json::binary_t&) { return false; }
  bool start_object(std::size_t) { return false; }
  bool key(std::string&) { return false; }
  bool end_object() { return false; }
  bool start_array(std::size_t) {
    m_open.emplace_back();
    return m_open.size() <= maxDepth;
  }
  bool end_array() {
    Frame frame = std::move(m_open.back());
    m_open.pop_back();
    if (frame.isObject) return put({makeObject(frame.items)});
    // The table of shapes stands before the first object.
    if (m_open.size() == 2 && m_open.back().items.size() == 2) readShapes(frame.items);
    return put({std::move(frame.items)});
  }
  bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception&) { return false; }

 private:
  struct Frame {
    StoredValue::List items;
    bool isObject = false;
  };

  bool put(StoredValue value) {
    m_open.back().items.push_back(std::move(value));
    return true;
  }

  static const std::string& name(const StoredValue& value) {
    if (value.text().size() > maxNameLength) throwCorruptData("a name that is too long");
    return value.text();
  }

  void readShapes(const StoredValue::List& shapes) {
    for (const StoredValue& stored : shapes) {
      const StoredValue::List& shape = stored.list();
      if (shape.empty() || shape.size() > maxParts + 1) throwCorruptData("a class with a wrong count of parts");
      StoredObject& object = m_shapes.emplace_back();
      object.className = name(shape[0]);
      for (std::size_t i = 1; i < shape.size(); ++i) {
        const StoredValue::List& names = shape[i].list();
        if (names.size() < 2 || !std::in_range<int>(names[1].whole())) throwCorruptData("a part without a version");
        StoredPart& part = object.parts.emplace_back();
        part.className = name(names[0]);
        part.version = static_cast<int>(names[1].whole());
        for (std::size_t k = 2; k < names.size(); ++k) part.fields.push_back({name(names[k]), {}});
      }
    }
  }

  StoredObject makeObject(StoredValue::List& items) const {
    if (items.empty() || !std::in_range<std::uint32_t>(items[0].whole())) throwCorruptData("an object without a class");
    const auto shape = static_cast<std::size_t>(items[0].whole());
    if (shape >= m_shapes.size()) throwCorruptData("an object of a class that is not listed");
    std::size_t count = 1;
    for (const StoredPart& part : m_shapes[shape].parts) count += part.fields.size();
    if (items.size() != count) throwCorruptData("an object with a wrong count of fields");
    StoredObject object = m_shapes[shape];
    auto value = items.begin();
    for (StoredPart& part : object.parts)
      for (StoredField& field : part.fields) field.value = std::move(*++value);
    return object;
  }

  std::vector<Frame> m_open{1};  // the outermost one receives the whole
  std::vector<StoredObject> m_shapes;
};

}  // namespace

std::string checksumOf(std::string_view content) {
  std::uint64_t sum = 0xCBF29CE484222325;  // FNV-1a
  for (char c : content) sum = (sum ^ static_cast<unsigned char>(c)) * 0x100000001B3;
  std::string bytes;
  for (int shift = 0; shift < 64; shift += 8) bytes += static_cast<char>(sum >> shift);
  return bytes;
}

std::string toBytes(const StoredValue& root) {
  std::string bytes;
  json::to_cbor(Writer().write(root), bytes);
  return bytes += checksumOf(bytes);
}

StoredValue fromBytes(std::string_view bytes) {
  const std::size_t length = bytes.size() - std::min<std::size_t>(bytes.size(), 8);
  const std::string_view content = bytes.substr(0, length);
  if (checksumOf(content) != bytes.substr(length)) throwCorruptData("damaged or foreign bytes");
  Reader reader;
  if (!json::sax_parse(content.begin(), content.end(), &reader, json::input_format_t::cbor))
    throwCorruptData("no stored data");
  return reader.takeRoot();
}
