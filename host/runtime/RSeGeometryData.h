#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/geometry/OlGePlane.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/runtime/RSeStream.h"

class RSeMetaContext;

template <>
inline constexpr bool RSeIsPlainData<OlGePoint2d> = true;
template <>
inline constexpr bool RSeIsPlainData<OlGePoint3d> = true;
template <>
inline constexpr bool RSeIsPlainData<OlGeVector3d> = true;
template <>
inline constexpr bool RSeIsPlainData<OlGeMatrix3d> = true;  // sixteen doubles, row by row
template <>
inline constexpr bool RSeIsPlainData<BBox> = true;  // minimum, maximum
template <>
inline constexpr bool RSeIsPlainData<OlGePlane> = true;  // origin, normal

// How geometry is stored; loading mirrors saving, and doubles round-trip exactly.
template <class T>
requires RSeIsPlainData<T>
void RSeSaveData(const T& value, RSeStream& stream) { stream.Write(value); }
template <class T>
requires RSeIsPlainData<T>
void RSeLoadData(T& value, RSeStream& stream) { stream.Read(value); }
template <class T>
void RSeCloneData(const T& source, T& target) {
  target = source;
}

// A curve behind its type number, null as number 0; an unknown number throws. The caller owns what is loaded.
void SaveOlGeCurve3dObject(const OlGeCurve3d* curve, RSeStream& stream);
OlGeCurve3d* LoadOlGeCurve3dObject(RSeStream& stream, RSeSegment* segment);

inline void RSeLoadData(OlGeExternalCurve3d&, RSeStream&) {}  // nothing of it is stored
inline void RSePostRestoreData(OlGeExternalCurve3d*, RSeMetaContext&) {}
