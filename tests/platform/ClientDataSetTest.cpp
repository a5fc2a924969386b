/*
 * Tests a table kept in memory: filters, editing, hooks, indexes, cursor moves and stored forms.
 * The fixture opens an empty table, Fill adds four records, and many checks compare the ids that
 * Visible collects by walking the cursor. Editing calls change the current record and take effect
 * on Post, whereas the Row calls read or write a stored row by its handle. TableFile adds a fifth
 * record and named parameters, then checks saved, loaded and damaged data.
 */
#include "platform/ClientDataSetU.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>
#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "platform/ErrorU.h"

namespace {

// These are column numbers and must stay in the order of the AddField calls in Define, so Id is 0
// and Bytes is 7.
enum { Id, Kind, Small, Flag, Size, Short, Text, Bytes };

class ClientDataSet : public ::testing::Test {
 protected:
  ClientDataSet() {
    Table.SetName("Elements");
    Define(Table);
    Table.Open();
  }
  static void Define(TClientDataSet& table) {
    table.AddField("Id", TFieldType::Integer);
    table.AddField("Kind", TFieldType::Integer);
    table.AddField("Small", TFieldType::SmallInt);
    table.AddField("Flag", TFieldType::Boolean);
    table.AddField("Size", TFieldType::Float);
    table.AddField("Short", TFieldType::String, 5);
    table.AddField("Text", TFieldType::Memo);
    table.AddField("Bytes", TFieldType::Blob);
  }
  // The tests depend on these exact values: two records of each Kind, a Short that differs only in
  // case between records 1 and 2, is empty in record 3 and null in record 4, and nulls in Small,
  // Flag, Size and Text.
  void Fill() {
    const QVariant null;
    Table.AppendRecord({1, 501, 10, true, 0.5, "ab", "Pump", QByteArray("\0x", 2)});
    Table.AppendRecord({2, 501, null, false, -2.5, "AB", "pump 'A'", null});
    Table.AppendRecord({3, 601, -3, null, null, "", "Valve", null});
    Table.AppendRecord({4, 601, 7, true, 1e6, null, null, null});
  }
  // Moves the cursor and leaves it at the end, so a test that goes on with one record must place
  // it again.
  QList<int> Visible() {
    QList<int> ids;
    for (Table.First(); !Table.Eof(); Table.Next()) ids.append(Table.AsInteger(Id));
    return ids;
  }
  QList<int> Filtered(const QString& filter) {
    Table.SetFilter(filter);
    Table.SetFiltered(true);
    return Visible();
  }
  TClientDataSet Table;
};

TEST_F(ClientDataSet, FiltersSelectRows) {
  Fill();
  // Record 3 has a null Flag: not Flag takes it, Flag = False does not. A null Text passes <> and
  // not like, as record 4 shows. The operator and binds before or: grouped the other way,
  // Kind<>501 or Id=1 and Flag=False would give nothing instead of 3 and 4. In the last case the
  // call of Unknown selects nothing, even under not, and record 4 gets in because Id<4 is false.
  const struct {
    const char* Filter;
    QList<int> Ids;
  } cases[] = {
      {"", {1, 2, 3, 4}},
      {"(Kind=501)and(Flag)", {1}},
      {"(kind=501)AND(FLAG=True)", {1}},
      {"Flag = False", {2}},
      {"not Flag", {2, 3}},
      {"Kind<>501 or Id=1 and Flag=False", {3, 4}},
      {"(Kind >= 600) and (Kind < 700)", {3, 4}},
      {"Size<=.5", {1, 2}},
      {"Size = 1E6 or Size=-2.5", {2, 4}},
      {"Small > -4 and Small<10", {3, 4}},
      {"Text='Pump'", {1}},
      {"Text='pump ''A'''", {2}},
      {"Upper(Text)=UPPER('valve')", {3}},
      {"Text='Pu*'", {1}},
      {"Text<>'Pu*'", {2, 3, 4}},
      {"Text LIKE '%um_%A%'", {2}},
      {"Text not like 'P%'", {2, 3, 4}},
      {"Short=''", {3}},
      {"Short IS NULL", {4}},
      {"Short is not null and Size = null", {3}},
      {"Id in (1, 3,9)", {1, 3}},
      {"Text IN('Pump','Valve')", {1, 3}},
      {"NOT(Id=1 OR Id=2)", {3, 4}},
      {"Kind='501'", {1, 2}},
      {"Size < Id", {1, 2}},
      {"Id=1 or Unknown(Size)>0 or not (Unknown(Upper(Text))='A' and Id<4)", {1, 4}},
  };
  for (const auto& one : cases) EXPECT_EQ(Filtered(one.Filter), one.Ids) << one.Filter;
}

// Places count from 1. A filter that ends too early points one past its end, so Kind with its four
// letters gives 5, but a text without its closing quote points at the opening one.
TEST_F(ClientDataSet, WrongFiltersPointAtTheFaultAndChangeNothing) {
  Fill();
  EXPECT_EQ(Filtered("Id>2"), (QList<int>{3, 4}));
  const struct {
    const char* Filter;
    int Place;
  } cases[] = {
      {"Kind", 5},      {"Kind=", 6},     {"Kind=501)", 9},     {"(Kind=501", 10},
      {"Nothing=1", 1}, {"Text='abc", 6}, {"Text=Kind", 6},     {"Kind='x'", 6},
      {"Id=1 Id=2", 6}, {"Id=1;", 5},     {"Bytes='a'", 1},     {"Id in 1", 7},
      {"Id is 5", 7},   {"Id not 5", 8},  {"Kind like '5'", 6}, {"=1", 1},
      {"Id=1 and", 9},  {"Id=-", 5},      {"Upper(Id)='A'", 7},
  };
  for (const auto& one : cases) {
    try {
      Table.SetFilter(one.Filter);
      ADD_FAILURE() << one.Filter;
    } catch (const TError& error) {
      EXPECT_EQ(error.Arguments().last().toInt(), one.Place) << error.what();
    }
  }
  // Nesting this deep must end in an error; a parser that called itself for each level without a
  // limit would exhaust the stack.
  EXPECT_THROW(Table.SetFilter(QString(100000, u'(')), TError);
  EXPECT_THROW(Table.SetFilter(QString("Upper(").repeated(100000)), TError);
  EXPECT_EQ(Table.Filter(), "Id>2");
  EXPECT_EQ(Visible(), (QList<int>{3, 4}));
}

TEST_F(ClientDataSet, NullDiffersFromEmptyAndReadsAsNothing) {
  Fill();
  Table.GoToRow(Table.FindRow(Id, 3));
  EXPECT_FALSE(Table.IsNull(Short));
  EXPECT_EQ(Table.Value(u"short"), QVariant(QString("")));
  EXPECT_TRUE(Table.IsNull(Size));
  EXPECT_EQ(Table.AsFloat(Size), 0);
  EXPECT_FALSE(Table.Value(Flag).isValid());
  EXPECT_FALSE(Table.AsBoolean(Flag));
  Table.Edit();
  Table.Clear(Short);
  Table.SetFloat(Size, 0);
  EXPECT_TRUE(Table.IsNull(Short));
  Table.Post();
  EXPECT_TRUE(Table.IsNull(Short));
  EXPECT_FALSE(Table.IsNull(Size));
}

TEST_F(ClientDataSet, ValuesAreConvertedOrRefused) {
  Fill();
  Table.First();
  Table.Edit();
  Table.SetValue(Id, 2.5);  // halves to the even neighbour
  EXPECT_EQ(Table.AsInteger(Id), 2);
  Table.SetValue(Id, "17");
  EXPECT_EQ(Table.AsString(Id), "17");
  Table.SetValue(Size, "1.25");
  EXPECT_EQ(Table.AsString(Size), "1.25");
  // Short was defined with size 5, so a longer text is cut without an error, unlike the numbers
  // out of range below.
  Table.SetString(Short, "123456789");
  EXPECT_EQ(Table.AsString(Short), "12345");
  Table.SetValue(Flag, "FALSE");
  EXPECT_FALSE(Table.AsBoolean(Flag));

  EXPECT_THROW(Table.SetValue(Id, "12abc"), TError);
  // The number 2.5 is rounded above, but the same value as text is refused for an integer field.
  EXPECT_THROW(Table.SetValue(Id, "2.5"), TError);
  EXPECT_THROW(Table.SetValue(Id, 3e9), TError);
  EXPECT_THROW(Table.SetValue(Id, std::nan("")), TError);
  EXPECT_THROW(Table.SetValue(Small, 40000), TError);
  EXPECT_THROW(Table.SetValue(Size, ""), TError);
  EXPECT_THROW(Table.SetValue(Size, QByteArray("1")), TError);
  EXPECT_THROW(Table.AsInteger(Text), TError);
  EXPECT_THROW(Table.SetValue(u"Missing", 1), TError);
  EXPECT_THROW(Table.SetValue(99, 1), TError);
  EXPECT_EQ(Table.AsInteger(Id), 17) << "a refused value leaves the field as it was";
  Table.Cancel();
  EXPECT_EQ(Table.AsInteger(Id), 1);
  EXPECT_THROW(Table.SetInteger(Id, 5), TError) << "outside edit state";
}

TEST_F(ClientDataSet, EditsAreSeenOnlyWhenPosted) {
  Fill();
  Table.First();
  const auto row = Table.CurrentRow();
  const quint64 before = Table.ChangeCount();
  Table.Edit();
  Table.SetInteger(Kind, 999);
  EXPECT_EQ(Table.AsInteger(Kind), 999);
  // AsInteger reads the record being edited, RowInteger the stored one, which keeps 501 until the
  // post.
  EXPECT_EQ(Table.RowInteger(row, Kind), 501);
  Table.Next();  // posts
  EXPECT_EQ(Table.RowInteger(row, Kind), 999);
  EXPECT_EQ(Table.ChangeCount(), before + 1);
  Table.Edit();
  // The cursor is on record 2 by now, whose Kind is 501 already, so this post stores nothing new
  // and the count stays.
  Table.SetInteger(Kind, 501);
  Table.Post();
  EXPECT_EQ(Table.ChangeCount(), before + 1) << "nothing was changed";

  Table.Append();
  Table.SetInteger(Id, 9);
  EXPECT_EQ(Table.RecordCount(), 4);
  Table.Cancel();
  EXPECT_EQ(Table.AsInteger(Id), 2);
  EXPECT_EQ(Table.FindRow(Id, 9), TClientDataSet::NoRow);
}

TEST_F(ClientDataSet, HooksRunInTheirStatesAndMayRefuse) {
  QStringList calls;
  Table.OnNewRecord = [&] {
    calls << "new";
    Table.SetInteger(Kind, 7);
  };
  Table.AfterInsert = [&] { calls << "insert"; };
  Table.AfterEdit = [&] { calls << "edit"; };
  Table.BeforePost = [&] {
    calls << (Table.State() == TDataSetState::Insert ? "post new" : "post old");
    if (Table.AsInteger(Id) < 0) throw TError("_Refused", "Refused");
  };
  Table.AfterPost = [&] { calls << "posted"; };
  Table.BeforeDelete = [&] { calls << "delete"; };
  // Only Id is given, so the Kind of 7 set by OnNewRecord survives. That hook runs before
  // AfterInsert, and the given values are in place by the time BeforePost reads Id.
  Table.AppendRecord({1});
  EXPECT_EQ(Table.AsInteger(Kind), 7);
  Table.Edit();
  Table.SetInteger(Id, -1);
  // Next posts first. When BeforePost refuses, the record stays in edit state and can be
  // corrected, which is why "post old" appears twice in the list.
  EXPECT_THROW(Table.Next(), TError);
  EXPECT_EQ(Table.State(), TDataSetState::Edit);
  Table.SetInteger(Id, 2);
  Table.Post();
  Table.Delete();
  EXPECT_EQ(calls, (QStringList{"new", "insert", "post new", "posted", "edit", "post old",
                                "post old", "posted", "delete"}));
  // A refused AppendRecord, by contrast, drops its record and goes back to browse state.
  EXPECT_THROW(Table.AppendRecord({-1}), TError);
  EXPECT_EQ(Table.RecordCount(), 0);
  EXPECT_EQ(Table.State(), TDataSetState::Browse);
}

TEST_F(ClientDataSet, ErrorsInHooksLeaveNothingHalfDone) {
  Fill();
  const auto refuse = [] { throw TError("_Refused", "Refused"); };
  Table.AfterInsert = refuse;
  EXPECT_THROW(Table.Append(), TError);
  // First would post a record still in insert state, so the count shows whether the failed Append
  // left one behind.
  Table.First();
  EXPECT_EQ(Table.RecordCount(), 4) << "an empty record was stored";

  // A hook that walks away, and one that deletes the row itself.
  Table.GoToRow(Table.FindRow(Id, 2));
  Table.BeforeDelete = [&] { Table.Last(); };
  // The hook moves the cursor to record 4, yet the row to go is the one that was current when
  // Delete was called, record 2.
  Table.Delete();
  EXPECT_EQ(Visible(), (QList<int>{1, 3, 4}));
  Table.First();
  Table.BeforeDelete = [&] {
    Table.BeforeDelete = nullptr;
    Table.Delete();
  };
  Table.Delete();
  EXPECT_EQ(Visible(), (QList<int>{3, 4}));

  Table.SetFilter("Id=4");
  Table.SetFiltered(true);
  Table.BeforePost = refuse;
  // The edit is still open when the keeper goes out of scope. Its destructor tries to post,
  // BeforePost refuses, and the error reaches the caller; filter, row and browse state must come
  // back all the same, and the new Kind is dropped.
  const auto edit = [&] {
    TCursorKeeper keeper(Table);
    Table.SetFiltered(false);
    Table.First();
    Table.Edit();
    Table.SetInteger(Kind, 9);
  };
  EXPECT_THROW(edit(), TError);
  EXPECT_TRUE(Table.Filtered());
  EXPECT_EQ(Table.AsInteger(Id), 4);
  EXPECT_EQ(Table.State(), TDataSetState::Browse);
  EXPECT_EQ(Table.FindRow(Kind, 9), TClientDataSet::NoRow);
}

TEST_F(ClientDataSet, WalksInBothDirectionsMayDelete) {
  const auto refill = [&] {
    Table.EmptyDataSet();
    for (int id = 1; id <= 8; ++id) Table.AppendRecord({id});
  };
  const auto isOdd = [&] { return Table.AsInteger(Id) % 2 == 1; };
  refill();
  QList<int> seen;
  // Prior follows each Delete here and must still reach the row before the deleted one, so 7 is
  // seen after 8 is gone.
  for (Table.Last(); !Table.Bof(); Table.Prior()) {
    seen << Table.AsInteger(Id);
    if (!isOdd()) Table.Delete();
  }
  EXPECT_EQ(seen, (QList<int>{8, 7, 6, 5, 4, 3, 2, 1}));
  EXPECT_EQ(Visible(), (QList<int>{1, 3, 5, 7}));

  refill();
  seen.clear();
  Table.First();
  while (!Table.Eof()) {
    seen << Table.AsInteger(Id);
    // Delete leaves the cursor on the row that followed, or at the end, so Next is called only for
    // rows that are kept.
    isOdd() ? Table.Next() : Table.Delete();
  }
  EXPECT_EQ(seen, (QList<int>{1, 2, 3, 4, 5, 6, 7, 8}));
  while (!Table.IsEmpty()) Table.Delete();
  EXPECT_TRUE(Table.Eof());
  EXPECT_TRUE(Table.Bof());
  EXPECT_THROW(Table.Delete(), TError);
}

TEST_F(ClientDataSet, AWalkMissesNoRowThatTheFilterDrops) {
  Fill();
  Table.SetFilter("Kind>500");
  Table.SetFiltered(true);
  QList<int> seen;
  // Each post sets Kind to 1, and the row drops out of the view under the cursor. Next must then
  // reach the row that followed it, so 2 comes after 1. RecordCount is 0 at the end because it
  // counts the rows the filter shows.
  for (Table.First(); !Table.Eof(); Table.Next()) {
    seen << Table.AsInteger(Id);
    Table.Edit();
    Table.SetInteger(Kind, 1);
    Table.Post();
  }
  EXPECT_EQ(seen, (QList<int>{1, 2, 3, 4}));
  EXPECT_EQ(Table.RecordCount(), 0);
}

TEST_F(ClientDataSet, KeysAndValuesAreFound) {
  Fill();
  Table.AppendRecord({5, 501, 10, true, std::nan(""), "ab", "Pump"});
  EXPECT_THROW(Table.FindKey({1}), TError) << "no index";
  // Key values go by the order of the index fields. Fewer values than fields find the first row
  // with that beginning, so 601 alone gives record 3.
  Table.SetIndexFieldNames("Kind;Id");
  EXPECT_EQ(Visible(), (QList<int>{1, 2, 5, 3, 4}));
  EXPECT_TRUE(Table.FindKey({601, 4}));
  EXPECT_EQ(Table.AsInteger(Id), 4);
  EXPECT_FALSE(Table.FindKey({601, 5}));
  EXPECT_FALSE(Table.FindKey({"none"}));
  EXPECT_EQ(Table.AsInteger(Id), 4) << "the cursor stays";
  EXPECT_TRUE(Table.FindKey({601}));
  EXPECT_EQ(Table.AsInteger(Id), 3);
  Table.SetIndexFieldNames("Text");
  EXPECT_FALSE(Table.FindKey({"valve"})) << "keys compare with case";
  EXPECT_TRUE(Table.FindKey({"Pump"}));
  EXPECT_EQ(Table.AsInteger(Id), 1) << "the first inserted";
  Table.SetIndexFieldNames("Size");
  EXPECT_EQ(Visible(), (QList<int>{3, 5, 2, 1, 4})) << "null, no number, numbers";
  EXPECT_THROW(Table.SetIndexFieldNames("Kind;Missing"), TError);
  EXPECT_EQ(Table.IndexFieldNames(), "Size");

  Table.SetIndexFieldNames("");
  for (int round = 0; round < 3; ++round) {  // the later rounds search an index
    EXPECT_TRUE(Table.Locate("Kind;Text", {601, "Valve"}));
    EXPECT_EQ(Table.AsInteger(Id), 3);
    EXPECT_FALSE(Table.Locate("Kind;Text", {601, "valve"}));
    // A null value searches for a null field, which only record 4 has in Text.
    EXPECT_TRUE(Table.Locate("Kind;Text", {601, QVariant()}));
    EXPECT_EQ(Table.AsInteger(Id), 4);
  }
  EXPECT_TRUE(Table.Locate("Text", {"VAL"}, {.CaseInsensitive = true, .PartialKey = true}));
  EXPECT_EQ(Table.AsInteger(Id), 3);
  Table.SetFilter("Kind=501");
  Table.SetFiltered(true);
  EXPECT_FALSE(Table.Locate("Text", {"Valve"}));
}

TEST_F(ClientDataSet, AnotherFilterStartsAtItsFirstRowInTheOrderChosenAfter) {
  Fill();
  Table.Last();
  Table.SetFilter("Id>1");
  Table.SetFiltered(true);
  // The index is chosen after the filter, and the loop below has no call of First. Record 3 must
  // come first all the same, as its null Size sorts before -2.5 and 1e6.
  Table.SetIndexFieldNames("Size");
  QList<int> seen;
  for (; !Table.Eof(); Table.Next()) seen << Table.AsInteger(Id);
  EXPECT_EQ(seen, (QList<int>{3, 2, 4}));
  Table.SetIndexFieldNames("Id");
  EXPECT_EQ(Table.AsInteger(Id), 4) << "another order keeps the row";
}

TEST_F(ClientDataSet, CursorKeeperRestoresEverything) {
  Fill();
  Table.SetFilter("Kind=601");
  Table.SetFiltered(true);
  Table.SetIndexFieldNames("Id");
  Table.Last();
  {
    // Leaving the block posts the open edit, so 77 lands in record 1, the first inserted of the
    // lower Kind. Filter, index and row come back too; RecNo is 2 because record 4 is the second
    // of the two visible ones.
    TCursorKeeper keeper(Table);
    Table.SetFiltered(false);
    Table.SetIndexFieldNames("Kind");
    Table.First();
    Table.Edit();
    Table.SetInteger(Small, 77);
  }
  EXPECT_EQ(Table.AsInteger(Id), 4);
  EXPECT_EQ(Table.RecNo(), 2);
  EXPECT_EQ(Table.Filter(), "Kind=601");
  EXPECT_EQ(Table.IndexFieldNames(), "Id");
  EXPECT_EQ(Table.RowInteger(Table.FindRow(Id, 1), Small), 77);
}

// Random edits under many filters and indexes, each answer compared with a plain list.
TEST_F(ClientDataSet, ViewsFollowEveryWrite) {
  struct TRecord {
    int Id, Kind;
    bool Flag;
  };
  std::vector<TRecord> model;  // in order of insertion
  // A fixed seed and a plain modulo give the same steps on every run, so a failure can be repeated
  // from its step number.
  std::mt19937 random(1);
  const auto pick = [&](int count) { return int(random() % unsigned(count)); };
  const char* indexes[] = {"", "Id", "Kind", "Kind;Id", "Flag;Kind"};
  int nextId = 0;
  for (int step = 0; step < 6000; ++step) {
    const int action = pick(10);
    // Of ten actions, three append, two delete, three write Kind straight into the row and two
    // edit Kind and Flag through the cursor. With fewer than five records it always appends, so
    // pick is not called with 0 for an empty model.
    if (model.size() < 5 || action < 3) {
      model.push_back({nextId, pick(6), pick(2) == 1});
      Table.AppendRecord({nextId++, model.back().Kind, QVariant(), model.back().Flag});
    } else if (action < 5) {
      const auto record = model.begin() + pick(int(model.size()));
      ASSERT_TRUE(Table.GoToRow(Table.FindRow(Id, record->Id)));
      Table.Delete();
      model.erase(record);
    } else {
      TRecord& record = model[pick(int(model.size()))];
      const auto row = Table.FindRow(Id, record.Id);
      record.Kind = pick(6);
      if (action < 8) {
        Table.SetRowInteger(row, Kind, record.Kind);
      } else {
        record.Flag = !record.Flag;
        ASSERT_TRUE(Table.GoToRow(row));
        Table.Edit();
        Table.SetInteger(Kind, record.Kind);
        Table.SetBoolean(Flag, record.Flag);
        Table.Post();
      }
    }

    const int kind = pick(6);
    const bool flagged = pick(2) == 1;
    const int index = pick(5);
    Table.SetIndexFieldNames(indexes[index]);
    Table.SetFilter(QString(flagged ? "(Kind=%1)and(Flag)" : "Kind<>%1").arg(kind));
    Table.SetFiltered(pick(4) != 0);
    std::vector<TRecord> expected;
    std::copy_if(model.begin(), model.end(), std::back_inserter(expected), [&](const TRecord& r) {
      return !Table.Filtered() || (flagged ? r.Kind == kind && r.Flag : r.Kind != kind);
    });
    // Rows with equal keys must stay in order of insertion, hence a stable sort over the model.
    // With index 0 the comparison is false for every pair, which leaves the whole list in that
    // order.
    std::stable_sort(expected.begin(), expected.end(), [&](const TRecord& a, const TRecord& b) {
      if (index == 1) return a.Id < b.Id;
      if (index == 2) return a.Kind < b.Kind;
      if (index == 3) return std::tie(a.Kind, a.Id) < std::tie(b.Kind, b.Id);
      return index == 4 && std::tie(a.Flag, a.Kind) < std::tie(b.Flag, b.Kind);
    });
    QList<int> ids;
    for (const TRecord& record : expected) ids << record.Id;
    ASSERT_EQ(Visible(), ids) << "step " << step;

    const auto first = std::find_if(model.begin(), model.end(),
                                    [&](const TRecord& record) { return record.Kind == kind; });
    // FindRow ignores the filter and takes the first inserted match, so the model is searched in
    // full; -1 stands for no match on both sides.
    const auto row = Table.FindRow(Kind, kind);
    ASSERT_EQ(row == TClientDataSet::NoRow ? -1 : Table.RowInteger(row, Id),
              first == model.end() ? -1 : first->Id);
  }
}

class TableFile : public ClientDataSet {
 protected:
  TableFile() {
    Fill();
    // This record holds what a stored form could easily lose: a NaN, a control character, a line
    // break, angle brackets and an empty blob, which differs from the null blobs of other records.
    Table.AppendRecord({5, 601, QVariant(), QVariant(), std::nan(""), QVariant(),
                        QString::fromUtf8("ü\r\n\x01 <b>"), QByteArray()});
    Table.SetOptionalParam("RV", QByteArray("\0\1\2", 3));
    Table.SetOptionalParam("header", "text & more");
    Table.SetOptionalParam("count", 3540);
    Table.SetOptionalParam("ratio", 0.1);
    Table.SetOptionalParam("on", true);
    Table.SetOptionalParam("none", QVariant());
  }
  void ExpectSame(const TClientDataSet& other) {
    ASSERT_EQ(other.FieldCount(), Table.FieldCount());
    ASSERT_EQ(other.RecordCount(), Table.RecordCount());
    for (int column = 0; column < Table.FieldCount(); ++column) {
      EXPECT_EQ(other.Field(column).Name, Table.Field(column).Name);
      EXPECT_EQ(other.Field(column).Type, Table.Field(column).Type);
      EXPECT_EQ(other.Field(column).Size, Table.Field(column).Size);
      for (int i = 0; i < Table.RecordCount(); ++i) {
        const QVariant a = Table.RowValue(Table.Rows()[i], column);
        const QVariant b = other.RowValue(other.Rows()[i], column);
        EXPECT_EQ(a.isNull(), b.isNull()) << column << " " << i;
        // NaN is not equal to itself, so EXPECT_EQ would fail on a value that was kept correctly.
        if (a.typeId() == QMetaType::Double && std::isnan(a.toDouble())) {
          EXPECT_TRUE(std::isnan(b.toDouble()));
        } else {
          EXPECT_EQ(a, b) << column << " " << i;
        }
      }
    }
    EXPECT_EQ(other.OptionalParamNames(), Table.OptionalParamNames());
    for (const QString& name : Table.OptionalParamNames()) {
      EXPECT_EQ(other.OptionalParam(name), Table.OptionalParam(name)) << qPrintable(name);
    }
  }
  QTemporaryDir Folder;
};

TEST_F(TableFile, ThreeFormsKeepEverything) {
  const struct {
    const char* Name;
    bool Compressed;
    const char* Begin;
  } forms[] = {{"a.rv3", false, "RVTB"}, {"a.r3c", true, "\x78"}, {"a.XML", false, "<?xml"}};
  // a.rv3 and a.XML are both saved without compression and still begin differently, so the ending
  // of the name chooses XML, in capitals too. The byte 0x78 is the usual start of a zlib stream.
  for (const auto& form : forms) {
    const QString name = Folder.filePath(form.Name);
    Table.SaveToFile(name, form.Compressed);
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.readAll().startsWith(form.Begin));
    TClientDataSet other;
    other.LoadFromFile(name);
    SCOPED_TRACE(form.Name);
    ExpectSame(other);
  }
}

