// From tree to program. What a script may name beyond its own source, the host tells.
#pragma once

#include <memory>

#include "scripter/ScriptClassU.h"
#include "scripter/ScriptProgramU.h"
#include "scripter/ScriptTreeU.h"

class TScriptHost {
 public:
  virtual ~TScriptHost() = default;
  // All names in lower case; nullptr for what is not there. A symbol is a global object, a constant
  // or a class.
  virtual const TScriptValue* FindSymbol(const QString& key) const = 0;
  virtual const TScriptMember* FindRoutine(const QString& key) const = 0;
  virtual std::shared_ptr<TScriptClass> FindClass(const QString& key) const = 0;
  virtual bool IsMemberOfAny(const QString& key) const = 0;
  // One bit each, of all members with the name; all bits when there is none.
  virtual std::uint32_t VarArgumentsOfAny(const QString& member) const = 0;
  // The last chance to declare a name. The class is that of the expression before the dot.
  virtual bool DeclareUnknown(const QString& name, const QString& className,
                              bool isFollowedByMember) = 0;
  virtual bool UseLibrary(const QString& name) = 0;
  // Throws when there is no unit of that name.
  virtual std::shared_ptr<const TScriptProgram> UseUnit(const QString& name) = 0;
};

std::shared_ptr<TScriptProgram> CompileScript(const TUnitNode& unit, const QString& name,
                                              std::uint32_t hash, TScriptHost& host);
// Adds a routine to a copy of a program that computes the expression. Its parameters are the
// variables of the routine `scope`, in the order of its symbols, then those of the script.
std::shared_ptr<TScriptProgram> CompileWatch(const TUnitNode& expression,
                                             const TScriptProgram& program, int scope,
                                             TScriptHost& host);
