#pragma once
#include <string_view>
#include <unordered_map>

#include "Tarvek/Files.h"
#include "Tarvek/StoredObject.h"

// The bytes of one stored value: CBOR, with the names of a class and its fields written where it first occurs, and a
// checksum of 8 bytes at the end. Lists can be written and read item by item, so that a large value never exists as a
// whole.

class StoredWriter {
 public:
  explicit StoredWriter(ByteSink sink);

  void write(const StoredValue& value);
  void beginList(std::size_t count);  // its items follow
  void finish();                      // after the one value

 private:
  void flush();
  void head(int type, std::uint64_t count);
  void bigEndian(std::uint64_t number, int size);
  void writeText(const std::string& text);
  void writeWhole(std::int64_t number);
  void writeReal(double number);
  void writeObject(const StoredObject& object);
  void writeShape(const StoredObject& object);

  ByteSink m_sink;
  std::string m_bytes;  // not yet handed on
  std::uint64_t m_checksum;
  std::vector<StoredObject> m_shapes;  // objects without their values
  std::unordered_map<const std::string*, std::vector<std::size_t>> m_shapesByClass;
};

// Throws CorruptDataException for anything but whole, undamaged bytes of a writer. Memory follows the real length of
// the bytes, never a count that they claim.
class StoredReader {
 public:
  explicit StoredReader(std::string_view bytes);  // which must outlive the reader

  StoredValue read();
  std::size_t beginList();  // the number of its items
  void finish() const;      // after the one value

 private:
  std::string_view take(std::uint64_t count);
  unsigned char peek() const;
  std::uint64_t bigEndian(int size);
  std::uint64_t head(int type);
  std::string readText();
  std::int64_t readWhole();
  StoredName readName();
  void readValue(StoredValue& value, int depth);
  void readListOrObject(StoredValue& value, int depth);
  const StoredObject& readShape();

  std::string_view m_rest;
  std::vector<StoredObject> m_shapes;
};

std::string toBytes(const StoredValue& root);
StoredValue fromBytes(std::string_view bytes);

// The checksum of what stands before it, as its bytes.
std::string checksumOf(std::string_view content);
