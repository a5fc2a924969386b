// INI files as people edit them: every write goes to the file at once, sections and keys are found
// in any case, and the order of the file, its comments and whatever stands after the first "=" are
// kept. Reading notices when another program has changed the file, and writing changes only the
// keys written, so that two programs can share one.
#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <QVector>

class TIniFile {
 public:
  // The file need not exist; the first write creates it, with its folder. Without a name everything
  // is kept in memory only.
  explicit TIniFile(const QString& fileName);
  virtual ~TIniFile();
  TIniFile(const TIniFile&) = delete;
  TIniFile& operator=(const TIniFile&) = delete;

  const QString& FileName() const { return FFileName; }

  bool SectionExists(const QString& section) const;  // with at least one key
  bool ValueExists(const QString& section, const QString& key) const;
  QStringList ReadSections() const;
  QStringList ReadSection(const QString& section) const;        // keys in file order
  QStringList ReadSectionValues(const QString& section) const;  // raw lines "key=value"

  // Quotes within the value are part of it.
  QString ReadString(const QString& section, const QString& key,
                     const QString& defaultValue = {}) const;
  // Texts that are no number give the default.
  int ReadInteger(const QString& section, const QString& key, int defaultValue = 0) const;
  bool ReadBool(const QString& section, const QString& key, bool defaultValue = false) const;
  // With "." whatever the user's locale; a value that is present and no number throws.
  double ReadFloat(const QString& section, const QString& key, double defaultValue = 0) const;

  // Line breaks cannot be stored and become blanks. Nothing is written when the value is there
  // already.
  void WriteString(const QString& section, const QString& key, const QString& value);
  void WriteInteger(const QString& section, const QString& key, int value);
  void WriteBool(const QString& section, const QString& key, bool value);  // 0 or 1
  void WriteFloat(const QString& section, const QString& key, double value);
  void DeleteKey(const QString& section, const QString& key);
  void EraseSection(const QString& section);

  // Holds back writing to the file until the last of its scopes ends: for many values at once.
  class TBatch {
   public:
    explicit TBatch(TIniFile& ini) : FIni(ini) { ++FIni.FBatches; }
    // Call this to learn of a failed write; the destructor has to be silent.
    void Commit();
    ~TBatch();
    TBatch(const TBatch&) = delete;
    TBatch& operator=(const TBatch&) = delete;

   private:
    TIniFile& FIni;
    bool FOpen = true;
  };

 private:
  struct TSection {
    QString Name;       // empty for the lines before the first section
    QStringList Lines;  // as in the file, comments and empty lines included
  };
  struct TChange {
    QString Section;
    QString Key;   // null for the whole section, which goes
    QString Line;  // null when the key goes
  };
  static qsizetype IndexOf(const QVector<TSection>& sections, const QString& name);
  const TSection* FindSection(const QString& name) const;
  static int FindLine(const TSection& section, const QString& key);
  static bool Apply(const TChange& change, QVector<TSection>& sections);
  void Refresh() const;
  void Read(const QByteArray& content) const;
  void Change(const TChange& change);
  void Save();

  QString FFileName;
  mutable QVector<TSection> FSections;
  mutable QByteArray FContent;
  mutable QDateTime FFileTime;
  mutable qint64 FFileSize = -1;  // -1 when FSections is not what the file holds
  mutable bool FAtRest = false;
  int FBatches = 0;
  QVector<TChange> FUnsaved;  // FSections has them already
};
