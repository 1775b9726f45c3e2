#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/geometry/OlGePoint3d.h"
#include "host/graphics/targets/GRxDrawCodes.h"
#include "host/graphics/values/GRxColor.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <span>

class GRxCamera;
class GRxCurveCache;
class GRxDevice;
class GRxGeometryResource;
class GRxGraphicsFactory;
class GRxImage;
class GRxLineStyle;
class GRxLogicalContext;
class GRxMarkerStyle;
class GRxMaterial;
class GRxOffScreen;
class GRxPointCloudDrawParameters;
class GRxTextStyle;
class GRxWorldCamera;
class OlGeCurve3d;
class OlGePlane;
struct CRect;
struct GRxChangeData;
struct GRxLight;

// Where every node draws. Owned by its device or maker; nodes reach it through the graphics context, filters wrap it
// (GRxDrawTargetSurrogate). Any draw target, device, image, marker style or geometry resource may be null wherever one
// is passed or answered. One thread draws at a time.
//
// Device coordinates are pixels, y down. A device point has depth 1.0 at the near limit and 0.0 at the far one; a depth
// range runs the other way, 0.0 nearest. World space is where the modeling matrix leads to.
class GRxDrawTarget {
 public:
  // Arrays belong to the caller and are read during the call only. What may be left out is passed empty.
  using Points = std::span<const GRxPoint3f>;
  using Indices = std::span<const std::uint32_t>;
  using Normals = std::span<const GRxVector3f>;
  using Colors = std::span<const GRxColor>;  // one a point, or one a triangle or segment
  using TexCoords = std::span<const GRxTexCoord2>;

  GRxDrawTarget() = default;
  GRxDrawTarget(const GRxDrawTarget&) = delete;
  GRxDrawTarget& operator=(const GRxDrawTarget&) = delete;
  virtual ~GRxDrawTarget() = default;

  // --- State -------------------------------------------------------------------------------------------------------
  // Push saves all state below, whatever the masks (GRxState) name; Pop restores it and drops the logical contexts
  // applied since. They nest strictly; prefer GRxPushedState. The pointer is null or points to a 0.
  virtual void Push(std::uint32_t mask, std::uint32_t mask2 = 0) = 0;
  virtual void Pop(std::int32_t* = nullptr) = 0;

  virtual void SetCamera(const GRxCamera& camera) = 0;
  virtual const GRxWorldCamera& GetCamera() = 0;
  virtual void SetModelingMatrix(const OlGeMatrix3d& matrix) = 0;
  virtual OlGeMatrix3d GetModelingMatrix() = 0;       // what was last set on this same target
  virtual void SetViewport(const CRect& pixels) = 0;  // nothing is drawn outside
  virtual CRect GetViewport() = 0;
  virtual void SetLineStyle(const GRxLineStyle& style) = 0;
  virtual GRxLineStyle GetLineStyle() = 0;
  virtual void SetColor(const GRxColor& color) = 0;  // the later of colour and material counts
  virtual GRxColor GetColor() = 0;
  virtual void SetMaterial(const GRxMaterial& material) = 0;
  virtual void SetFaceCulling(std::int32_t mode) = 0;  // GRxCulling

  virtual void EnableDepthTest(bool on) = 0;  // off: everything passes and no depth is written
  virtual bool IsDepthTestEnabled() = 0;
  virtual void EnableDepthModify(bool on) = 0;
  virtual void SetDepthFunction(std::int32_t function) = 0;         // GRxDepthFunction
  virtual void SetDepthPriority(std::int32_t priority) = 0;         // higher is nearer
  virtual void SetDepthRange(double nearest, double farthest) = 0;  // the band of 0..1 to draw in

  virtual void SetMarkerStyle(GRxMarkerStyle* style) = 0;  // null: the built-in markers
  virtual void SetDrawTo(std::int32_t mode) = 0;           // GRxDrawTo
  virtual std::int32_t GetDrawTo() = 0;

  virtual void EnableTexture(bool on, GRxImage* image, bool) = 0;
  virtual void EnableTexture(std::int32_t unit, bool on, GRxImage* image) = 0;  // unit -1: all, for environments
  virtual std::int32_t GetTextureSlot() = 0;                                    // -1: none
  virtual void SetTextureMatrix(const OlGeMatrix3d& matrix) = 0;
  virtual void SetTextureCoordinateSet(std::int32_t set) = 0;  // which set meshes shall pass
  virtual std::int32_t GetTextureCoordinateSet() = 0;

  // Whoever sets a material that is not opaque enables transparency; filters ask for it here.
  virtual void EnableTransparency(bool on) = 0;
  virtual bool IsTransparencyEnabled() = 0;
  virtual std::int32_t GetTransparencyType() = 0;  // GRxTransparency
  virtual void SetBlendedTransparency(std::int32_t source, std::int32_t destination) = 0;

