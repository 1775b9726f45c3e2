#pragma once

#include "host/runtime/RSeRowOf.h"

// Registration of a class, in its own source file, above its operations. One line does for a class at version 0 that
//   stores these fields:                 RSE_REGISTER_FIELDS(KWxOpacityAttr, TGxAttribute, RSeField(&Self::m_opacity))
//   stores nothing beyond the parent's:  RSE_REGISTER_PLAIN(KWx3DSymbolNode, KWx3DAnnotationNode)
//   is never stored:                     RSE_REGISTER_TRANSIENT(KWxBodyVisibilityAttr, TGxSceneVisibilityAttr)
// Others have a row that says more:
//
//   template <>
//   struct RSeRow<KWxUCSNode> {
//     using Parent = TGxSceneNode;
//     static constexpr UTxLiteralStr name = u"KWxUCSNode";
//     static constexpr std::uint16_t version = 4;
//     static constexpr std::tuple fields{RSeField(&KWxUCSNode::m_matrix), RSeField(&KWxUCSNode::m_size).Since(2)};
//   };
//   RSE_REGISTER(KWxUCSNode)
//
// The field list drives saving, loading, older versions, fix-up and cloning; the base's part always comes first. What
// a list cannot say is a member function that the row names, which does the rest of the class's own part after the
// fields: `Save`, `Load`, `FixPtrs`, `PostRestore`, `Clone`, `PostClone`, `SeedPtrs`. For objects stored in an older
// version `LoadMigrate` reads the whole own part, fields included; `FixPtrsMigrate` and `PostRestoreMigrate` run in
// place of `FixPtrs` and `PostRestore`. A class with nothing of its own says `basePartOnly`.
// `BeforeSave(stream)` brings the object up to date before anything of it is written, the base's part included.
// A step may also be a static function of the row, which gets the object first.
//
// A field says what makes it safe to load: `Followed()` of references that walks go on through, `Within(least, most)`
// or `Finite()` of numbers and enumerations. Steps by hand say the same with `RSeLinks::Following` and
// `RSeStream::Require`. `WithoutGaps()` of lists that take no empty entry, neither for what is never stored nor for
// what is unknown here. `FixPtrs` walks nowhere: only from the first `PostRestore` on is the document known to be free
// of circles.
//
// `StoredAs(&T::Answer)`: of a value that holds in this session alone, or for the view that was drawn last, what the
// operation answers is stored.
//
// What an object owns is cloned along with it. `ClonedAlong()` asks the same for plain references, where the class
// decides by itself who ends their targets. `NotCloned()`: a clone has the field as it was constructed.
//
// `Named(u"Radius")` shows a field in dumps and XML, under that name, where the class describes itself by its fields.
//
// Further entries, where the default does not fit:
//   guid              made from the name             version     that of the newest field
//   flags             by the kind of class           Embedded    std::tuple<...> of embedded types; none
//   transient         never stored, never copied     abstract    never constructed
//   storesNothing     not even the base's part       clonesNothing
//   passesBaseResult  the base's failed post-restore is the answer; otherwise the answer is success
//   formerParent      name of a class that is no base any more but may be the stored parent in old documents. Its steps
//                     run on this class's objects too, so they are static functions that take a `void*`
//
// Of a version newer than the class knows, only the base's part is read, fixed and post-restored, unless the row says
//   judgesNewer         `LoadMigrate` reads the own part too, and may refuse it
//   readsNewerAsOldest  the own part is read as that of version 0, whose fields still come first
//   finishesNewer       `PostRestore` runs too, on an own part as it was constructed
//
// Other programs may have other classes of the same name, so documents know a class by its library too. Each library or
// application chooses a name for itself that nobody else has, in its build or ahead of its includes:
//   #define RSE_LIBRARY UTxGUID::FromName(u"Example")
// Its classes keep that for ever, also when the program is renamed and when they move to another one: where it is
// missing or another, their objects are unknown. Objects of classes that were registered without it are read by any
// program that has a class of their name.
#define RSE_REGISTER(T) \
  RSE_REGISTER_VALUE(T) \
  RSeMetaType* T::GetMeta() const { return RSeMeta<T>::Get(); }

// For values without virtual operations (RSE_VALUE_CLASS).
#define RSE_REGISTER_VALUE(T)                                                               \
  template <>                                                                               \
  constinit RSeRegistration RSeMeta<T>::c_registration{RSeOwnSteps<T>::c_row, RSE_LIBRARY}; \
  template <>                                                                               \
  RSeMetaType& RSeMeta<T>::c_theOnlyOne = RSeMeta<T>::c_registration.Type();

#ifndef RSE_LIBRARY
#define RSE_LIBRARY UTxGUID()
#endif
inline constexpr UTxGUID c_hostLibrary = UTxGUID::FromName(u"host");

#define RSE_REGISTER_FIELDS(T, ParentClass, ...) \
  RSE_REGISTER_ROW(T, ParentClass, static constexpr std::tuple fields{__VA_ARGS__})
#define RSE_REGISTER_PLAIN(T, ParentClass) RSE_REGISTER_ROW(T, ParentClass, static constexpr bool basePartOnly = true)
#define RSE_REGISTER_TRANSIENT(T, ParentClass) RSE_REGISTER_ROW(T, ParentClass, static constexpr bool transient = true)

// For families of classes, whose rows have entries in common: these are what follows the parent.
#define RSE_REGISTER_ROW(T, ParentClass, ...)     \
  template <>                                     \
  struct RSeRow<T> {                              \
    using Self = T;                               \
    using Parent = ParentClass;                   \
    static constexpr UTxLiteralStr name = u"" #T; \
    __VA_ARGS__;                                  \
  };                                              \
  RSE_REGISTER(T)
