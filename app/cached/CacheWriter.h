#pragma once

#include "host/cachedgraphics/CGxCacheFile.h"

class Assembly;
class UFRxDocument;

// The stamp of a state that no file has. A document with it is read when the cache is next used, if it is there then.
inline constexpr std::uint64_t c_stampOfUnsaved = ~std::uint64_t{0};

// Structure, graphics and metadata of an assembly whose records are up to date and whose sub-assemblies are in memory.
// A part that is not is taken from the former cache, if that shows the same state of it; else it is loaded. What cannot
// be loaded goes on showing as the former cache has it.
CGx::CacheFile MakeCache(const Assembly& assembly, UFRxDocument& record, const CGx::CacheFile& former);
