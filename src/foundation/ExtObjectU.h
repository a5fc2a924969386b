// The protocol by which data objects load and save themselves: as a typed stream in a file or a
// blob, and as keys of an INI section. A descendant overrides only what reads and writes its own
// fields; the frame around it is here. Objects are copied by assignment.
#pragma once

#include <QString>
#include <algorithm>
#include <memory>
#include <vector>

#include "foundation/ExtIniFilesU.h"
#include "foundation/ExtStreamU.h"

// Files of earlier versions hold texts of one byte a character.
inline constexpr double FirstWideTextVersion = 3500;

class TExtObject {
 public:
  virtual ~TExtObject() = default;

  // Sets the defaults. A descendant's member initialisers are its defaults, so that this is
  // `*this = {}`.
  virtual void Initialise() {}
  // verNo is the program version that wrote the data, such as 3540. False when the data is not to
  // be used; damaged data throws.
  virtual bool ReadFromStream(TExtStream&, double /*verNo*/) { return true; }
  virtual void WriteToStream(TExtStream&) const {}
  // The postfix is added to every key, so that several objects share one section.
  virtual bool ReadFromIniFile(const TExtIniFile&, const QString& /*section*/,
                               const QString& /*postFix*/) {
    return true;
  }
  virtual void WriteToIniFile(TExtIniFile&, const QString& /*section*/,
                              const QString& /*postFix*/) const {}

  // Loading starts from the defaults. False for a missing file or section and for an empty stream.
  bool LoadFromFile(const QString& fileName);
  bool LoadFromStream(TExtStream& stream, double verNo);
  bool LoadFromIniFile(const TExtIniFile& ini, const QString& section);
  bool LoadFromIniFile(const QString& fileName, const QString& section);
  void SaveToFile(const QString& fileName) const;
  void SaveToStream(TExtStream& stream) const { WriteToStream(stream); }
  void SaveToIniFile(TExtIniFile& ini, const QString& section) const;
  void SaveToIniFile(const QString& fileName, const QString& section) const;

 protected:
  TExtObject() = default;
  TExtObject(const TExtObject&) = default;
  TExtObject& operator=(const TExtObject&) = default;
};

// An owning list of one kind of data object, stored as a count and the items one after the other.
// Items keep their place in memory until they are deleted.
template <class T>
class TExtObjectList : public TExtObject {
 public:
  TExtObjectList() = default;
  TExtObjectList(const TExtObjectList& other) : TExtObject(other) { *this = other; }
  TExtObjectList(TExtObjectList&&) noexcept = default;
  TExtObjectList& operator=(TExtObjectList&&) noexcept = default;
  TExtObjectList& operator=(const TExtObjectList& other) {
    if (this != &other) {
      FItems.clear();
      for (const auto& item : other.FItems) FItems.push_back(std::make_unique<T>(*item));
    }
    return *this;
  }

  int Count() const { return static_cast<int>(FItems.size()); }
  T& operator[](int index) { return *FItems.at(static_cast<size_t>(index)); }
  const T& operator[](int index) const { return *FItems.at(static_cast<size_t>(index)); }
  T& Add(T item = {}) { return *FItems.emplace_back(std::make_unique<T>(std::move(item))); }
  T& Insert(int index, T item) {
    return **FItems.insert(FItems.begin() + index, std::make_unique<T>(std::move(item)));
  }
  void Delete(int index) { FItems.erase(FItems.begin() + index); }
  void Clear() { FItems.clear(); }
  std::vector<std::unique_ptr<T>>& Items() { return FItems; }
  const std::vector<std::unique_ptr<T>>& Items() const { return FItems; }

  void Initialise() override { Clear(); }
  // A failing item ends the reading; those before it stay.
  bool ReadFromStream(TExtStream& stream, double verNo) override {
    Clear();
    const int count = stream.ReadCount(1);
    for (int i = 0; i < count; ++i) {
      auto item = std::make_unique<T>();
      if (!item->ReadFromStream(stream, verNo)) return false;
      FItems.push_back(std::move(item));
    }
    return true;
  }
  void WriteToStream(TExtStream& stream) const override {
    stream.WriteInteger(Count());
    for (const auto& item : FItems) item->WriteToStream(stream);
  }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& /*postFix*/ = {}) override {
    Clear();
    const int count = ini.ReadInteger(section, "Count", 0);
    // A wrong count must not fill the list with items that the file does not hold.
    const QStringList keys = ini.ReadSection(section);
    for (int i = 0; i < count; ++i) {
      auto item = std::make_unique<T>();
      if (!HasKeysOf(keys, i) || !item->ReadFromIniFile(ini, section, QString::number(i)))
        return false;
      FItems.push_back(std::move(item));
    }
    return true;
  }
  // Writing replaces the whole section: items that are gone must not stay behind.
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& /*postFix*/ = {}) const override {
    ini.EraseSection(section);
    ini.WriteInteger(section, "Count", Count());
    for (int i = 0; i < Count(); ++i)
      FItems[static_cast<size_t>(i)]->WriteToIniFile(ini, section, QString::number(i));
  }

 private:
  // Whether a key ends in exactly this number.
  static bool HasKeysOf(const QStringList& keys, int item) {
    const QString number = QString::number(item);
    return std::any_of(keys.begin(), keys.end(), [&](const QString& key) {
      const qsizetype before = key.size() - number.size() - 1;
      return key.endsWith(number) && (before < 0 || !key[before].isDigit());
    });
  }

  std::vector<std::unique_ptr<T>> FItems;
};