TEST_F(TableFile, SharedValuesAreStoredOnce) {
  constexpr int rowCount = 3000;
  const auto fill = [](TClientDataSet& table, bool isShared) {
    for (const auto& [name, type] : {std::pair("Id", TFieldType::Integer),
                                     {"Kind", TFieldType::Integer},
                                     {"Flow", TFieldType::Float},
                                     {"Fluid", TFieldType::Memo},
                                     {"Name", TFieldType::Memo},
                                     {"Curve", TFieldType::Blob}})
      table.AddField(name, type);
    table.Open();
    for (int i = 0; i < rowCount; ++i) {
      const int value = isShared ? i % 3 : i;
      table.AppendRecord({i, isShared ? 301 : i,
                          i % 7 == 0 ? QVariant()
                          : isShared ? -0.0
                                     : 0.5 * i,
                          "water and more " + QString::number(value), QString::number(i),
                          QByteArray(20, char(value)) + QByteArray::number(value)});
    }
  };
  qsizetype sizes[2] = {};
  for (const bool isShared : {false, true}) {
    TClientDataSet table;
    fill(table, isShared);
    const QByteArray data = table.Data();
    sizes[isShared] = data.size();
    TClientDataSet other;
    other.SetData(data);
    ASSERT_EQ(other.RecordCount(), rowCount);
    for (const auto row : table.Rows())
      for (int column = 0; column < table.FieldCount(); ++column) {
        ASSERT_EQ(other.RowIsNull(row, column), table.RowIsNull(row, column));
        ASSERT_EQ(other.RowString(row, column), table.RowString(row, column));
      }
    EXPECT_EQ(other.Data(), data);
  }
  EXPECT_LT(sizes[true], sizes[false] / 3);
}

