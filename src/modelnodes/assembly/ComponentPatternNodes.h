#pragma once

#include "host/framework/model/AssemblyObjects.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"

// A pattern repeats components in an assembly. Its node has one child for each element, and below those stand the
// instances, or further patterns. Only the instances have a matrix, which is in the frame of the assembly.

class AMxComponentPatternElementNode;
class RDxComponentPattern;
class RDxComponentPatternElement;

// What patterns and their elements have in common: they only group, and their id is the hook's to give.
class KWTG_API PatternGroupNode : public TGxGroupNode {
 public:
  using TGxGroupNode::TGxGroupNode;

  void Accept(TGxVisitor* visitor) override;
  BBox BoundingBox(TGxSceneContext*) override { return {}; }
  void PreCompile(TGxCompileContext*) override { Id(); }

 protected:
  std::uint32_t Id() const {
    if (!m_id) m_id = const_cast<PatternGroupNode*>(this)->AskForId();
    return m_id;
  }

  mutable std::uint32_t m_id = 0;  // 0: the hook has given none yet

 private:
  virtual std::uint32_t AskForId() = 0;
};

class KWTG_API AMxComponentPatternNode : public Observing<AMxComponentPatternNode, PatternGroupNode> {
  RSE_CLASS(AMxComponentPatternNode)
 public:
  class Extra;

  explicit AMxComponentPatternNode(RSeRef<RDxComponentPattern> pattern);
  explicit AMxComponentPatternNode(const RSeStream* stream) : Observing(stream) {}
  ~AMxComponentPatternNode() override;

  RSeRef<RDxComponentPattern> ComponentPattern() const { return m_pattern; }
  RSeRef<AMxComponentPatternElementNode> GetParentNode() const { return m_parent; }  // empty for an outermost one
  void SetParentNode(const RSeRef<AMxComponentPatternElementNode>& element) { m_parent = element; }

  void InitializeNodeId() { Id(); }
  std::uint32_t GetNodeId() const override { return Id(); }
  void SetNodeId(std::uint32_t id) override { m_id = id; }

  const std::type_info& GetTypeId() const override { return typeid(AMxComponentPatternNode); }
  void AddToXML(TGxXMLContext* xml) const override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  std::uint32_t AskForId() override;
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(AMxComponentPatternNode* source, RSeCloneCommander* commander);

  RSeRef<RDxComponentPattern> m_pattern;
  RSeRef<AMxComponentPatternElementNode> m_parent;
};

class KWTG_API AMxComponentPatternNode::Extra
    : public HookChain<AMxComponentPatternNode::Extra, AMxComponentPatternNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void InitializeData(AMxComponentPatternNode*) {}  // it is being made, or has been loaded
  virtual void OnInitialize(AMxComponentPatternNode*) {}
  virtual void OnTerminate(AMxComponentPatternNode*) {}
  virtual bool OnEvent(AMxComponentPatternNode*, const RSeEvent*) { return false; }
  virtual void Erased(AMxComponentPatternNode*, void*) {}
  virtual std::uint32_t GetNodeId(AMxComponentPatternNode*) { return 0; }
};

class KWTG_API AMxComponentPatternElementNode : public Observing<AMxComponentPatternElementNode, PatternGroupNode> {
  RSE_CLASS(AMxComponentPatternElementNode)
 public:
  class Extra;

  AMxComponentPatternElementNode(RSeRef<AMxComponentPatternNode> parent, RSeRef<RDxComponentPatternElement> element);
  explicit AMxComponentPatternElementNode(const RSeStream* stream) : Observing(stream) {}
  ~AMxComponentPatternElementNode() override;

  RSeRef<AMxComponentPatternNode> GetParentNode() const { return m_parent; }
  RSeRef<RDxComponentPatternElement> GetElement() const { return m_element; }

  void InitializeElementId() { Id(); }
  std::uint32_t GetId() const { return Id(); }
  void SetId(std::uint32_t id) { m_id = id; }

  const std::type_info& GetTypeId() const override { return typeid(AMxComponentPatternElementNode); }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  std::uint32_t AskForId() override;
  UTxResult PostRestore(RSeMetaContext& context);

  RSeRef<AMxComponentPatternNode> m_parent;
  RSeRef<RDxComponentPatternElement> m_element;
};

class KWTG_API AMxComponentPatternElementNode::Extra
    : public HookChain<AMxComponentPatternElementNode::Extra, AMxComponentPatternElementNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void InitializeData(AMxComponentPatternElementNode*) {}  // it is being made, or has been loaded
  virtual void OnInitialize(AMxComponentPatternElementNode*) {}
  virtual void OnTerminate(AMxComponentPatternElementNode*) {}
  virtual std::uint32_t GetElementId(AMxComponentPatternElementNode*) { return 0; }
  virtual bool OnEvent(AMxComponentPatternElementNode*, const RSeEvent*) { return false; }
  virtual void Erased(AMxComponentPatternElementNode*, void*) {}
};

// An instance that a pattern has placed. The hook of all instance nodes serves it.
class KWTG_API AMxComponentPatternInstanceNode : public AMxComponentInstanceNode {
  RSE_CLASS(AMxComponentPatternInstanceNode)
 public:
  class Extra;

  AMxComponentPatternInstanceNode(RSeRef<RDxComponentInstance> instance, RSeRef<AMxDOFNode> freedom,
                                  const OlGeMatrix3d& matrix, RSeRef<AMxComponentPatternElementNode> element)
      : AMxComponentInstanceNode(instance, freedom, matrix), m_element(element) {}
  explicit AMxComponentPatternInstanceNode(const RSeStream* stream) : AMxComponentInstanceNode(stream) {}

  // Its pattern, its element and itself; nothing when it has lost one of the first two.
  void AppendRelativePath(TGxScenePath& path);
  TGxScenePath RelativePath();

  ENodeType NodeType() const override { return PatternInstance; }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

 private:
  static HookHead<Extra> c_pExtra;

  RSeRef<AMxComponentPatternElementNode> m_element;
};

class KWTG_API AMxComponentPatternInstanceNode::Extra
    : public HookChain<AMxComponentPatternInstanceNode::Extra, AMxComponentPatternInstanceNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
};
