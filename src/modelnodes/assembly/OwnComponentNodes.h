/*
 * Declares components without a document and the instances that place them, each concrete class
 * with a static chain of hooks of its own. Component nodes answer for themselves, those with
 * bodies through their children. Instances get their event handling from the OwnInstanceNode
 * template, which lets the common base act first and then calls the chain of the derived class,
 * known to it as Self. A simulation instance also has to know whether the node it shows is its
 * own, because that decides who deletes it.
 */
#pragma once

#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/runtime/RSeMetaType.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"

class RDxSimulation;
class RDxVirtualComponent;
class RDxWeldbead;

// Components that have no document but lie in the assembly itself, and the instances that place them. The application
// gives them their children.

// Has a look of its own, as a part has.
class KWTG_API OwnComponentNode : public KWxComponentNode {
 public:
  explicit OwnComponentNode(RSeRef<RDxComponent> component);
  explicit OwnComponentNode(const RSeStream* stream) : KWxComponentNode(stream) {}
};

// Its children are body nodes.
class KWTG_API OwnBodiesNode : public OwnComponentNode {
 public:
  using OwnComponentNode::OwnComponentNode;

  void GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) override;
  // Appends one entry for each body node, in the order in which GetBodyNodes does, so two vectors
  // that start empty match index by index. Dropping the null bodies would break that match.
  void GetModelerBodies(std::vector<MIxBODY>& bodies) override;          // null ones too
  RSeRef<PMxBodyNode> GetBodyNode(MIxENTITY entity, bool) override;      // the last that shows its body
  RSeRef<PMxBodyNode> GetBodyNode(std::uint32_t bodyId, bool) override;  // the first
};

class KWTG_API KWxWeldbeadNode : public OwnBodiesNode {
  RSE_CLASS(KWxWeldbeadNode)
 public:
  // Just named here, because its base takes c_pExtra as a template argument and that has to be
  // declared first. The class itself follows below.
  class Extra;

  // Asks for the exact model class, though the bases take any RDxComponent, so that another kind
  // of component cannot be passed by mistake.
  explicit KWxWeldbeadNode(RSeRef<RDxWeldbead> bead);
  explicit KWxWeldbeadNode(const RSeStream* stream) : OwnBodiesNode(stream) {}

  void AddToXML(TGxXMLContext* xml) const override;

 private:
  static HookHead<Extra> c_pExtra;
};

class KWTG_API KWxWeldbeadNode::Extra : public HookChain<KWxWeldbeadNode::Extra, KWxWeldbeadNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
};

class KWTG_API KWxSimulationNode : public OwnBodiesNode {
  RSE_CLASS(KWxSimulationNode)
 public:
  class Extra;

  explicit KWxSimulationNode(RSeRef<RDxSimulation> simulation);
  explicit KWxSimulationNode(const RSeStream* stream) : OwnBodiesNode(stream) {}

  void AddToXML(TGxXMLContext* xml) const override;

 private:
  static HookHead<Extra> c_pExtra;
};

class KWTG_API KWxSimulationNode::Extra : public HookChain<KWxSimulationNode::Extra, KWxSimulationNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
};

// Something without a shape, as oil or paint. A KWxVirtualComponentGlyphNode marks it.
class KWTG_API KWxVirtualComponentNode : public OwnComponentNode {
  RSE_CLASS(KWxVirtualComponentNode)
 public:
  class Extra;

  explicit KWxVirtualComponentNode(RSeRef<RDxVirtualComponent> component);
  explicit KWxVirtualComponentNode(const RSeStream* stream) : OwnComponentNode(stream) {}

  void Erased(void* subject) override;  // the hook of component nodes hears nothing of it

 private:
  static HookHead<Extra> c_pExtra;
};

class KWTG_API KWxVirtualComponentNode::Extra
    : public HookChain<KWxVirtualComponentNode::Extra, KWxVirtualComponentNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  // Called by the node's Erased in place of the base's handling, so a hook that waits for the loss
  // of a subject of a virtual component has to override this one.
  virtual void Erased(KWxVirtualComponentNode*, void*) {}
};

// --- Instances -------------------------------------------------------------------------------------------------------

// What happens to it goes to the hook of all instances, and then to that of its own class.
template <class Self, class Component>
class OwnInstanceNode : public AMxComponentInstanceNode {
 public:
  using AMxComponentInstanceNode::AMxComponentInstanceNode;

  RSeRef<Component> GetComponentNode() const { return RSe::Cast<Component>(InstancedNode().GetTarget()); }

