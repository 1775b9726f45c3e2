#pragma once

#include <string>

struct stat;

// Lets those into a new file, empty so far, who may open the one that it is about to replace, and nobody else: by
// owner, group, mode and access list. An owner or group to whom the user may not give the file stay in its list by
// name; a file without a list gets none.
void TakeRights(int file, const std::string& oldPath, const struct stat& old);
