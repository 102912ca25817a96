/*
 * Turns a tree of stored values into checksummed CBOR bytes and back. The writer collects items in
 * a buffer, adds each full chunk to the running checksum and hands it to the sink; finishing sends
 * the rest and then the checksum. The reader compares the checksum of all its bytes before it
 * parses, then consumes them from the front, each method taking exactly what its counterpart
 * wrote. Both sides keep a list of shapes and must add to it in the same order, because later
 * objects name their shape only by its position. A caller starts with one value or one list and
 * calls finish after it.
 */
#include "Tarvek/StoredBytes.h"

#include <bit>

// The content is one array: name of the format, its version, the value.
// A value is null, a number, a text, an array, or an object: [true, shape, the fields' values ...]. No other value is a
// truth value, so the first item tells an object from a list.
// A shape is a class with all names of its parts: [class, [part class, version, field, field ...] ...]. Further objects
// of the same shape give its number, counted from 0 in the order of the bytes.

namespace {

constexpr const char* formatName = "AscendraDB";
constexpr std::int64_t formatVersion = 2;
// The reader recurses once per level of nesting, so this bounds the stack that a document can use.
constexpr int maxDepth = 250;
// The reader enforces these limits; a stored class has to stay within them to be read back.
constexpr std::size_t maxParts = 16, maxFields = 1000, maxNameLength = 200;
constexpr std::size_t chunkSize = 1 << 16;  // bytes that the writer collects

// The upper three bits of the first byte of an item, and the first bytes that stand for themselves.
enum CborType { cborPositive = 0, cborNegative = 1, cborText = 3, cborArray = 4 };
// These belong to the upper three bits 7, which CborType leaves out: 0xF5 >> 5 is 7.
enum CborByte : unsigned char { cborTrue = 0xF5, cborNull = 0xF6, cborFloat = 0xFA, cborDouble = 0xFB };

// FNV-1a
constexpr std::uint64_t emptyChecksum = 0xCBF29CE484222325;
// Takes the sum so far, so that chunks fed one after another give the same result as the whole
// content at once.
std::uint64_t continuedChecksum(std::uint64_t sum, std::string_view bytes) {
  for (char c : bytes) sum = (sum ^ static_cast<unsigned char>(c)) * 0x100000001B3;
  return sum;
}

// The lowest byte comes first, unlike the numbers in the content, which start with the highest.
std::string checksumBytes(std::uint64_t sum) {
  std::string bytes;
  for (int shift = 0; shift < 64; shift += 8) bytes += static_cast<char>(sum >> shift);
  return bytes;
}

// The writer derives an object's item count from this and the reader checks the count against it,
// so both must count alike.
std::size_t numFieldsOf(const StoredObject& object) {
  std::size_t count = 0;
  for (const StoredPart& part : object.parts) count += part.fields.size();
  return count;
}

// Length of the well-formed UTF-8 sequence at the start of the text; 0 when there is none.
std::size_t sequenceLength(std::string_view text) {
  // Unsigned, because a plain char may be negative and would fail the comparisons below.
  const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };
  if (byte(0) < 0x80) return 1;
  const std::size_t length = byte(0) >= 0xF0 ? 4 : byte(0) >= 0xE0 ? 3 : 2;
  if (text.size() < length) return 0;
  // Keeps the payload bits of the first byte: five for length 2, four for 3, three for 4. For E2
  // 82 AC this gives 2, and the loop makes 0x82 and then 0x20AC of it.
  char32_t code = byte(0) & (0xFF >> (length + 1));
  for (std::size_t i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) return 0;
    code = code << 6 | (byte(i) & 0x3F);
  }
  // Indexed by length. A code below its entry was written with more bytes than it needs: C0 80
  // yields 0, which is less than 0x80. Surrogates and stray continuation bytes at the start are
  // refused as well.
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
    // After a bad byte only that one is skipped, so a good sequence right behind it survives.
    text.remove_prefix(std::max<std::size_t>(length, 1));
  }
  return out;
}

