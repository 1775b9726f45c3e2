/*
 * Declares the scene nodes that show modeller bodies or faces outside their usual display. The
 * base node holds its display list by value and passes drawing, bounds and descriptions on to it,
 * while its matrix tells the scene where it stands. The derived node gathers several bodies in
 * that one list and carries a node id that can be set.
 */
#pragma once

#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/framework/styles/FBx.h"
#include "host/scene/nodes/TGxSceneNode.h"

// Shows a body of the modeller, or some of its faces with their edges, at a place of its own.
class KWTG_API TGxBodyDLNode : public TGxSceneNode {
  RSE_CLASS(TGxBodyDLNode)
 public:
  explicit TGxBodyDLNode(const std::vector<MIxFACE>& faces);
  explicit TGxBodyDLNode(const MIxBODY& body);
  // The list is embedded and so gets the same stream. Neither content nor default look is set
  // here, as both belong to the stored list.
  explicit TGxBodyDLNode(const RSeStream* stream) : TGxSceneNode(stream), m_bodyDL(stream) {}

  // The list is part of the node, so the pointer is valid no longer than the node.
  TGxBodyDisplayList* GetBodyDL() { return &m_bodyDL; }
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }

  void SetEdgeColor(const GRxColor& color);
  void SetFaceColor(const GRxColor& color, std::int32_t priority);
  void SetFaceMaterial(const GRxMaterial& material);
  void SetFaceLayer(const RSeRef<FBxLayerStyle>& layer, std::int32_t priority);

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase*) override {}  // picked by whoever shows it
  BBox BoundingBox(TGxSceneContext* context) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }
  void RealizeNode(TGxRealizationContext* context) override;
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

 protected:
  virtual void PopulateBodyDL(const MIxBODY& body);
  void PopulateBodyDLFromFaces(const std::vector<MIxFACE>& faces);

  TGxBodyDisplayList m_bodyDL;

 private:
  void SetDefaultLook();
  void BeforeSave(RSeStream& stream);

  // Render and BoundingBox do not read this directly; they use the context's net transform.
  OlGeMatrix3d m_matrix;
};

// Shows several bodies as one thing while something is looked at. Never stored.
class KWTG_API TGxVisibilityBodyDLNode : public TGxBodyDLNode {
  RSE_CLASS(TGxVisibilityBodyDLNode)
 public:
  TGxVisibilityBodyDLNode(const std::vector<MIxBODY>& bodies, std::uint32_t nodeId);
  TGxVisibilityBodyDLNode(const std::vector<MIxFACE>& faces, std::uint32_t nodeId);
  explicit TGxVisibilityBodyDLNode(const RSeStream* stream) : TGxBodyDLNode(stream) {}

  const std::vector<MIxBODY>& GetBodies() const { return m_bodies; }
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  TGX_GET(FBx::BodyType, Type, FBx::BodyType{})
  TGX_GET(bool, ShrinkWrapFlag, false)

 private:
  // Stays empty when the node was made from faces, although the list has content then.
  std::vector<MIxBODY> m_bodies;
  std::uint32_t m_nodeId = 0;
};