TEST_F(TableFile, DamagedDataIsRefusedAndChangesNothing) {
  const QByteArray good = Table.Data();
  TClientDataSet other;
  other.SetData(good);
  // Each shorter beginning, the empty one included, and each byte with one bit turned must be
  // refused. The cut is tried before the skip, so it is checked at 6 and 7 too.
  for (qsizetype size = 0; size < good.size(); ++size) {
    ASSERT_THROW(other.SetData(good.left(size)), TError) << size;
    QByteArray flipped = good;
    flipped[size] = char(flipped[size] ^ 0x10);
    // Bytes 6 and 7 are unused.
    if (size == 6 || size == 7) continue;
    ASSERT_THROW(other.SetData(flipped), TError) << size;
  }
  EXPECT_THROW(other.SetData(good + '\0'), TError);
  EXPECT_THROW(other.SetData("<?xml version=\"1.0\"?><table><row>"), TError);
  ExpectSame(other);

  // A checksum does not make a good table: here a field is named " ", which no list of fields can
  // tell from nothing.
  QByteArray blankName = good;
  const qsizetype place = blankName.indexOf("Id");
  ASSERT_GT(place, 0);
  // The replacement has the same length, so nothing after it moves. The checksum covers the data
  // from byte 12 on and sits at byte 8, low byte first; it is computed anew so that the refusal
  // comes from the name and not from the sum.
  blankName.replace(place, 2, "  ");
  qToLittleEndian(quint32(crc32(0, reinterpret_cast<const Bytef*>(blankName.data()) + 12,
                                uInt(blankName.size() - 12))),
                  blankName.data() + 8);
  EXPECT_THROW(other.SetData(blankName), TError);
  EXPECT_THROW(Table.AddField(" ", TFieldType::Integer), TError);

  const QString name = Folder.filePath("foreign.rdb");
  QFile file(name);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write("{\"header\":1}");
  file.close();
  try {
    other.LoadFromFile(name);
    ADD_FAILURE();
  } catch (const TError& error) {
    EXPECT_TRUE(error.Message().contains(name)) << error.what();
  }
  EXPECT_THROW(other.LoadFromFile(Folder.filePath("absent")), TError);
}