// Names compare by the address of their shared text, so this is cheap. The version counts too: the
// same class at another version is another shape.
bool haveSameShape(const StoredObject& a, const StoredObject& b) {
  const auto sameFields = [](const StoredPart& p, const StoredPart& q) {
    return p.version == q.version && p.className == q.className &&
           std::equal(p.fields.begin(), p.fields.end(), q.fields.begin(), q.fields.end(),
                      [](const StoredField& f, const StoredField& g) { return f.name == g.name; });
  };
  return a.className == b.className &&
         std::equal(a.parts.begin(), a.parts.end(), b.parts.begin(), b.parts.end(), sameFields);
}

}  // namespace

// -- Writing

StoredWriter::StoredWriter(ByteSink sink) : m_sink(std::move(sink)), m_checksum(emptyChecksum) {
  // Opens the outer array of three. Its third item is the value, which the caller supplies with
  // write or beginList.
  beginList(3);
  writeText(formatName);
  writeWhole(formatVersion);
}

void StoredWriter::write(const StoredValue& value) {
  if (const auto* whole = std::get_if<std::int64_t>(&value.data)) {
    writeWhole(*whole);
  } else if (const auto* real = std::get_if<double>(&value.data)) {
    writeReal(*real);
  } else if (const auto* text = std::get_if<std::string>(&value.data)) {
    // Valid text, the usual case, is written without building a repaired copy.
    writeText(isUtf8(*text) ? *text : asUtf8(*text));
  } else if (const auto* list = std::get_if<StoredValue::List>(&value.data)) {
    beginList(list->size());
    for (const StoredValue& item : *list) write(item);
  } else if (const auto* object = std::get_if<StoredObject>(&value.data)) {
    writeObject(*object);
  } else {
    bigEndian(cborNull, 1);
  }
  // Nested values pass here too, so a big tree leaves in pieces. A chunk can exceed the limit by
  // the length of a long text, since items are not split.
  if (m_bytes.size() >= chunkSize) flush();
}

void StoredWriter::beginList(std::size_t count) { head(cborArray, count); }

void StoredWriter::finish() {
  // Must come before the checksum is taken, because flush is what adds the last bytes to it. The
  // checksum goes straight to the sink and is not part of its own sum.
  flush();
  m_sink(checksumBytes(m_checksum));
}

void StoredWriter::flush() {
  m_checksum = continuedChecksum(m_checksum, m_bytes);
  m_sink(m_bytes);
  m_bytes.clear();
}

void StoredWriter::bigEndian(std::uint64_t number, int size) {
  // Highest byte first: 300 in two bytes becomes 01 2C.
  for (int i = size; i-- > 0;) m_bytes += static_cast<char>(number >> (8 * i));
}

void StoredWriter::head(int type, std::uint64_t count) {
  // Counts below 24 fit into the first byte; otherwise the code 0 to 3 stands for 1, 2, 4 or 8
  // bytes that follow. A text of 300 bytes gets code 1, so its head is 3 << 5 | 25, or 0x79, and
  // then 01 2C.
  const int sizeCode = count < 24 ? -1 : count <= 0xFF ? 0 : count <= 0xFFFF ? 1 : count <= 0xFFFFFFFF ? 2 : 3;
  m_bytes += static_cast<char>(type << 5 | (sizeCode < 0 ? static_cast<int>(count) : 24 + sizeCode));
  if (sizeCode >= 0) bigEndian(count, 1 << sizeCode);
}

void StoredWriter::writeText(const std::string& text) {
  head(cborText, text.size());
  m_bytes += text;
}

// A negative number n is stored as -1 - n, which is its complement: -500 becomes 499. This also
// works for the smallest number, which has no positive counterpart.
void StoredWriter::writeWhole(std::int64_t number) {
  if (number < 0)
    head(cborNegative, ~static_cast<std::uint64_t>(number));
  else
    head(cborPositive, static_cast<std::uint64_t>(number));
}

void StoredWriter::writeReal(double number) {
  // The clamp keeps the conversion within the range of float. Numbers that float holds exactly,
  // such as 0.5, take 5 bytes; 0.1, infinities and NaN fail the comparison and take 9.
  const auto narrow = static_cast<float>(std::clamp<double>(number, -1e38, 1e38));
  if (narrow == number) {
    bigEndian(cborFloat, 1);
    bigEndian(std::bit_cast<std::uint32_t>(narrow), 4);
  } else {
    bigEndian(cborDouble, 1);
    bigEndian(std::bit_cast<std::uint64_t>(number), 8);
  }
}

