#include "host/platform/FileRights.h"

#include <linux/limits.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cstdint>
#include <map>
#include <vector>

namespace {

constexpr const char* c_attribute = "system.posix_acl_access";

// What each may do (R_OK, W_OK, X_OK), by kind and number, in the order that the system wants.
using AccessList = std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t>;

constexpr auto c_noNumber = static_cast<std::uint32_t>(ACL_UNDEFINED_ID);
constexpr AccessList::key_type c_owner(ACL_USER_OBJ, c_noNumber), c_group(ACL_GROUP_OBJ, c_noNumber),
    c_mask(ACL_MASK, c_noNumber), c_others(ACL_OTHER, c_noNumber);

// Stored are a version, and two words for each: kind and rights, and the number.
AccessList ListOf(const std::string& path, mode_t mode) {
  std::vector<std::uint32_t> stored(XATTR_SIZE_MAX / sizeof(std::uint32_t));
  const ssize_t size = lgetxattr(path.c_str(), c_attribute, stored.data(), XATTR_SIZE_MAX);
  if (size <= 0) return {{c_owner, mode >> 6 & 7}, {c_group, mode >> 3 & 7}, {c_others, mode & 7}};
  stored.resize(static_cast<std::size_t>(size) / sizeof stored[0]);
  AccessList list;
  for (std::size_t i = 1; i + 1 < stored.size(); i += 2) list[{stored[i] & 0xffff, stored[i + 1]}] = stored[i] >> 16;
  return list;
}

// The mask of a list limits all but the owner and others, who would come under it when they get a name.
void LiftMask(AccessList& list) {
  const auto mask = list.find(c_mask);
  if (mask == list.end()) return;
  for (auto& [who, rights] : list)
    if (who != c_owner && who != c_others) rights &= mask->second;
  mask->second |= list[c_owner] | list[c_others];
}

void Give(int file, AccessList list) {
  std::vector<std::uint32_t> stored{POSIX_ACL_XATTR_VERSION};
  for (const auto& [who, rights] : list) stored.insert(stored.end(), {who.first | rights << 16, who.second});
  if (fsetxattr(file, c_attribute, stored.data(), stored.size() * sizeof stored[0], 0) == 0) return;
  LiftMask(list);  // the file system keeps no lists, so the mode has to do
  fchmod(file, list[c_owner] << 6 | list[c_group] << 3 | list[c_others]);
}

std::uint32_t OwnRights(const std::string& path) {
  std::uint32_t rights = 0;
  for (const int right : {R_OK, W_OK, X_OK})
    if (access(path.c_str(), right) == 0) rights |= static_cast<std::uint32_t>(right);
  return rights;
}

// Of members of a group that the list may not name. They came as others then, but some may be in another group too,
// which kept them out.
std::uint32_t RightsOf(const AccessList& list, gid_t group) {
  if (const auto named = list.find({ACL_GROUP, group}); named != list.end()) return named->second;
  std::uint32_t rights = list.at(c_others);
  for (const auto& [who, given] : list)
    if (who == c_group || who.first == ACL_GROUP) rights &= given;
  return rights;
}

}  // namespace

void TakeRights(int file, const std::string& oldPath, const struct stat& old) {
  [[maybe_unused]] const bool isGiven =
      fchown(file, old.st_uid, old.st_gid) == 0 || fchown(file, static_cast<uid_t>(-1), old.st_gid) == 0;
  struct stat now = old;
  fstat(file, &now);

  AccessList list = ListOf(oldPath, old.st_mode);
  const bool hasNames = list.contains(c_mask);
  if (now.st_uid != old.st_uid || now.st_gid != old.st_gid) LiftMask(list);
  if (now.st_uid != old.st_uid) {
    if (hasNames) list[{ACL_USER, old.st_uid}] = list[c_owner];
    list[c_owner] = OwnRights(oldPath);
  }
  if (now.st_gid != old.st_gid) {
    const std::uint32_t rights = RightsOf(list, now.st_gid);
    if (hasNames) list[{ACL_GROUP, old.st_gid}] |= list[c_group];  // it may have had a name besides
    else list[c_others] = rights;                                  // its members are among them now
    list[c_group] = rights;
  }
  Give(file, std::move(list));
}