TEST_F(TableFile, ASmallFileCannotTakeAllMemory) {
  // A few columns whose bits say that only the last of many rows has a value.
  TClientDataSet sparse;
  for (const char* name : {"A", "B", "C", "D"}) sparse.AddField(name, TFieldType::Memo);
  sparse.Open();
  constexpr int rowCount = 20000;
  for (int i = 0; i < rowCount; ++i) sparse.Append(), sparse.Post();
  sparse.Edit();
  for (int i = 0; i < 4; ++i) sparse.SetString(i, "x");
  sparse.Post();
  // This comes to 1,920,000 bytes. A limit of half that must refuse each form, however small the
  // file itself is, and 100,000 bytes beyond it must suffice.
  const qsizetype needed = rowCount * 4 * 24;
  for (const char* name : {"a.rv3", "a.r3c", "a.xml"}) {
    const QString path = Folder.filePath(name);
    sparse.SaveToFile(path, QString(name) == "a.r3c");
    TClientDataSet other;
    EXPECT_THROW(other.LoadFromFile(path, needed / 2), TError) << name;
    EXPECT_NO_THROW(other.LoadFromFile(path, needed + 100000)) << name;
  }
}

TEST_F(TableFile, VisibleRowsAndCopies) {
  Table.SetFilter("Kind=601");
  Table.SetFiltered(true);
  Table.SetIndexFieldNames("Size");
  TClientDataSet part;
  // Carries over only the rows the filter shows, in index order, and the named fields in the order
  // given. Text becomes column 0 and Id column 1, and the first row is record 3, whose Size is
  // null.
  part.SetData(Table.VisibleData({"Text", "Id"}));
  ASSERT_EQ(part.FieldCount(), 2);
  ASSERT_EQ(part.RecordCount(), 3);
  EXPECT_EQ(part.AsInteger(1), 3);

  Table.SetFiltered(false);
  TClientDataSet other;
  other.AddField("text", TFieldType::Memo);
  other.AddField("ID", TFieldType::Float);
  other.Open();
  // With true, fields are matched by name regardless of case, though they stand in other columns
  // here and Id becomes a float. With false they go by position, so the Text of part would land in
  // Id below; that must fail and leave no row behind.
  other.CopyRowsFrom(Table, true);
  EXPECT_EQ(other.RecordCount(), Table.RecordCount());
  EXPECT_TRUE(other.Locate("Id;Text", {1, "Pump"}));
  const int count = Table.RecordCount();
  EXPECT_THROW(Table.CopyRowsFrom(part, false), TError) << "a text in the place of a number";
  EXPECT_EQ(Table.RecordCount(), count);
}

}  // namespace
