/*
 * Hands state, drawing and queries on to a wrapped target, so that a filter overrides just the
 * operations it alters and inherits the rest. The wrapped target may be a filter too: a call then
 * runs down the chain to the target that does the work, and answers come back up the same way. The
 * base keeps nothing but the pointer, so state, lists and handles live further down. Control goes
 * one way: what a target calls on itself while it works does not come back through the filter.
 */
#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/platform/CRect.h"

// Base of the filters: passes every operation on to the target it wraps, which a draw target stack binds and which it
// does not own. A filter that changes a value on the way down changes it back in the getter.
class GRxDrawTargetSurrogate : public GRxDrawTarget {
 public:
  // A filter may be made without a target, but then SetTarget() has to come before the first
  // operation, because the forwards follow the pointer without testing it.
  explicit GRxDrawTargetSurrogate(GRxDrawTarget* target = nullptr) : m_target(target) {}
  // Swaps the pointer and nothing else: state set on the former target is not carried over.
  // Between a Push() and its Pop() a swap would send the two to different targets and leave both
  // unbalanced.
  void SetTarget(GRxDrawTarget* target) { m_target = target; }

  using GRxDrawTarget::ApplyLogicalContext;
  using GRxDrawTarget::DrawLineStrip;
  using GRxDrawTarget::WorldToDevice;

  // Saves and restores the state of the wrapped target, not what a filter remembers. A filter with
  // values of its own has to override both and keep a stack beside this one, or its values are out
  // of step after a Pop().
  void Push(std::uint32_t mask, std::uint32_t mask2 = 0) override { m_target->Push(mask, mask2); }
  void Pop(std::int32_t* answer = nullptr) override { m_target->Pop(answer); }

  void SetCamera(const GRxCamera& camera) override { m_target->SetCamera(camera); }
  // Answers a reference, so a filter that alters the camera on the way down needs a camera member
  // of its own to undo it here; a local one would be gone when the caller reads it. The getters
  // that answer by value, such as GetLineStyle(), have no such need.
  const GRxWorldCamera& GetCamera() override { return m_target->GetCamera(); }
  void SetModelingMatrix(const OlGeMatrix3d& matrix) override { m_target->SetModelingMatrix(matrix); }
  OlGeMatrix3d GetModelingMatrix() override { return m_target->GetModelingMatrix(); }
  void SetViewport(const CRect& pixels) override { m_target->SetViewport(pixels); }
  CRect GetViewport() override { return m_target->GetViewport(); }
  void SetLineStyle(const GRxLineStyle& style) override { m_target->SetLineStyle(style); }
  GRxLineStyle GetLineStyle() override { return m_target->GetLineStyle(); }
  // Colors reach a target by several ways: here, through SetMaterial() and as the colors array of
  // the drawing calls. A filter that recolors has to look after each of them. In GRxStateTarget
  // this call replaces the material as well, so the order of the two setters must be kept.
  void SetColor(const GRxColor& color) override { m_target->SetColor(color); }
  GRxColor GetColor() override { return m_target->GetColor(); }
  void SetMaterial(const GRxMaterial& material) override { m_target->SetMaterial(material); }
  void SetFaceCulling(std::int32_t mode) override { m_target->SetFaceCulling(mode); }

  void EnableDepthTest(bool on) override { m_target->EnableDepthTest(on); }
  bool IsDepthTestEnabled() override { return m_target->IsDepthTestEnabled(); }
  void EnableDepthModify(bool on) override { m_target->EnableDepthModify(on); }
  void SetDepthFunction(std::int32_t function) override { m_target->SetDepthFunction(function); }
  void SetDepthPriority(std::int32_t priority) override { m_target->SetDepthPriority(priority); }
  void SetDepthRange(double nearest, double farthest) override { m_target->SetDepthRange(nearest, farthest); }

  void SetMarkerStyle(GRxMarkerStyle* style) override { m_target->SetMarkerStyle(style); }
  void SetDrawTo(std::int32_t mode) override { m_target->SetDrawTo(mode); }
  std::int32_t GetDrawTo() override { return m_target->GetDrawTo(); }

  // Both overloads are overridden, this one and the one with a unit. A filter that overrides just
  // one hides the other from callers that hold the filter by its own type.
  void EnableTexture(bool on, GRxImage* image, bool flag) override { m_target->EnableTexture(on, image, flag); }
  void EnableTexture(std::int32_t unit, bool on, GRxImage* image) override { m_target->EnableTexture(unit, on, image); }
  std::int32_t GetTextureSlot() override { return m_target->GetTextureSlot(); }
  void SetTextureMatrix(const OlGeMatrix3d& matrix) override { m_target->SetTextureMatrix(matrix); }
  void SetTextureCoordinateSet(std::int32_t set) override { m_target->SetTextureCoordinateSet(set); }
  std::int32_t GetTextureCoordinateSet() override { return m_target->GetTextureCoordinateSet(); }