  virtual void EnableClipping(bool on) = 0;
  virtual bool IsClippingEnabled() = 0;
  virtual void SetClipRegion(const CRect& pixels) = 0;
  virtual CRect GetClipRegion() = 0;

  virtual void EnableLighting(bool on) = 0;
  virtual void AddLight(const GRxLight& light) = 0;
  virtual std::int32_t GetActiveLights() = 0;

  // Planes in world space. A group cuts away what lies on the negative side of any of its planes, with `all` only what
  // lies on the negative side of every one.
  virtual void AddSlicingPlanes(std::span<const OlGePlane> planes, bool all = false) = 0;
  virtual std::int32_t GetActiveSlicingPlanes() = 0;

  // --- Logical contexts: what is being drawn (GRxLogicalContext.h) ---------------------------------------------------
  // A context may die right after the call, and another one of the same kind and name may be unapplied.
  virtual void ApplyLogicalContext(GRxLogicalContext* context) = 0;
  virtual void UnApplyLogicalContext(GRxLogicalContext* context) = 0;
  void ApplyLogicalContext(std::int32_t code);

  // --- Render lists --------------------------------------------------------------------------------------------------
  // While a list is open, what is drawn goes into it with its state, not to the screen. Answers the list's id; 0 or
  // less refuses: then draw nothing and do not end it. Lists may nest; each is a list of its own.
  virtual std::int32_t BeginList() = 0;
  virtual void EndList() = 0;

  // Draws a list again: camera, viewport, clipping, slicing planes, lights and draw-to mode are those of the moment
  // unless the list itself set them, everything else is as recorded. An unknown id draws nothing.
  virtual void DrawList(std::int32_t id) = 0;
  // The same with everything in it moved, in world space.
  virtual void DrawMovedList(std::int32_t id, const OlGeMatrix3d& movement) = 0;
  virtual void DeleteList(std::int32_t id) = 0;

  virtual void ApplyRealizationList(GRxChangeData& changes) = 0;
  virtual bool SecondDrawIn3QSlice() = 0;
  virtual bool StencilDrawIn1QSlice() = 0;

  // --- Drawing -------------------------------------------------------------------------------------------------------
  // Scene items draw meshes with DrawIndexedMesh, polylines with DrawLineStrip and loose lines with DrawLineSet:
  // filters look at exactly these. What a geometry resource holds is shared by render lists, everything else is copied.
  // An index beyond the points drops its triangle or segment. Round faces without normals may hide lines on them.
  virtual void DrawIndexedMesh(Points points, Indices triangles, Normals normals = {}, Colors colors = {},
                               TexCoords texCoords = {}, std::int32_t = 0, std::int32_t = -1,
                               GRxGeometryResource* resource = nullptr) = 0;
  virtual void DrawTriMesh(Points points, Indices triangles, Normals normals = {}, Colors colors = {},
                           TexCoords texCoords = {}, std::int32_t = 0, std::int32_t = -1,
                           GRxGeometryResource* resource = nullptr) = 0;
  virtual void DrawLineSet(Points points, Indices segments, Normals normals = {}, Colors colors = {},
                           TexCoords texCoords = {}, std::int32_t = 0, std::int32_t = -1,
                           GRxGeometryResource* resource = nullptr) = 0;
  virtual void DrawLineMesh(Points points, Indices segments, Normals normals = {}, Colors colors = {},
                            TexCoords texCoords = {}, std::int32_t = 0, std::int32_t = -1,
                            GRxGeometryResource* resource = nullptr) = 0;
  virtual void DrawLineStrip(Points points, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                             Indices indices = {}, GRxGeometryResource* resource = nullptr) = 0;
  void DrawLineStrip(std::span<const OlGePoint3d> points);
  virtual void DrawLine(const OlGePoint3d& from, const OlGePoint3d& to) = 0;

  virtual void DrawTriFan(Points points, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                          Indices indices = {}, GRxGeometryResource* resource = nullptr) = 0;
  virtual void DrawTriangles(std::span<const OlGePoint3d> points, Normals normals = {}, Colors colors = {},
                             TexCoords texCoords = {}, GRxGeometryResource* resource = nullptr) = 0;  // never culled

  virtual void DrawCurve(const OlGeCurve3d* curve, double width = 0.0, GRxGeometryResource* resource = nullptr) = 0;
  virtual void DrawCurve(const GRxCurveCache& curve, GRxGeometryResource* resource = nullptr) = 0;

  // A picture of the marker style, its lower-left pixel on the point; without a style a symbol (GRxMarker).
  virtual void DrawMarker2D(const OlGePoint3d& point, std::int32_t image, float scale = 1.0f, bool = false) = 0;
  virtual void DrawMarker3D(const OlGePoint3d& point, std::int32_t image, float scale = 1.0f, bool = false) = 0;
  virtual void DrawPoints(Points points, Colors colors = {}) = 0;
  virtual void DrawText(const OlGePoint3d& origin, const OlGeVector3d& direction, const OlGeVector3d& up,
                        const WString& text, const GRxTextStyle& style) = 0;

