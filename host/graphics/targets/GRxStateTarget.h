#pragma once

#include "host/graphics/images/GRxGraphicsFactory.h"
#include "host/graphics/targets/GRxDrawState.h"
#include "host/graphics/targets/GRxDrawTarget.h"

#include <string>
#include <unordered_map>

class GRxOffScreen;

// A draw target up to the pixels: keeps the state, records and replays render lists, maps between world and device, and
// turns every drawing operation into one primitive. What becomes of it, a derived class decides.
class GRxStateTarget : public GRxDrawTarget {
 public:
  // The viewport is the display's rectangle. Not owned; other devices and null get one of 1000 pixels a side.
  explicit GRxStateTarget(GRxDevice* device = nullptr);
  ~GRxStateTarget() override;

  // What the queries answer.
  struct Answers {
    GRxColor background{1, 1, 1, 1};  // Clear paints it
    bool drawShadedOK = true;
    double rasterQuality = 1;
    std::int32_t numberOfTiles = 1;
    CRect tileExtent;
    bool secondDrawIn3QSlice = false;
    bool stencilDrawIn1QSlice = false;
  };
  Answers answers;

  // A logical context in force: copied, since the context itself may be gone.
  struct Context {
    std::int32_t kind = 0;
    WString name;
    std::vector<std::uint32_t> ids;              // of deferred items
    const GRxLogicalContext* applied = nullptr;  // only compared
  };
  const std::vector<Context>& Contexts() const { return m_contexts; }
  std::int32_t PushDepth() const { return static_cast<std::int32_t>(m_pushed.size()); }
  const std::vector<GRxPrimitive>* FindList(std::int32_t id) const;  // null for an unknown one

  // What has come by so far. Whoever compares two of them learns what a node did in between.
  struct Activity {
    std::uint64_t drawn = 0;  // primitives and lists
    std::uint64_t cameraStates = 0;
  };
  const Activity& GetActivity() const { return m_activity; }

  using GRxDrawTarget::ApplyLogicalContext;
  using GRxDrawTarget::DrawLineStrip;
  using GRxDrawTarget::WorldToDevice;

  void Push(std::uint32_t mask, std::uint32_t mask2 = 0) override;
  void Pop(std::int32_t* = nullptr) override;

  void SetCamera(const GRxCamera& camera) override;
  const GRxWorldCamera& GetCamera() override { return m_view->camera; }
  void SetModelingMatrix(const OlGeMatrix3d& matrix) override;
  OlGeMatrix3d GetModelingMatrix() override { return m_state->modelingMatrix; }
  void SetViewport(const CRect& pixels) override;
  CRect GetViewport() override { return m_view->viewport; }
  void SetLineStyle(const GRxLineStyle& style) override;
  GRxLineStyle GetLineStyle() override { return m_state->lineStyle; }
  void SetColor(const GRxColor& color) override;
  GRxColor GetColor() override { return m_state->color; }
  void SetMaterial(const GRxMaterial& material) override;
  void SetFaceCulling(std::int32_t mode) override;

  void EnableDepthTest(bool on) override;
  bool IsDepthTestEnabled() override { return m_state->depthTest; }
  void EnableDepthModify(bool on) override;
  void SetDepthFunction(std::int32_t function) override;
  void SetDepthPriority(std::int32_t priority) override;
  void SetDepthRange(double nearest, double farthest) override;

  void SetMarkerStyle(GRxMarkerStyle* style) override;
  void SetDrawTo(std::int32_t mode) override;
  std::int32_t GetDrawTo() override { return m_view->drawTo; }

  void EnableTexture(bool on, GRxImage* image, bool flag) override;
  void EnableTexture(std::int32_t unit, bool on, GRxImage* image) override;
  std::int32_t GetTextureSlot() override { return -1; }
  void SetTextureMatrix(const OlGeMatrix3d& matrix) override;
  void SetTextureCoordinateSet(std::int32_t set) override;
  std::int32_t GetTextureCoordinateSet() override { return m_state->textureCoordinateSet; }

  void EnableTransparency(bool on) override;
  bool IsTransparencyEnabled() override { return m_state->isTransparent; }
  std::int32_t GetTransparencyType() override { return m_state->transparencyType; }
  void SetBlendedTransparency(std::int32_t source, std::int32_t destination) override;

