#pragma once

#include "host/utility/UTxGUID.h"

// The identifiers by which services are found.
inline constexpr UTxGUID UTxGuidForIFxDocument = UTxGUID::FromName(u"IFxDocument");
inline constexpr UTxGUID UTxGuidForIFxDocumentData = UTxGUID::FromName(u"IFxDocumentData");
inline constexpr UTxGUID UTxGuidForIFxSegments = UTxGUID::FromName(u"IFxSegments");
inline constexpr UTxGUID UTxGuidForIFxStyles = UTxGUID::FromName(u"IFxStyles");
inline constexpr UTxGUID UTxGuidForIFxComponent = UTxGUID::FromName(u"IFxComponent");
inline constexpr UTxGUID UTxGuidForIFxAttribHost = UTxGUID::FromName(u"IFxAttribHost");
inline constexpr UTxGUID UTxGuidForIFxAnalysisUtil = UTxGUID::FromName(u"IFxAnalysisUtil");
inline constexpr UTxGUID UTxGuidForIFxAssembly = UTxGUID::FromName(u"IFxAssembly");
inline constexpr UTxGUID UTxGuidForIFxLevelsOfDetail = UTxGUID::FromName(u"IFxLevelsOfDetail");
inline constexpr UTxGUID UTxGuidForIFxStandardUtil = UTxGUID::FromName(u"IFxStandardUtil");
inline constexpr UTxGUID UTxGuidForIFxDrawingOptions = UTxGUID::FromName(u"IFxDrawingOptions");
inline constexpr UTxGUID UTxGuidForIFx3daUtils = UTxGUID::FromName(u"IFx3daUtils");
inline constexpr UTxGUID UTxGuidForIFxObjectNameKey = UTxGUID::FromName(u"IFxObjectNameKey");
inline constexpr UTxGUID UTxGuidForIFxMeshContext = UTxGUID::FromName(u"IFxMeshContext");
inline constexpr UTxGUID UTxGuidForIFxAssemblyUtil = UTxGUID::FromName(u"IFxAssemblyUtil");
inline constexpr UTxGUID UTxGuidForIFxAssemblyDesignViewUtil = UTxGUID::FromName(u"IFxAssemblyDesignViewUtil");
inline constexpr UTxGUID UTxGuidForIFxAssemblyPathUtil = UTxGUID::FromName(u"IFxAssemblyPathUtil");
inline constexpr UTxGUID UTxGuidForIFxNGxCmdUtil = UTxGUID::FromName(u"IFxNGxCmdUtil");
inline constexpr UTxGUID UTxGuidForIFxComponentInstanceUtil = UTxGUID::FromName(u"IFxComponentInstanceUtil");
inline constexpr UTxGUID UTxGuidForIFxMeshUtil = UTxGUID::FromName(u"IFxMeshUtil");
inline constexpr UTxGUID UTxGuidForIFxTSplineUtil = UTxGUID::FromName(u"IFxTSplineUtil");
inline constexpr UTxGUID UTxGuidForIFxBodyManagerUtil = UTxGUID::FromName(u"IFxBodyManagerUtil");
inline constexpr UTxGUID UTxGuidForIFxXLayerUtil = UTxGUID::FromName(u"IFxXLayerUtil");
inline constexpr UTxGUID UTxGuidForIFxPlotUtil = UTxGUID::FromName(u"IFxPlotUtil");
inline constexpr UTxGUID UTxGuidForIFxDrawUtil = UTxGUID::FromName(u"IFxDrawUtil");
inline constexpr UTxGUID UTxGuidForIFxDrawingAnnoUtil = UTxGUID::FromName(u"IFxDrawingAnnoUtil");
inline constexpr UTxGUID UTxGuidForIFxDLx1999MigrateUtil = UTxGUID::FromName(u"IFxDLx1999MigrateUtil");
inline constexpr UTxGUID UTxGuidForIFxFWOlInterop = UTxGUID::FromName(u"IFxFWOlInterop");
inline constexpr UTxGUID UTxGuidForIFxRemoveZSKDataFromGraphicsSegmentUtil =
    UTxGUID::FromName(u"IFxRemoveZSKDataFromGraphicsSegmentUtil");
inline constexpr UTxGUID UTxGuidForIFxPreventPaintingUtil = UTxGUID::FromName(u"IFxPreventPaintingUtil");
