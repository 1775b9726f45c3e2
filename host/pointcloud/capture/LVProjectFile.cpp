/*
 * Turns a project into lines of text and back, and compares the names and ids used in it. Save
 * builds the whole text in memory before it replaces the file, and Load parses the whole text into
 * a fresh project before it touches its own. Both directions go through the same two field lists,
 * so writer and reader cannot disagree about order. Parsing is strict: a missing, extra or
 * malformed field makes the whole file unreadable.
 */
#include "host/pointcloud/capture/LVProjectFile.h"

#include "host/platform/Files.h"
#include "host/pointcloud/cells/OlPointFile.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <charconv>
#include <string_view>
#include <type_traits>

namespace {

constexpr std::uint32_t c_version = 1;

// The fields of an entry, for writing and reading alike.
template <class Line, class Scan>
bool ScanFields(Line& line, Scan& scan) {
  // This order is the file format: moving or adding a field changes what existing files mean, so
  // it goes together with the version.
  return line(scan.id, scan.name, scan.path, scan.visible, scan.highlight, scan.origin[0], scan.origin[1],
              scan.origin[2]);
}
template <class Line, class Region>
bool RegionFields(Line& line, Region& region) {
  return line(region.id, region.name, region.red, region.green, region.blue, region.valid, region.visible, region.slot);
}

class LineWriter {
 public:
  LineWriter(std::string& text, std::string_view kind) : m_text(text) { m_text += kind; }

  template <class... Field>
  bool operator()(const Field&... fields) {
    // Stops at the first field that cannot be written and leaves a partial line in the text, which
    // is why Save gives up at once and writes nothing.
    return (Write(fields) && ...) && Append('\n', {});
  }

 private:
  bool Write(const WString& text) {
    return text.find_first_of(u"\t\r\n") == WString::npos && Append('\t', ToUtf8(text));
  }
  template <class Number>
  bool Write(Number number) {
    // The plus turns a bool into an int, so flags come out as "1" or "0", the two forms that the
    // reader takes.
    char digits[32];
    return Append('\t', {digits, std::to_chars(digits, std::end(digits), +number).ptr});
  }
  bool Append(char separator, std::string_view text) {
    (m_text += separator) += text;
    return true;
  }

  std::string& m_text;
};

class LineReader {
 public:
  explicit LineReader(std::string_view line) : m_rest(line) { kind = Take(); }

  std::string_view kind;

  template <class... Field>
  bool operator()(Field&... fields) {
    // True only if the fields and the line end together. For "LVP", a tab and "1", the constructor
    // takes "LVP" and one field takes "1"; a second field would find the line ended, and no field
    // at all would leave it unended.
    return ((!m_hasEnded && Read(Take(), fields)) && ...) && m_hasEnded;
  }

 private:
  std::string_view Take() {
    const std::string_view field = m_rest.substr(0, m_rest.find('\t'));
    // Without a tab the field is all that is left. The flag tells an empty last field, which
    // counts, from no field at all.
    m_hasEnded = field.size() == m_rest.size();
    if (!m_hasEnded) m_rest.remove_prefix(field.size() + 1);
    return field;
  }
  static bool Read(std::string_view field, WString& text) {
    text = FromUtf8(field);
    return true;
  }
  static bool Read(std::string_view field, bool& flag) {
    flag = field == "1";
    return flag || field == "0";
  }
  template <class Number>
  static bool Read(std::string_view field, Number& number) {
    // The number has to fill the field, so an empty one or "12x" fails, as does 256 for a colour
    // of eight bits.
    const auto [end, error] = std::from_chars(field.data(), field.data() + field.size(), number);
    return error == std::errc() && end == field.data() + field.size();
  }

  std::string_view m_rest;
  bool m_hasEnded = false;
};

// False at the end, and for a line that was cut short.
bool TakeLine(std::string_view& text, std::string_view& line) {
  const std::size_t end = text.find('\n');
  if (end == text.npos) return false;
  line = text.substr(0, end);
  if (line.ends_with('\r')) line.remove_suffix(1);
  text.remove_prefix(end + 1);
  return true;
}

std::int32_t Parse(std::string_view text, LVProjectFile& project) {
  std::string_view line;
  std::uint32_t version = 0;
  if (!TakeLine(text, line)) return OlOpenCode::Unreadable;
  if (LineReader head(line); head.kind != "LVP" || !head(version) || version == 0) return OlOpenCode::Unreadable;
  if (version > c_version) return OlOpenCode::NewerProject;

  while (TakeLine(text, line)) {
    LineReader entry(line);
    // An entry is appended before its fields are read, so a failure leaves a half-filled one
    // behind; Load then drops the whole project. Blank lines pass, unknown kinds do not.
    const bool isRead = entry.kind == "scan"     ? ScanFields(entry, project.scans.emplace_back())
                        : entry.kind == "region" ? RegionFields(entry, project.regions.emplace_back())
                                                 : line.empty();
    if (!isRead) return OlOpenCode::Unreadable;
  }
  // What is left over is a last line without its line end, the sign of a file that was cut short.
  return text.empty() ? OlOpenCode::Opened : OlOpenCode::Unreadable;
}

}  // namespace

WString LVIdOf(const UTxGUID& guid) {
  WString text = guid.ToText();
  std::ranges::replace(text, u'-', u'_');
  return text;
}

bool LVIsSameName(UTxLiteralStr a, UTxLiteralStr b) {
  // Folds only A to Z; other letters have to match exactly.
  const auto lower = [](char16_t c) { return c >= u'A' && c <= u'Z' ? c - u'A' + u'a' : c; };
  return std::ranges::equal(a, b, {}, lower, lower);
}

bool LVProjectFile::IsProjectPath(const WString& path) { return LVIsSameName(UTxPath(path).Extension(), u".LVP"); }

bool LVProjectFile::Save(const WString& path) const {
  std::string text;
  LineWriter(text, "LVP")(c_version);
  for (const LVScanInfo& scan : scans)
    if (LineWriter line(text, "scan"); !ScanFields(line, scan)) return false;
  for (const LVRegionInfo& region : regions)
    if (LineWriter line(text, "region"); !RegionFields(line, region)) return false;
  return ReplaceFile(path, {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

std::int32_t LVProjectFile::Load(const WString& path) {
  constexpr std::uint64_t c_longest = 1 << 26;  // of hundreds of thousands of scans: anything longer is no project
  HostFile file;
  if (!file.Open(path) || file.Size() > c_longest) return OlOpenCode::Unreadable;
  std::string text(file.Size(), '\0');
  text.resize(file.Read(text.data(), static_cast<std::uint32_t>(text.size())));

  LVProjectFile project;
  // Parsed into a local project, so that a failed load leaves this one as it was.
  const std::int32_t code = Parse(text, project);
  if (code == OlOpenCode::Opened) *this = std::move(project);
  return code;
}