  void EnableClipping(bool on) override;
  bool IsClippingEnabled() override { return m_view->isClipping; }
  void SetClipRegion(const CRect& pixels) override;
  CRect GetClipRegion() override { return m_view->clipRegion; }

  void EnableLighting(bool on) override;
  void AddLight(const GRxLight& light) override;
  std::int32_t GetActiveLights() override { return static_cast<std::int32_t>(m_view->lights.size()); }
  void AddSlicingPlanes(std::span<const OlGePlane> planes, bool all = false) override;
  std::int32_t GetActiveSlicingPlanes() override;

  void ApplyLogicalContext(GRxLogicalContext* context) override;
  void UnApplyLogicalContext(GRxLogicalContext* context) override;

  std::int32_t BeginList() override;
  void EndList() override;
  void DrawList(std::int32_t id) override;
  void DrawMovedList(std::int32_t id, const OlGeMatrix3d& movement) override;
  void DeleteList(std::int32_t id) override;
  void ApplyRealizationList(GRxChangeData& changes) override;
  bool SecondDrawIn3QSlice() override { return answers.secondDrawIn3QSlice; }
  bool StencilDrawIn1QSlice() override { return answers.stencilDrawIn1QSlice; }

  void DrawIndexedMesh(Points points, Indices triangles, Normals normals = {}, Colors colors = {},
                       TexCoords texCoords = {}, std::int32_t first = 0, std::int32_t last = -1,
                       GRxGeometryResource* resource = nullptr) override;
  void DrawTriMesh(Points points, Indices triangles, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                   std::int32_t first = 0, std::int32_t last = -1, GRxGeometryResource* resource = nullptr) override;
  void DrawLineSet(Points points, Indices segments, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                   std::int32_t first = 0, std::int32_t last = -1, GRxGeometryResource* resource = nullptr) override;
  void DrawLineMesh(Points points, Indices segments, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                    std::int32_t first = 0, std::int32_t last = -1, GRxGeometryResource* resource = nullptr) override;
  void DrawLineStrip(Points points, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                     Indices indices = {}, GRxGeometryResource* resource = nullptr) override;
  void DrawLine(const OlGePoint3d& from, const OlGePoint3d& to) override;
  void DrawTriFan(Points points, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                  Indices indices = {}, GRxGeometryResource* resource = nullptr) override;
  void DrawTriangles(std::span<const OlGePoint3d> points, Normals normals = {}, Colors colors = {},
                     TexCoords texCoords = {}, GRxGeometryResource* resource = nullptr) override;
  void DrawCurve(const OlGeCurve3d* curve, double width = 0.0, GRxGeometryResource* resource = nullptr) override;
  void DrawCurve(const GRxCurveCache& curve, GRxGeometryResource* resource = nullptr) override;
  void DrawMarker2D(const OlGePoint3d& point, std::int32_t image, float scale = 1.0f, bool flag = false) override;
  void DrawMarker3D(const OlGePoint3d& point, std::int32_t image, float scale = 1.0f, bool flag = false) override;
  void DrawPoints(Points points, Colors colors = {}) override;
  void DrawText(const OlGePoint3d& origin, const OlGeVector3d& direction, const OlGeVector3d& up, const WString& text,
                const GRxTextStyle& style) override;
  void DrawRawPointCloudBuffer(const void* records, std::uint32_t count, bool full) override;
  void DrawPointCloudZ7(GRxPointCloudDrawParameters& parameters) override;

  OlGePoint3d WorldToDevice3d(const OlGePoint3d& world) override;
  OlGePoint3d DeviceToWorld(const OlGePoint2d& device, double depth) override;
  OlGePoint3d DeviceToModel(const OlGePoint3d& device) override;
  double WorldToDevice(double length, double distanceFromEye) override;
  double DeviceToWorld(double pixels, double worldZ) override;

