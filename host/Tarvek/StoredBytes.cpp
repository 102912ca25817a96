#include "Tarvek/StoredBytes.h"

#include <bit>
#include <nlohmann/json.hpp>
#include <span>
#include <unordered_map>

// The content is one array: name of the format, its version, the table of shapes, the root value.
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
  const bool legal = byte(0) >= 0xC0 && byte(0) < 0xF8 && code >= smallest[length] && code <= 0x10FFFF &&
                     (code < 0xD800 || code > 0xDFFF);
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
  std::string write(const StoredValue& root) {
    writeValue(root);
    const std::string value = std::exchange(m_bytes, {});  // only now the shapes are known
    head(array, 4);
    writeText(formatName);
    writeWhole(formatVersion);
    writeShapes();
    return std::move(m_bytes += value);
  }

 private:
  enum MajorType { positive, negative, bytes, text, array, map, tag, simple };

  void bigEndian(std::uint64_t number, int size) {
    for (int i = size; i-- > 0;) m_bytes += static_cast<char>(number >> (8 * i));
  }

  void head(MajorType type, std::uint64_t count) {
    const int sizeCode = count < 24 ? -1 : count <= 0xFF ? 0 : count <= 0xFFFF ? 1 : count <= 0xFFFFFFFF ? 2 : 3;
    m_bytes += static_cast<char>(type << 5 | (sizeCode < 0 ? static_cast<int>(count) : 24 + sizeCode));
    if (sizeCode >= 0) bigEndian(count, 1 << sizeCode);
  }

  void writeText(const std::string& value) {
    head(text, value.size());
    m_bytes += value;
  }

  void writeWhole(std::int64_t value) {
    if (value < 0)
      head(negative, ~static_cast<std::uint64_t>(value));
    else
      head(positive, static_cast<std::uint64_t>(value));
  }

  void writeReal(double value) {
    const auto narrow = static_cast<float>(std::clamp<double>(value, -1e38, 1e38));
    if (narrow == value) {
      m_bytes += '\xFA';
      bigEndian(std::bit_cast<std::uint32_t>(narrow), 4);
    } else {
      m_bytes += '\xFB';
      bigEndian(std::bit_cast<std::uint64_t>(value), 8);
    }
  }

  void writeObject(const StoredObject& object) {
    std::size_t count = 2;
    for (const StoredPart& part : object.parts) count += part.fields.size();
    head(array, count);
    m_bytes += '\xF5';  // true
    writeWhole(shapeOf(object));
    for (const StoredPart& part : object.parts)
      for (const StoredField& field : part.fields) writeValue(field.value);
  }

  void writeValue(const StoredValue& value) {
    if (const auto* whole = std::get_if<std::int64_t>(&value.data)) {
      writeWhole(*whole);
    } else if (const auto* real = std::get_if<double>(&value.data)) {
      writeReal(*real);
    } else if (const auto* string = std::get_if<std::string>(&value.data)) {
      writeText(isUtf8(*string) ? *string : asUtf8(*string));
    } else if (const auto* list = std::get_if<StoredValue::List>(&value.data)) {
      head(array, list->size());
      for (const StoredValue& item : *list) writeValue(item);
    } else if (const auto* object = std::get_if<StoredObject>(&value.data)) {
      writeObject(*object);
    } else {
      m_bytes += '\xF6';  // null
    }
  }

  int shapeOf(const StoredObject& object) {
    // Value objects have no class name of their own; their last part tells them apart.
    const StoredName name = object.parts.empty() ? object.className : object.parts.back().className;
    std::vector<int>& candidates = m_shapesByClass[&name.text()];
    for (int shape : candidates)
      if (haveSameShape(*m_shapes[static_cast<std::size_t>(shape)], object)) return shape;
    m_shapes.push_back(&object);
    return candidates.emplace_back(static_cast<int>(m_shapes.size()) - 1);
  }

  void writeShapes() {
    head(array, m_shapes.size());
    for (const StoredObject* object : m_shapes) {
      head(array, 1 + object->parts.size());
      writeText(object->className.text());
      for (const StoredPart& part : object->parts) {
        head(array, 2 + part.fields.size());
        writeText(part.className.text());
        writeWhole(part.version);
        for (const StoredField& field : part.fields) writeText(field.name.text());
      }
    }
  }

  std::string m_bytes;
  std::vector<const StoredObject*> m_shapes;  // the first object of each
  std::unordered_map<const std::string*, std::vector<int>> m_shapesByClass;
};

// Builds the tree while the bytes are parsed. An operation that answers false ends the parsing.
class Reader {
 public:
  StoredValue takeRoot() {
    if (m_values.size() != 1) throwCorruptData("no stored data");
    const StoredValue::List& all = m_values[0].list();
    if (all.size() != 4 || all[0].text() != formatName || all[1].whole() != formatVersion)
      throwCorruptData("another format");
    return std::move(const_cast<StoredValue&>(all[3]));
  }

  bool null() { return put({}); }
  bool boolean(bool value) {
    if (!value || m_open.size() < 2 || m_open.back().isObject || m_open.back().start != m_values.size()) return false;
    return m_open.back().isObject = true;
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
    m_open.push_back({m_values.size()});
    return m_open.size() <= maxDepth;
  }
  bool end_array() {
    const Frame frame = m_open.back();
    m_open.pop_back();
    const auto begin = m_values.begin() + static_cast<std::ptrdiff_t>(frame.start);
    const std::span<StoredValue> items(begin, m_values.end());
    // The table of shapes stands before the first object.
    if (m_open.size() == 1 && frame.start == 2) readShapes(items);
    StoredValue value;
    if (frame.isObject)
      value.data = makeObject(items);
    else
      value.data.emplace<StoredValue::List>(std::move_iterator(begin), std::move_iterator(m_values.end()));
    m_values.erase(begin, m_values.end());
    return put(std::move(value));
  }
  bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception&) { return false; }

 private:
  struct Frame {
    std::size_t start;  // of its items in the values
    bool isObject = false;
  };

  bool put(StoredValue value) {
    m_values.push_back(std::move(value));
    return true;
  }

  static StoredName name(const StoredValue& value) {
    if (value.text().size() > maxNameLength) throwCorruptData("a name that is too long");
    return StoredName(std::string_view(value.text()));
  }

  void readShapes(std::span<const StoredValue> shapes) {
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

  StoredObject makeObject(std::span<StoredValue> items) const {
    const std::int64_t shape = items.empty() ? -1 : items[0].whole();
    if (shape < 0 || shape >= std::ssize(m_shapes)) throwCorruptData("an object of a class that is not listed");
    const StoredObject& empty = m_shapes[static_cast<std::size_t>(shape)];
    std::size_t count = 1;
    for (const StoredPart& part : empty.parts) count += part.fields.size();
    if (items.size() != count) throwCorruptData("an object with a wrong count of fields");
    StoredObject object = empty;
    auto value = items.begin();
    for (StoredPart& part : object.parts)
      for (StoredField& field : part.fields) field.value = std::move(*++value);
    return object;
  }

  StoredValue::List m_values;  // what is read and not yet taken up by an array
  std::vector<Frame> m_open;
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
  std::string bytes = Writer().write(root);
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
