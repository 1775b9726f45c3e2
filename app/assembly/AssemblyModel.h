#pragma once

#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/services/IFxAssembly.h"
#include "host/graphics/values/GRxColor.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeNotifier.h"

#include <map>
#include <vector>

class FWxRenderingStyle;
class TGxSceneNode;

// What the assemblies of this application are made of. The objects lie in the document's model segment and are stored
// there while something refers to them. They know no node of their own document: those observe them.

// Another document of the workspace, as one assembly knows it. Once its component is in memory, each change of that is
// one of this object and of the assembly.
class ComponentFile : public RSeIDed, private RSeObjectObserver {
  RSE_CLASS(ComponentFile)
 public:
  explicit ComponentFile(const WString& name) : m_name(name) {}
  explicit ComponentFile(const RSeStream* stream) : RSeIDed(stream) {}

  const WString& Name() const { return m_name; }
  RSeRef<TGxSceneNode> Node();  // of its part or assembly; the file is read when somebody follows the reference
  bool ForgetFailure();         // true when it could not be read: then the next reference looks for it again

 private:
  RSeIDed* LoadNode();
  bool OnEvent(const RSeEvent*) override;

  WString m_name;
  RSeRefBase m_node;
};

class InstanceModel : public RDxComponentInstance {
  RSE_CLASS(InstanceModel)
 public:
  InstanceModel(std::uint32_t id, RSeRef<ComponentFile> file, const OlGeMatrix3d& place)
      : RDxComponentInstance(place), m_id(id), m_file(file) {}
  explicit InstanceModel(const RSeStream* stream) : RDxComponentInstance(stream) {}

  std::uint32_t Id() const { return m_id; }
  ComponentFile* File() const { return m_file.GetTarget(); }  // null for a component that lies in the assembly itself

  // It keeps its place and all that is said of it, but its component is neither loaded nor shown.
  bool IsSuppressed() const { return m_isSuppressed; }
  void SetSuppressed(bool suppressed) { m_isSuppressed = suppressed; }

 private:
  std::uint32_t m_id = 0;
  RSeRef<ComponentFile> m_file;
  bool m_isSuppressed = false;
};

// So many elements, each one step further than the one before.
struct Repetition {
  static constexpr std::uint32_t c_most = 100'000;

  std::uint32_t count = 1;
  OlGeMatrix3d step;

  static Repetition Row(std::uint32_t count, const OlGeVector3d& spacing);
  static Repetition Ring(std::uint32_t count, const OlGeVector3d& axis, const OlGePoint3d& centre = {});
};

class ElementModel : public RDxComponentPatternElement {
  RSE_CLASS(ElementModel)
 public:
  explicit ElementModel(std::uint32_t id) : m_id(id) {}
  explicit ElementModel(const RSeStream* stream) : RDxComponentPatternElement(stream) {}

  std::uint32_t Id() const { return m_id; }
  RDxNode* Member() const { return m_member.GetTarget(); }  // an instance or a pattern; null once that is deleted
  void SetMember(RSeRef<RDxNode> member) { m_member = member; }

 private:
  std::uint32_t m_id = 0;
  RSeRef<RDxNode> m_member;
};

// Repeats a component by the first of its repetitions. If there are more, each element is a pattern of the others.
class PatternModel : public RDxComponentPattern {
  RSE_CLASS(PatternModel)
 public:
  // The frame is what the patterns around this one add.
  PatternModel(std::uint32_t id, RSeRef<ComponentFile> file, const OlGeMatrix3d& frame, const OlGeMatrix3d& seed,
               std::vector<Repetition> repetitions)
      : m_id(id), m_file(file), m_frame(frame), m_seed(seed), m_repetitions(std::move(repetitions)) {}
  explicit PatternModel(const RSeStream* stream) : RDxComponentPattern(stream) {}

  std::uint32_t Id() const { return m_id; }
  RSeRef<ComponentFile> File() const { return m_file; }
  const OlGeMatrix3d& Seed() const { return m_seed; }  // where the very first instance stands
  const std::vector<Repetition>& Repetitions() const { return m_repetitions; }
  OlGeMatrix3d FrameOf(std::uint32_t element) const;

  std::vector<RSeRef<ElementModel>>& Elements() { return m_elements; }

 private:
  std::uint32_t m_id = 0;
  RSeRef<ComponentFile> m_file;
  OlGeMatrix3d m_frame, m_seed;
  std::vector<Repetition> m_repetitions;
  std::vector<RSeRef<ElementModel>> m_elements;
};

// What an edit has done to an assembly, for those who keep an image of it.
struct AssemblyChange {
  enum EKind { Structure /* its instances, or what overrides them */, Looks, Move, Drag };

  EKind kind;
  std::vector<std::uint32_t> occurrence = {};  // what is moved or dragged
  const OlGeMatrix3d* draggedTo = nullptr;     // null: it is let go
};

class AssemblyModel : public RDxAssembly, public IFxAssembly {
  RSE_CLASS(AssemblyModel)
 public:
  AssemblyModel() = default;
  explicit AssemblyModel(const RSeStream* stream) : RDxAssembly(stream) {}

  // Makes something that has an id, which comes first among its arguments. Ids count from 1, and none is given twice.
  template <class T, class... A>
  T& Add(A&&... arguments);
  RDxNode* Find(std::uint32_t id) const;  // null without
  template <class T>
  std::vector<T*> All() const;  // in the order of their ids
  std::vector<InstanceModel*> Instances() const { return All<InstanceModel>(); }

  RSeRef<ComponentFile> FileNamed(const WString& name);      // made when it is first asked for, as the next
  RSeRef<FWxRenderingStyle> StyleOf(const GRxColor& color);  // of occurrences

  // Tells those who observe the instance, now and when the move is undone or redone.
  void Move(InstanceModel& instance, const OlGeMatrix3d& place);
  void Announce(const AssemblyChange& change) const;  // to the workspace, which only takes note

  // Named sets of other places for what stands in sub-assemblies.
  UTxGUID AddPositionalState(const WString& name);
  UTxGUID GetPositionalState() const override { return m_state; }
  void SetPositionalState(const UTxGUID& state) { m_state = state; }
  void PublishStateNames() const;  // to the occurrence model

 private:
  std::vector<RSeRef<RDxNode>> m_members;  // by their ids; deleted ones leave a gap
  std::map<WString, RSeRef<ComponentFile>> m_files;
  std::vector<RSeRef<FWxRenderingStyle>> m_styles;
  std::map<UTxGUID, WString> m_stateNames;
  UTxGUID m_state;
};

template <class T, class... A>
T& AssemblyModel::Add(A&&... arguments) {
  T* member = RSe::New<T>(this, static_cast<std::uint32_t>(m_members.size() + 1), std::forward<A>(arguments)...);
  m_members.push_back(member);
  Announce({AssemblyChange::Structure});
  return *member;
}

template <class T>
std::vector<T*> AssemblyModel::All() const {
  std::vector<T*> all;
  for (const RSeRef<RDxNode>& member : m_members)
    if (T* wanted = RSe::Cast<T>(member.GetTarget())) all.push_back(wanted);
  return all;
}
