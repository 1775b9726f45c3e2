#pragma once

#include "app/assembly/AssemblyModel.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"

class AMxComponentPatternElementNode;
class AMxPositionOverrideAttribute;
class Document;

// Names an occurrence: an instance of the assembly, one of the sub-assembly that this shows, and so on.
using InstanceIds = std::vector<std::uint32_t>;
InstanceIds OccurrenceAlong(const TGxScenePath& path);  // as of a pick, also in a cached scene

OlGeMatrix3d ShownPlaceOf(const InstanceModel& instance);  // in its assembly; while it is dragged, not the model's

// What the user does to an assembly: changes its model, and makes the nodes that show it. Owns nothing. Places are in
// the frame of the assembly that has the instance. What cannot be done answers 0, false or null, and changes nothing.
class Assembly {
 public:
  static Assembly In(Document& document);  // the one at the root of its scene, or a new one
  static bool HasModel(const AMxAssmNode& node);
  explicit Assembly(AMxAssmNode& node);  // which has one

  AMxAssmNode& Node() const { return *m_node; }
  AssemblyModel& Model() const { return *m_model; }

  // --- Instances and patterns, by their ids. Components are documents of the workspace, and are not read for this ---
  std::uint32_t Place(const WString& document, const OlGeMatrix3d& place = {});
  // The same for one that is still free to move: it gets a glyph of its freedoms, hidden at first. Others are grounded.
  std::uint32_t PlaceLoose(const WString& document, const OlGeMatrix3d& place);
  // A pattern; with several repetitions one of patterns, the outermost first.
  std::uint32_t Repeat(const WString& document, const OlGeMatrix3d& first, const std::vector<Repetition>& repetitions);
  bool SetCount(std::uint32_t pattern, std::uint32_t count);  // adds or deletes elements at its end
  InstanceIds InstancesOf(std::uint32_t pattern) const;       // in the order of the elements

  AMxComponentInstanceNode* NodeOf(std::uint32_t instance) const;
  bool Move(std::uint32_t instance, const OlGeMatrix3d& place);  // may be undone
  bool SetSuppressed(std::uint32_t instance, bool suppressed);   // one of another document
  bool Delete(std::uint32_t instanceOrPattern);                  // with all that is said of its occurrences

  // --- OwnComponents.cpp: instances of what has no document. Bodies are of the assembly's own partition ------------
  std::uint32_t Weld(const std::vector<MIxBODY>& beads);  // all beads of an assembly are one instance
  std::uint32_t AddSimulation(const std::vector<MIxBODY>& bodies, const GRxColor& color);
  std::uint32_t AddVirtual(const WString& name, const OlGePoint3d& at);  // a glyph marks it

  // --- AssemblyOccurrences.cpp: single occurrences, at any depth ----------------------------------------------------
  TGxScenePath PathOf(const InstanceIds& occurrence) const;  // from below the root to its instance; empty without
  bool SetHidden(const InstanceIds& occurrence, bool hidden);
  bool SetColor(const InstanceIds& occurrence, const GRxColor& color);

  // Shows a body of the assembly's own partition in place of the part's body with that node id.
  PMxBodyNode* ReplaceBody(const InstanceIds& occurrence, std::uint32_t bodyId, const MIxBODY& body);
  void RestoreBodies(const InstanceIds& occurrence);

  // Of something inside a sub-assembly; in one positional state, or in all.
  bool SetPosition(const InstanceIds& occurrence, const OlGeMatrix3d& place, const UTxGUID& state = {});
  void RestorePosition(const InstanceIds& occurrence, const UTxGUID& state = {});
  void SetPositionalState(const UTxGUID& state);  // shows while the assembly is active

  // The user works in this assembly from now on, and there edits that occurrence in place, if any.
  bool Activate(const InstanceIds& edited = {});

  // Shows an occurrence somewhere else while it lives. The model knows nothing of it.
  class Drag {
   public:
    Drag(const Assembly& assembly, const InstanceIds& occurrence);
    ~Drag();
    Drag(const Drag&) = delete;
    Drag& operator=(const Drag&) = delete;

    void MoveTo(const OlGeMatrix3d& place);

   private:
    void Announce(const OlGeMatrix3d* place) const;

    RSeRef<AMxAssmNode> m_root;
    TGxScenePath m_path;
    RSeRef<RDxNode> m_own;  // the instance, if it is the assembly's own: its glyphs are told
    SmartPtr<AMxPositionOverrideAttribute> m_position;
  };

  // --- The whole ----------------------------------------------------------------------------------------------------
  BBox KnownBounds() const;  // reads no file: what is not in memory counts as it was when the assembly was saved
  void PrepareForSaving();   // the same boxes, and triangles for its own bodies

  // By which KnownBounds knows what is not in memory. They follow the parts, so other boxes alone are no edit.
  using Boxes = std::vector<std::pair<RSeRef<AMxComponentInstanceNode>, BBox>>;
  Boxes ComponentBoxes() const;
  static void SetComponentBoxes(const Boxes& boxes);

 private:
  ComponentFile* FileToPlace(const WString& document);
  void LookAgainFor(ComponentFile& file);  // whose instances may be gaps
  InstanceModel& AddInstance(RSeRef<ComponentFile> file, const OlGeMatrix3d& place,
                             AMxComponentPatternElementNode* element);
  PatternModel& AddPattern(RSeRef<ComponentFile> file, const OlGeMatrix3d& frame, const OlGeMatrix3d& seed,
                           const std::vector<Repetition>& repetitions, AMxComponentPatternElementNode* element);
  void AddElement(PatternModel& pattern);
  void DeleteMember(RSeRef<RDxNode> member);
  void ForgetOccurrencesOfDeleted();

  AMxAssmNode* m_node;
  AssemblyModel* m_model;
};
