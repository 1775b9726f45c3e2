/*
 * Small helpers for files, paths, keys and messages. Alerts and pressed keys go through the one
 * shared UTxState, and paths are handled as text without a look at the disk, except where
 * existence is asked.
 */
#include "host/utility/UTx.h"

#include "host/utility/UTxState.h"

#include <algorithm>
#include <filesystem>

bool UTx::DoesFileExist(const WString& path) {
  std::error_code error;
  // With the error code a failed query answers false instead of throwing.
  return std::filesystem::exists(ToNativePath(path), error);
}

HINSTANCE UTx::GetFacilityHInst(std::int32_t) {
  static int pictures;
  return &pictures;
}

void UTx::BugAlertBox(const WString& text, bool, const WString& more) {
  UTxState::Get().bugAlerts.push_back(text + more);
}

bool UTxSharedUtil::IsKeyPressed(std::int32_t key) { return UTxState::Get().pressedKeys.contains(key); }

UTxPath::UTxPath(const WString& path, std::int32_t) : m_path(path) {}

// Without a separator npos + 1 wraps to 0, and the whole path is the name.
WString UTxPath::FileName(const WString& path) { return path.substr(path.find_last_of(u"\\/") + 1); }

WString UTxPath::Extension() const {
  // Only the name is searched, so the dot in "a.b/c" does not count.
  const WString name = FileName(m_path);
  const std::size_t dot = name.rfind(u'.');
  return dot == WString::npos ? WString() : name.substr(dot);
}

std::string ToNativePath(const WString& path) {
  std::string native = ToUtf8(path);
  std::replace(native.begin(), native.end(), '\\', '/');
  return native;
}

WString UTxLoadMessage(std::uint32_t id) { return Format(u"Message %08x", id); }
