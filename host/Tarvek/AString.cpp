#include "Tarvek/AString.h"

#include <cstdio>
#include <cstring>
#include <cwctype>

#include <locale.h>

#include "Tarvek/DebugLog.h"
#include "Tarvek/TextTable.h"

namespace {

void appendUtf8(std::string& out, char32_t c) {
  if (c < 0x80) {
    out += static_cast<char>(c);
  } else if (c < 0x800) {
    out += static_cast<char>(0xC0 | c >> 6);
    out += static_cast<char>(0x80 | (c & 0x3F));
  } else if (c < 0x10000) {
    out += static_cast<char>(0xE0 | c >> 12);
    out += static_cast<char>(0x80 | (c >> 6 & 0x3F));
    out += static_cast<char>(0x80 | (c & 0x3F));
  } else {
    out += static_cast<char>(0xF0 | c >> 18);
    out += static_cast<char>(0x80 | (c >> 12 & 0x3F));
    out += static_cast<char>(0x80 | (c >> 6 & 0x3F));
    out += static_cast<char>(0x80 | (c & 0x3F));
  }
}

std::string toUtf8(const wchar_t* text) {
  std::string out;
  for (; text && *text; ++text) appendUtf8(out, static_cast<char32_t>(*text));
  return out;
}

// Reads one code point and moves on; a stray byte is taken as it is.
char32_t nextCodePoint(const std::string& text, std::size_t& at) {
  const auto lead = static_cast<unsigned char>(text[at++]);
  const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC0 ? 1 : 0;
  if (!more || at + static_cast<std::size_t>(more) > text.size()) return lead;
  char32_t c = lead & (0x3F >> more);
  for (int i = 0; i < more; ++i) c = c << 6 | (static_cast<unsigned char>(text[at++]) & 0x3F);
  return c;
}

std::string folded(const std::string& text) {
  static const locale_t utf8 = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  std::string out;
  for (std::size_t at = 0; at < text.size();) {
    const char32_t c = nextCodePoint(text, at);
    appendUtf8(out, utf8 ? static_cast<char32_t>(towlower_l(static_cast<wint_t>(c), utf8)) : c);
  }
  return out;
}

using detail::FormatValue;

// One value under one code. `flags` holds width and precision as written.
std::string rendered(const std::string& flags, char code, const FormatValue& value) {
  char buffer[512];
  const bool real = value.kind == FormatValue::Kind::Real;
  switch (code) {
    case 's':
      if (value.kind == FormatValue::Kind::Text) return value.text;
      return real ? rendered("", 'g', value) : std::to_string(value.whole);
    case 'd':
    case 'x': {
      const long long whole = real ? static_cast<long long>(value.real) : value.whole;
      const std::string format = "%" + flags + "ll" + code;
      std::snprintf(buffer, sizeof buffer, format.c_str(), whole);
      return buffer;
    }
    default: {
      const std::string format = "%" + flags + code;
      std::snprintf(buffer, sizeof buffer, format.c_str(), real ? value.real : static_cast<double>(value.whole));
      return buffer;
    }
  }
}

}  // namespace

detail::FormatValue::FormatValue(const AString& value) : kind(Kind::Text), text(value.utf8()) {}
detail::FormatValue::FormatValue(const wchar_t* value) : kind(Kind::Text), text(toUtf8(value)) {}

AString::AString(const wchar_t* text) : m_text(toUtf8(text)) {}

AString AString::trimmed() const {
  const char* blanks = " \t\r\n";
  const auto first = m_text.find_first_not_of(blanks);
  if (first == std::string::npos) return {};
  return AString(m_text.substr(first, m_text.find_last_not_of(blanks) - first + 1));
}

int AString::compareNoCase(const AString& other) const { return folded(m_text).compare(folded(other.m_text)); }

AString AString::formatValues(const AString& format, const std::vector<FormatValue>& values) {
  const std::string& text = format.m_text;
  std::string out;
  std::size_t used = 0;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (text[at] != '%' || at + 1 == text.size()) {
      out += text[at];
      continue;
    }
    if (text[++at] == '%') {
      out += '%';
      continue;
    }
    const std::size_t flagsEnd = std::min(text.find_first_not_of("0123456789.+-", at), text.size());
    const std::string flags = text.substr(at, flagsEnd - at);
    at = flagsEnd;
    for (const char* size : {"I64", "h", "l"})
      if (text.compare(at, std::string_view(size).size(), size) == 0) at += std::string_view(size).size();
    if (at >= text.size() || !std::strchr("sdxfg", text[at])) {
      dbgWarn(__FILE__, __LINE__, "Unknown format code.");
      continue;
    }
    if (used < values.size())
      out += rendered(flags, text[at], values[used]);
    else
      dbgWarn(__FILE__, __LINE__, "A value is missing for a format code.");
    ++used;
  }
  if (used < values.size()) dbgWarn(__FILE__, __LINE__, "Surplus values for a format text.");
  return AString(std::move(out));
}

AString AString::formatResValues(const ResourceId& resource, const std::vector<FormatValue>& values) {
  AString text;
  text.loadString(resource);
  if (text.m_text.find('%') != std::string::npos) return formatValues(text, values);
  for (const FormatValue& value : values) text += AString(" ") + AString(rendered("", 's', value));
  return text;
}

bool AString::loadString(const ResourceId& resource) {
  const TextTable::Entry* entry = TextTable::find(resource.name);
  m_text = entry ? entry->text : resource.name;
  return !m_text.empty();
}
