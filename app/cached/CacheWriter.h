#pragma once

#include "host/cachedgraphics/CGxCacheFile.h"

class Assembly;
class UFRxDocument;

// Structure, graphics and metadata of an assembly whose records are up to date and whose sub-assemblies are in memory.
// A part that is not is taken from the former cache, if that shows the same state of it; else it is loaded.
CGx::CacheFile MakeCache(const Assembly& assembly, UFRxDocument& record, const CGx::CacheFile& former);
