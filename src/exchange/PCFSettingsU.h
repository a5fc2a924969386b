// What users chose for the import of piping component files, in RV3-PCF.INI: which element each
// part becomes, how numbers are written, and what is done to the network afterwards. The file may
// be shared by several users.
#pragma once

#include <QStringList>

#include "platform/NumberFormatU.h"

class TIniFile;
class TPCFNetwork;
struct TPCFElement;

struct TPCFSettings {
  int MaxOverlapProcessing = 50;  // passes that move nodes apart
  QString PostProcessScriptFilename;

  void LoadFromIni(const TIniFile& ini);
  void SaveToIni(TIniFile& ini) const;
  bool CanRunPostProcessScriptFile() const;
};

// The format of the numbers in the files.
TNumberFormat ReadPCFNumberFormat(const TIniFile& ini);

// Lines such as VALVE-VBFL=603: what the part is, its symbol key, and the kind of element.
class TPCFMappings {
 public:
  void LoadFromIni(const TIniFile& ini);
  void AddFromIni(const TIniFile& ini);  // in the place of lines for the same part
  void SaveToIni(TIniFile& ini) const;   // others that the file has stay

  // Where the symbol key is unknown, the line for its first two letters serves, which leave out how
  // the ends are joined, else the first one for such a part; where the part is unknown, too, that
  // for its name without the last "-…".
  int FindKind(const QString& pcfKind, const QString& skey, int defaultKind) const;
  void AddKind(const QString& pcfKind, const QString& skey, int kind);
  // Gives each part its kind. A part that stands between pipes becomes no pipe, and the reverse.
  void MapKinds(TPCFNetwork& network) const;

 private:
  void Put(const QString& line);
  int IndexOf(const QString& key) const;
  int MappedKind(const TPCFElement& element) const;

  QStringList FLines;
};