  // Records of 16 bytes: float x, y, z and a colour 0xAARRGGBB. Each shows as a square as wide as a line.
  virtual void DrawRawPointCloudBuffer(const void* records, std::uint32_t count, bool full) = 0;
  virtual void DrawPointCloudZ7(GRxPointCloudDrawParameters& parameters) = 0;

  // --- Mapping -------------------------------------------------------------------------------------------------------
  virtual OlGePoint3d WorldToDevice3d(const OlGePoint3d& world) = 0;  // z is the depth
  OlGePoint2d WorldToDevice(const OlGePoint3d& world);
  OlGePoint2d WorldToDevice(const OlGePoint3d& world, double& depth);
  virtual OlGePoint3d DeviceToWorld(const OlGePoint2d& device, double depth) = 0;
  virtual OlGePoint3d DeviceToModel(const OlGePoint3d& device) = 0;

  virtual double WorldToDevice(double length, double distanceFromEye) = 0;  // pixels
  virtual double DeviceToWorld(double pixels, double worldZ) = 0;           // length, at that world z

  // --- Buffers, tiles, off-screen pictures ---------------------------------------------------------------------------
  // An open render list keeps these three like anything drawn.
  virtual void Clear(std::uint32_t buffers) = 0;  // GRxBuffer; the colour to the background
  virtual void* Save(std::uint32_t buffers, const CRect& pixels) = 0;
  virtual void Restore(void* saved, std::uint32_t buffers) = 0;  // and frees what Save answered

  virtual std::int32_t GetNumberOfTiles() = 0;  // below 1 nothing is drawn, above 1 each tile is begun and ended
  virtual void BeginTile(std::int32_t tile) = 0;
  virtual void EndTile(std::int32_t tile) = 0;
  virtual CRect GetCurrentTileExtent() = 0;

  // From here to the end this same target draws into an off-screen picture, seen straight down on the box. Null for an
  // empty rectangle or one that is too large. The end puts the picture in its place on the screen and deletes it; with
  // null the caller keeps it.
  virtual GRxOffScreen* BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background,
                                       float quality) = 0;
  virtual void EndOffScreen(GRxOffScreen* picture) = 0;

  // --- Queries -------------------------------------------------------------------------------------------------------
  virtual GRxDevice* GetDevice() = 0;
  virtual GRxDrawTarget* GetTarget() = 0;  // the next inner target, null at the bottom
  virtual GRxGraphicsFactory* GetFactory() = 0;
  virtual GRxColor GetBackgroundColor() = 0;
  virtual bool DrawShadedOK() = 0;  // false makes views render off-screen
  virtual double GetDrawingRasterQuality(double sheetSize) = 0;

  // --- Camera states of drawing views --------------------------------------------------------------------------------
  // Paired. Sent to the first target on the way down whose own flags have bit 0, else to the top one.
  virtual void PushbackRenderCameraState(const BBox& viewBox, double viewScale, const OlGePoint2d& centre,
                                         const GRxWorldCamera& camera, bool clip, const OlGeMatrix3d& viewTransform,
                                         const OlGePoint3d& corner1, const OlGePoint3d& corner2,
                                         std::int32_t modelBodies, std::int32_t referenceBodies, std::int32_t zone) = 0;
  virtual void PopRenderCameraState() = 0;

  std::uint8_t m_flags = 0;
};

// Saves a draw target's state and restores it on every way out.
class GRxPushedState {
 public:
  explicit GRxPushedState(GRxDrawTarget* target, std::uint32_t mask = GRxState::All, std::uint32_t mask2 = 0)
      : m_target(target) {
    if (m_target) m_target->Push(mask, mask2);
  }
  ~GRxPushedState() {
    if (m_target) m_target->Pop();
  }
  GRxPushedState(const GRxPushedState&) = delete;
  GRxPushedState& operator=(const GRxPushedState&) = delete;

 private:
  GRxDrawTarget* m_target;
};

// Records what is drawn during its life into a new render list.
class GRxOpenList {
 public:
  explicit GRxOpenList(GRxDrawTarget* target) : m_target(target), m_id(target ? target->BeginList() : 0) {}
  ~GRxOpenList() {
    if (m_id > 0) m_target->EndList();
  }
  GRxOpenList(const GRxOpenList&) = delete;
  GRxOpenList& operator=(const GRxOpenList&) = delete;

  std::int32_t Id() const { return m_id; }  // 0 or less: refused, draw nothing

 private:
  GRxDrawTarget* m_target;
  std::int32_t m_id;
};