  void EnableTransparency(bool on) override { m_target->EnableTransparency(on); }
  bool IsTransparencyEnabled() override { return m_target->IsTransparencyEnabled(); }
  std::int32_t GetTransparencyType() override { return m_target->GetTransparencyType(); }
  void SetBlendedTransparency(std::int32_t source, std::int32_t destination) override {
    m_target->SetBlendedTransparency(source, destination);
  }

  void EnableClipping(bool on) override { m_target->EnableClipping(on); }
  bool IsClippingEnabled() override { return m_target->IsClippingEnabled(); }
  void SetClipRegion(const CRect& pixels) override { m_target->SetClipRegion(pixels); }
  CRect GetClipRegion() override { return m_target->GetClipRegion(); }

  void EnableLighting(bool on) override { m_target->EnableLighting(on); }
  void AddLight(const GRxLight& light) override { m_target->AddLight(light); }
  std::int32_t GetActiveLights() override { return m_target->GetActiveLights(); }
  // Planes are added to those already there, and no call here takes them away again: bracket it
  // with Push() and Pop(), as GRxSlicerCapper does.
  void AddSlicingPlanes(std::span<const OlGePlane> planes, bool all = false) override {
    m_target->AddSlicingPlanes(planes, all);
  }
  std::int32_t GetActiveSlicingPlanes() override { return m_target->GetActiveSlicingPlanes(); }

  // The pointer may be one of the small context codes. An override that looks into the context has
  // to ask GRxIsContextCode() first, since reading the kind of code 83 would follow the address
  // 83.
  void ApplyLogicalContext(GRxLogicalContext* context) override { m_target->ApplyLogicalContext(context); }
  void UnApplyLogicalContext(GRxLogicalContext* context) override { m_target->UnApplyLogicalContext(context); }

  // Ids belong to the wrapped target and mean nothing to another one. What is drawn between
  // BeginList() and EndList() passes the filter on its way into the list; DrawList() hands down
  // just the id, so the content does not pass the filter again.
  std::int32_t BeginList() override { return m_target->BeginList(); }
  void EndList() override { m_target->EndList(); }
  void DrawList(std::int32_t id) override { m_target->DrawList(id); }
  void DrawMovedList(std::int32_t id, const OlGeMatrix3d& movement) override { m_target->DrawMovedList(id, movement); }
  void DeleteList(std::int32_t id) override { m_target->DeleteList(id); }
  // The target may write its answer into the argument: GRxStateTarget puts a material there when
  // colors are read. A filter that recolors has to change that answer back after the forwarded
  // call, as a getter would.
  void ApplyRealizationList(GRxChangeData& changes) override { m_target->ApplyRealizationList(changes); }
  bool SecondDrawIn3QSlice() override { return m_target->SecondDrawIn3QSlice(); }
  bool StencilDrawIn1QSlice() override { return m_target->StencilDrawIn1QSlice(); }

  // The defaults are repeated because C++ takes them from the static type of the caller's pointer:
  // without them a call through a filter type would have to spell out every argument. The values
  // go down as they came, -1 for last included.
  void DrawIndexedMesh(Points points, Indices triangles, Normals normals = {}, Colors colors = {},
                       TexCoords texCoords = {}, std::int32_t first = 0, std::int32_t last = -1,
                       GRxGeometryResource* resource = nullptr) override {
    m_target->DrawIndexedMesh(points, triangles, normals, colors, texCoords, first, last, resource);
  }
  // The resource travels with the arrays, and GRxStateTarget attaches the arrays and bounds it
  // holds to what it draws. A filter that changes the points must therefore not pass on a resource
  // that still describes the old ones.
  void DrawTriMesh(Points points, Indices triangles, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                   std::int32_t first = 0, std::int32_t last = -1, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawTriMesh(points, triangles, normals, colors, texCoords, first, last, resource);
  }
  void DrawLineSet(Points points, Indices segments, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                   std::int32_t first = 0, std::int32_t last = -1, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawLineSet(points, segments, normals, colors, texCoords, first, last, resource);
  }
  void DrawLineMesh(Points points, Indices segments, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                    std::int32_t first = 0, std::int32_t last = -1, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawLineMesh(points, segments, normals, colors, texCoords, first, last, resource);
  }
  void DrawLineStrip(Points points, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                     Indices indices = {}, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawLineStrip(points, normals, colors, texCoords, indices, resource);
  }
  // One of several ways to draw lines. A filter for line work has to override the others too,
  // because GRxStateTarget turns a curve into a line strip by itself and does not call DrawLine()
  // for it.
  void DrawLine(const OlGePoint3d& from, const OlGePoint3d& to) override { m_target->DrawLine(from, to); }
  void DrawTriFan(Points points, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                  Indices indices = {}, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawTriFan(points, normals, colors, texCoords, indices, resource);
  }
  void DrawTriangles(std::span<const OlGePoint3d> points, Normals normals = {}, Colors colors = {},
                     TexCoords texCoords = {}, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawTriangles(points, normals, colors, texCoords, resource);
  }
  void DrawCurve(const OlGeCurve3d* curve, double width = 0.0, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawCurve(curve, width, resource);
  }
  void DrawCurve(const GRxCurveCache& curve, GRxGeometryResource* resource = nullptr) override {
    m_target->DrawCurve(curve, resource);
  }
  void DrawMarker2D(const OlGePoint3d& point, std::int32_t image, float scale = 1.0f, bool flag = false) override {
    m_target->DrawMarker2D(point, image, scale, flag);
  }
  void DrawMarker3D(const OlGePoint3d& point, std::int32_t image, float scale = 1.0f, bool flag = false) override {
    m_target->DrawMarker3D(point, image, scale, flag);
  }
  void DrawPoints(Points points, Colors colors = {}) override { m_target->DrawPoints(points, colors); }
  void DrawText(const OlGePoint3d& origin, const OlGeVector3d& direction, const OlGeVector3d& up, const WString& text,
                const GRxTextStyle& style) override {
    m_target->DrawText(origin, direction, up, text, style);
  }
  void DrawRawPointCloudBuffer(const void* records, std::uint32_t count, bool full) override {
    m_target->DrawRawPointCloudBuffer(records, count, full);
  }
  // GRxStateTarget gives itself to the function that draws the cloud, so what that function draws
  // goes past the filter. A filter that has to affect clouds must act here or through the state it
  // sets beforehand.
  void DrawPointCloudZ7(GRxPointCloudDrawParameters& parameters) override { m_target->DrawPointCloudZ7(parameters); }