void StoredWriter::writeObject(const StoredObject& object) {
  // Two more than the fields, for the truth value and the shape. The values follow in one row,
  // without marks between the parts.
  beginList(2 + numFieldsOf(object));
  bigEndian(cborTrue, 1);
  writeShape(object);
  for (const StoredPart& part : object.parts)
    for (const StoredField& field : part.fields) write(field.value);
}

void StoredWriter::writeShape(const StoredObject& object) {
  // Value objects have no class name of their own; their last part tells them apart.
  const StoredName name = object.parts.empty() ? object.className : object.parts.back().className;
  // The key is the address of the shared text, which is the same for equal names. One class can
  // have several shapes, for example with different versions.
  std::vector<std::size_t>& candidates = m_shapesByClass[&name.text()];
  for (std::size_t number : candidates)
    if (haveSameShape(m_shapes[number], object)) return head(cborPositive, number);

  // The number is the index that the next line fills. The shape is listed before any field value
  // is written, so an object of the same shape inside this one can already refer to it.
  candidates.push_back(m_shapes.size());
  StoredObject& shape = m_shapes.emplace_back();
  shape.className = object.className;
  beginList(1 + object.parts.size());
  writeText(object.className.text());
  for (const StoredPart& part : object.parts) {
    // Only names and versions are remembered, so the list does not hold on to the values.
    shape.parts.push_back({part.className, part.version, {}});
    beginList(2 + part.fields.size());
    writeText(part.className.text());
    writeWhole(part.version);
    for (const StoredField& field : part.fields) {
      shape.parts.back().fields.push_back({field.name, {}});
      writeText(field.name.text());
    }
  }
}

// -- Reading

StoredReader::StoredReader(std::string_view bytes)
    : m_rest(bytes.substr(0, bytes.size() - std::min(bytes.size(), sizeof emptyChecksum))) {
  // Fewer than 8 bytes leave an empty content and a remainder too short to equal a checksum, so
  // they are refused here.
  if (checksumOf(m_rest) != bytes.substr(m_rest.size())) throwCorruptData("damaged or foreign bytes");
  // Each call consumes its item, so the order of the tests is the order in the bytes. Afterwards
  // the value itself is next.
  if (beginList() != 3 || readText() != formatName || readWhole() != formatVersion) throwCorruptData("another format");
}

StoredValue StoredReader::read() {
  StoredValue value;
  readValue(value, 0);
  return value;
}

std::size_t StoredReader::beginList() {
  const std::uint64_t count = head(cborArray);
  // Every item takes at least one byte, so a larger count cannot be true.
  if (count > m_rest.size()) throwCorruptData("a list longer than the bytes that remain");
  return count;
}

void StoredReader::finish() const {
  if (!m_rest.empty()) throwCorruptData("bytes after the end");
}

// The result points into the caller's bytes and is not a copy.
std::string_view StoredReader::take(std::uint64_t count) {
  if (count > m_rest.size()) throwCorruptData("the bytes end early");
  const std::string_view taken = m_rest.substr(0, count);
  m_rest.remove_prefix(count);
  return taken;
}

unsigned char StoredReader::peek() const {
  if (m_rest.empty()) throwCorruptData("the bytes end early");
  return static_cast<unsigned char>(m_rest.front());
}

std::uint64_t StoredReader::bigEndian(int size) {
  std::uint64_t number = 0;
  for (char c : take(static_cast<std::uint64_t>(size))) number = number << 8 | static_cast<unsigned char>(c);
  return number;
}

std::uint64_t StoredReader::head(int type) {
  const auto first = static_cast<int>(bigEndian(1));
  const int count = first & 31;
  // Low bits above 27 give no length in this format. Otherwise 24 to 27 mean 1, 2, 4 or 8 further
  // bytes: 0x79 has 25, so two bytes follow.
  if (first >> 5 != type || count > 27) throwCorruptData("a value of an unfit kind");
  return count < 24 ? static_cast<std::uint64_t>(count) : bigEndian(1 << (count - 24));
}

std::string StoredReader::readText() {
  const std::string_view text = take(head(cborText));
  if (!isUtf8(text)) throwCorruptData("a text that is not UTF-8");
  return std::string(text);
}

