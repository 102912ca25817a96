#pragma once
#include <string_view>

#include "Tarvek/StoredObject.h"

// Bytes of a stored tree: CBOR, with the names of classes and fields written once in a table in front, and a checksum
// of 8 bytes at the end.
std::string toBytes(const StoredValue& root);

// Throws CorruptDataException for anything but whole, undamaged bytes of toBytes. Memory follows the real length of the
// bytes, never a count that they claim.
StoredValue fromBytes(std::string_view bytes);

// The checksum of what stands before it, as its bytes.
std::string checksumOf(std::string_view content);