  // The base goes first, so the own hook finds the instance set up. The static_cast holds because
  // Self derives from this template with itself as the argument; naming another class there would
  // make it undefined.
  void OnInitialize(RSeRef<RSeIDed> model) override {
    AMxComponentInstanceNode::OnInitialize(model);
    Self::c_pExtra->OnInitialize(static_cast<Self*>(this));
  }
  void OnTerminate() override {
    AMxComponentInstanceNode::OnTerminate();
    Self::c_pExtra->OnTerminate(static_cast<Self*>(this));
  }
  bool OnEvent(const RSeEvent* event) override {
    const RSeRef<TGxSceneNode> alive(this);  // the first hook may destroy the node
    AMxComponentInstanceNode::OnEvent(event);
    // Once the node is gone its hook must not be handed the dead pointer, and the answer is false.
    // Otherwise the own hook's answer is returned.
    return alive.HasTarget() && Self::c_pExtra->OnEvent(static_cast<Self*>(this), event);
  }
  void Erased(void* subject) override {
    // Serves as in OnEvent: the base call may end the node's life, and after that neither this nor
    // the own hook may be used with it.
    const RSeRef<TGxSceneNode> alive(this);
    AMxComponentInstanceNode::Erased(subject);
    if (alive.HasTarget()) Self::c_pExtra->Erased(static_cast<Self*>(this), subject);
  }
};

// Head refers to the c_pExtra of one class, so each instance class gets a separate chain from the
// same template. Every default does nothing or returns false, and a hook overrides just what it
// needs.
template <class Node, class Extra, HookHead<Extra>& Head>
class OwnInstanceHook : public HookChain<Extra, Head> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void CtorInit(Node*) {}
  virtual void OnInitialize(Node*) {}
  virtual void OnTerminate(Node*) {}
  virtual bool OnEvent(Node*, const RSeEvent*) { return false; }
  virtual void Erased(Node*, void*) {}
};

class KWTG_API KWxWeldbeadInstanceNode : public OwnInstanceNode<KWxWeldbeadInstanceNode, KWxWeldbeadNode> {
  RSE_CLASS(KWxWeldbeadInstanceNode)
 public:
  class Extra;

  // Sends CtorInit to the own hook once the bases are built. The constructor that reads from a
  // stream does not send it.
  KWxWeldbeadInstanceNode(RSeRef<RDxComponentInstance> instance, RSeRef<AMxDOFNode> freedom,
                          const OlGeMatrix3d& matrix);
  explicit KWxWeldbeadInstanceNode(const RSeStream* stream) : OwnInstanceNode(stream) {}

  void AddToXML(TGxXMLContext* xml) const override;

 private:
  // The template calls Self::c_pExtra, which is private here.
  friend OwnInstanceNode;
  static HookHead<Extra> c_pExtra;
};

class KWTG_API KWxWeldbeadInstanceNode::Extra
    : public OwnInstanceHook<KWxWeldbeadInstanceNode, KWxWeldbeadInstanceNode::Extra,
                             KWxWeldbeadInstanceNode::c_pExtra> {};

// Owns the node that it shows, unless it has that from the instance of which it is a copy.
class KWTG_API KWxSimulationInstanceNode : public OwnInstanceNode<KWxSimulationInstanceNode, KWxSimulationNode> {
  RSE_CLASS(KWxSimulationInstanceNode)
 public:
  class Extra;

  KWxSimulationInstanceNode(RSeRef<RDxComponentInstance> instance, RSeRef<AMxDOFNode> freedom,
                            const OlGeMatrix3d& matrix);
  explicit KWxSimulationInstanceNode(const RSeStream* stream) : OwnInstanceNode(stream) {}
  // A plain copy would have the same node and the same empty m_sharedNode, so both would take
  // themselves for the owner and delete it twice. Clones are put right by PostClone.
  KWxSimulationInstanceNode(const KWxSimulationInstanceNode&) = delete;
  ~KWxSimulationInstanceNode() override;

  bool IsSimulationInstanceNode() override { return true; }
  void Destroy(bool deep) override;
  void AddToXML(TGxXMLContext* xml) const override;

 private:
  friend OwnInstanceNode;
  static HookHead<Extra> c_pExtra;

  void FixPtrs(RSeMetaContext& context);
  UTxResult PostClone(KWxSimulationInstanceNode* source, RSeCloneCommander* commander);
  // Example: an instance shows node N and its m_sharedNode is null, so the two differ and it owns
  // N. Its clone also shows N but has N in m_sharedNode, so it owns nothing. Asking IsLoaded first
  // keeps an unloaded node from counting as owned.
  bool OwnsSimulation() const { return InstancedNode().IsLoaded() && InstancedNode() != m_sharedNode; }

  // Set by FixPtrs and PostClone when SharesInstancedNode says so. It is there to be compared with
  // InstancedNode, and nothing is deleted through it.
  RSeRef<TGxSceneNode> m_sharedNode;  // another's
};

class KWTG_API KWxSimulationInstanceNode::Extra
    : public OwnInstanceHook<KWxSimulationInstanceNode, KWxSimulationInstanceNode::Extra,
                             KWxSimulationInstanceNode::c_pExtra> {};