  void Clear(std::uint32_t buffers) override;
  void* Save(std::uint32_t buffers, const CRect& pixels) override;
  void Restore(void* saved, std::uint32_t buffers) override;
  std::int32_t GetNumberOfTiles() override { return answers.numberOfTiles; }
  void BeginTile(std::int32_t tile) override;
  void EndTile(std::int32_t tile) override;
  CRect GetCurrentTileExtent() override { return answers.tileExtent; }
  GRxOffScreen* BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background,
                               float quality) override;  // null unless it paints them
  void EndOffScreen(GRxOffScreen* picture) override;

  GRxDevice* GetDevice() override { return m_device; }
  GRxDrawTarget* GetTarget() override { return nullptr; }
  GRxGraphicsFactory* GetFactory() override { return &m_factory; }
  GRxColor GetBackgroundColor() override { return answers.background; }
  bool DrawShadedOK() override { return answers.drawShadedOK; }
  double GetDrawingRasterQuality(double) override { return answers.rasterQuality; }

  void PushbackRenderCameraState(const BBox& viewBox, double viewScale, const OlGePoint2d& centre,
                                 const GRxWorldCamera& camera, bool clip, const OlGeMatrix3d& viewTransform,
                                 const OlGePoint3d& corner1, const OlGePoint3d& corner2, std::int32_t modelBodies,
                                 std::int32_t referenceBodies, std::int32_t zone) override;
  void PopRenderCameraState() override;

 protected:
  using State = std::shared_ptr<const GRxDrawState>;
  using View = std::shared_ptr<const GRxDrawView>;

  // What shall appear, in the view that counts, which for a replayed list is not the primitive's own. `movement` comes
  // after the modeling matrix; null: none. Edges lie exactly on their faces: a depth buffer has to push faces back a
  // little, by as much as their depth changes within a pixel.
  //
  // What lets something shine through has to be held back until all is there that may lie behind it, and then to be
  // blended, the nearer over the farther; but not faces that the view draws to the depths only. A frame has no end of
  // its own: whoever shows or reads the picture blends what is held back, and Clear, Save and Restore need that done
  // before.
  virtual void Emit(const GRxPrimitive&, const View&, const OlGeMatrix3d* /*movement*/) {}

  // The way of every primitive drawn: into the open list, else to Emit().
  virtual void Draw(const GRxPrimitive& primitive);

  // A log of all operations, in words. Making words takes longer than drawing, so it happens only where they are kept.
  virtual bool Records() const { return false; }
  virtual void Record(const char* /*operation*/, std::string /*arguments*/) {}

  State CurrentState() const { return m_state; }
  View CurrentView() const { return m_view; }
  std::int32_t OpenList() const { return m_open.empty() ? 0 : m_open.back().id; }
  virtual bool PaintsOffScreen() const { return false; }
  GRxOffScreen* CurrentOffScreen() const;  // null: the screen

  std::int32_t m_lastList = 0;  // the id that was given out last

 private:
  struct Pushed {
    std::shared_ptr<GRxDrawState> state;
    std::shared_ptr<GRxDrawView> view;
    std::size_t contexts;
  };
  struct List {
    std::int32_t id;
    std::uint32_t outerParts;  // ownParts and outerSlices in the view of the list around it
    std::size_t outerSlices;
    std::vector<GRxPrimitive> primitives;
  };
  struct OffScreen {
    GRxOffScreen* picture;              // null after a failed begin; belongs to whoever began it
    std::shared_ptr<GRxDrawView> view;  // before it
    std::vector<List> open;             // lists that rest meanwhile
  };

  template <class... A>
  void Note(const char* operation, const A&... arguments);
  GRxDrawState& ChangeState();
  GRxDrawView& ChangeView(std::uint32_t parts);
  void SetOwnParts(std::uint32_t parts, std::size_t outerSlices);
  void Replay(std::int32_t id, const OlGeMatrix3d* movement);
  GRxPrimitive Start(GRxPrimitive::EKind kind, Points points, Indices indices = {}, Normals normals = {},
                     Colors colors = {}, TexCoords texCoords = {}, const GRxGeometryResource* resource = nullptr) const;
  void DrawMarker(const char* operation, const OlGePoint3d& point, std::int32_t image, float scale);
  void ChangeBuffers(GRxPrimitive::EKind how, std::uint32_t buffers, std::uintptr_t saving = 0,
                     const CRect& pixels = {});

  GRxDevice* m_device;
  GRxGraphicsFactory m_factory;
  std::shared_ptr<GRxDrawState> m_state = std::make_shared<GRxDrawState>();
  std::shared_ptr<GRxDrawView> m_view = std::make_shared<GRxDrawView>();
  std::vector<Pushed> m_pushed;
  std::vector<Context> m_contexts;
  std::vector<List> m_open;
  std::unordered_map<std::int32_t, std::vector<GRxPrimitive>> m_lists;
  std::uintptr_t m_lastSaving = 0;
  Activity m_activity;
  std::vector<OffScreen> m_offScreens;
};