std::int64_t StoredReader::readWhole() {
  const bool isNegative = peek() >> 5 == cborNegative;
  const std::uint64_t number = head(isNegative ? cborNegative : cborPositive);
  // One test serves both signs, as the complement of a number up to the largest int64 is never
  // below the smallest: 499 gives -500.
  if (!std::in_range<std::int64_t>(number)) throwCorruptData("a whole number out of range");
  return static_cast<std::int64_t>(isNegative ? ~number : number);
}

StoredName StoredReader::readName() {
  const std::string name = readText();
  // Checked before StoredName is made, because its text is kept until the process ends.
  if (name.size() > maxNameLength) throwCorruptData("a name that is too long");
  return StoredName(std::string_view(name));
}

void StoredReader::readValue(StoredValue& value, int depth) {
  const unsigned char first = peek();
  if (first >> 5 == cborArray) {
    readListOrObject(value, depth);
  } else if (first >> 5 == cborText) {
    value.data = readText();
  } else if (first == cborNull) {
    // The value was made empty, which already means null.
    take(1);
  } else if (first == cborFloat) {
    take(1);
    value.data = static_cast<double>(std::bit_cast<float>(static_cast<std::uint32_t>(bigEndian(4))));
  } else if (first == cborDouble) {
    take(1);
    value.data = std::bit_cast<double>(bigEndian(8));
  } else {
    // Whatever is left must be a whole number; a truth value outside the start of an object fails
    // in head.
    value.data = readWhole();
  }
}

void StoredReader::readListOrObject(StoredValue& value, int depth) {
  if (depth > maxDepth) throwCorruptData("values that are nested too deeply");
  const std::size_t count = beginList();
  // The count is tested first, since after an empty list the next byte belongs to something else
  // or is missing.
  if (count == 0 || peek() != cborTrue) {
    constexpr std::size_t mostTakenOnTrust = 64;
    auto& list = value.data.emplace<StoredValue::List>();
    // An item in memory is much larger than its one byte may be in the content, so beyond 64 the
    // list grows only as items are really read.
    list.reserve(std::min(count, mostTakenOnTrust));
    while (list.size() < count) readValue(list.emplace_back(), depth + 1);
    return;
  }
  take(1);
  const StoredObject& shape = readShape();
  // Parts with 3 and 4 fields need a count of 9.
  if (count != 2 + numFieldsOf(shape)) throwCorruptData("an object with a wrong count of fields");
  // The shape is copied into the value before any field is read. Nested objects may add shapes,
  // which can move the list and leave the reference dangling.
  for (StoredPart& part : value.data.emplace<StoredObject>(shape).parts)
    for (StoredField& field : part.fields) readValue(field.value, depth + 1);
}

const StoredObject& StoredReader::readShape() {
  // Anything but an array is the number of a shape that was listed earlier.
  if (peek() >> 5 != cborArray) {
    const std::uint64_t number = head(cborPositive);
    if (number >= m_shapes.size()) throwCorruptData("an object of a class that is not listed");
    return m_shapes[number];
  }
  const std::size_t count = beginList();
  if (count == 0 || count > maxParts + 1) throwCorruptData("a class with a wrong count of parts");
  // Takes the next number, as in writeShape. No field values are read in this method, so the
  // reference stays valid until it returns.
  StoredObject& shape = m_shapes.emplace_back();
  shape.className = readName();
  shape.parts.resize(count - 1);
  for (StoredPart& part : shape.parts) {
    const std::size_t numItems = beginList();
    // The class name and the version come first, so a part without fields has two items.
    if (numItems < 2 || numItems > maxFields + 2) throwCorruptData("a part with a wrong count of fields");
    part.className = readName();
    const std::int64_t version = readWhole();
    if (!std::in_range<int>(version)) throwCorruptData("a part without a version");
    part.version = static_cast<int>(version);
    while (part.fields.size() < numItems - 2) part.fields.push_back({readName(), {}});
  }
  return shape;
}

// -- Whole values

std::string checksumOf(std::string_view content) { return checksumBytes(continuedChecksum(emptyChecksum, content)); }

std::string toBytes(const StoredValue& root) {
  std::string bytes;
  StoredWriter writer([&](std::string_view more) { bytes += more; });
  writer.write(root);
  // Without this the last chunk and the checksum would be missing from the result.
  writer.finish();
  return bytes;
}

StoredValue fromBytes(std::string_view bytes) {
  StoredReader reader(bytes);
  StoredValue root = reader.read();
  reader.finish();
  return root;
}
