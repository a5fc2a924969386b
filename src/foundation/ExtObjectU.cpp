#include "foundation/ExtObjectU.h"

#include <QFileInfo>

#include "platform/FilesU.h"

bool TExtObject::LoadFromFile(const QString& fileName) {
  Initialise();
  const QString found = FindPath(fileName);
  if (!QFileInfo::exists(found)) return false;
  TExtStream stream = TExtStream::LoadFromFile(found);
  return LoadFromStream(stream, 0);
}

bool TExtObject::LoadFromStream(TExtStream& stream, double verNo) {
  Initialise();
  return stream.Size() > 0 && ReadFromStream(stream, verNo);
}

bool TExtObject::LoadFromIniFile(const TExtIniFile& ini, const QString& section) {
  Initialise();
  return ini.SectionExists(section) && ReadFromIniFile(ini, section, {});
}

bool TExtObject::LoadFromIniFile(const QString& fileName, const QString& section) {
  return LoadFromIniFile(TExtIniFile(fileName), section);
}

void TExtObject::SaveToFile(const QString& fileName) const {
  TExtStream stream;
  WriteToStream(stream);
  stream.SaveToFile(fileName);
}

void TExtObject::SaveToIniFile(TExtIniFile& ini, const QString& section) const {
  TIniFile::TBatch batch(ini);
  WriteToIniFile(ini, section, {});
  batch.Commit();
}

void TExtObject::SaveToIniFile(const QString& fileName, const QString& section) const {
  TExtIniFile ini(fileName);
  SaveToIniFile(ini, section);
}