  OlGePoint3d WorldToDevice3d(const OlGePoint3d& world) override { return m_target->WorldToDevice3d(world); }
  OlGePoint3d DeviceToWorld(const OlGePoint2d& device, double depth) override {
    return m_target->DeviceToWorld(device, depth);
  }
  OlGePoint3d DeviceToModel(const OlGePoint3d& device) override { return m_target->DeviceToModel(device); }
  // Overriding one overload hides the others of that name in the base class. The using declaration
  // at the top keeps them callable on a filter, as it does for ApplyLogicalContext() and
  // DrawLineStrip().
  double WorldToDevice(double length, double distanceFromEye) override {
    return m_target->WorldToDevice(length, distanceFromEye);
  }
  double DeviceToWorld(double pixels, double worldZ) override { return m_target->DeviceToWorld(pixels, worldZ); }

  void Clear(std::uint32_t buffers) override { m_target->Clear(buffers); }
  // The handle has to go back to the target that gave it, so the filter must stay bound to the
  // same target until Restore().
  void* Save(std::uint32_t buffers, const CRect& pixels) override { return m_target->Save(buffers, pixels); }
  void Restore(void* saved, std::uint32_t buffers) override { m_target->Restore(saved, buffers); }
  std::int32_t GetNumberOfTiles() override { return m_target->GetNumberOfTiles(); }
  void BeginTile(std::int32_t tile) override { m_target->BeginTile(tile); }
  void EndTile(std::int32_t tile) override { m_target->EndTile(tile); }
  CRect GetCurrentTileExtent() override { return m_target->GetCurrentTileExtent(); }
  // The answer may be null, when the target paints no such picture. EndOffScreen() is due even
  // then, as GRxStateTarget keeps an entry for each begin.
  GRxOffScreen* BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background,
                               float quality) override {
    return m_target->BeginOffScreen(box, pixels, background, quality);
  }
  void EndOffScreen(GRxOffScreen* picture) override { m_target->EndOffScreen(picture); }

  GRxDevice* GetDevice() override { return m_target->GetDevice(); }
  // Takes off one layer: with a filter around a filter the answer is the inner filter, not the
  // target at the bottom. Unlike its neighbours it does not ask the wrapped target, so a null
  // pointer comes back as null.
  GRxDrawTarget* GetTarget() override { return m_target; }
  GRxGraphicsFactory* GetFactory() override { return m_target->GetFactory(); }
  GRxColor GetBackgroundColor() override { return m_target->GetBackgroundColor(); }
  bool DrawShadedOK() override { return m_target->DrawShadedOK(); }
  double GetDrawingRasterQuality(double sheetSize) override { return m_target->GetDrawingRasterQuality(sheetSize); }

  // Pairs with PopRenderCameraState() and is separate from Push() and Pop(); a filter that stops
  // one of the two has to stop the other.
  void PushbackRenderCameraState(const BBox& viewBox, double viewScale, const OlGePoint2d& centre,
                                 const GRxWorldCamera& camera, bool clip, const OlGeMatrix3d& viewTransform,
                                 const OlGePoint3d& corner1, const OlGePoint3d& corner2, std::int32_t modelBodies,
                                 std::int32_t referenceBodies, std::int32_t zone) override {
    m_target->PushbackRenderCameraState(viewBox, viewScale, centre, camera, clip, viewTransform, corner1, corner2,
                                        modelBodies, referenceBodies, zone);
  }
  void PopRenderCameraState() override { m_target->PopRenderCameraState(); }

 protected:
  GRxDrawTarget* m_target;
};
