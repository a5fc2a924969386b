// What the test scripts may use: Print, and classes that show each way in which the program lends
// its objects to scripts.
#pragma once

#include <map>

#include "scripter/ScripterU.h"

// A record with named values, made and freed by scripts.
struct TBag {
  struct TPart {
    double Size = 0;
  };
  std::map<QString, TScriptValue> Values;
  std::map<QString, TPart> Parts;
  static inline int Alive = 0;
  TBag() { ++Alive; }
  TBag(const TBag& other) : Values(other.Values) { ++Alive; }
  ~TBag() { --Alive; }
};

// Something like a network: it hands out elements, and can be closed by the script that uses it.
struct TPlant {
  struct TElement {
    int Id = 0;
    double Size = 0;
  };
  std::map<int, std::unique_ptr<TElement>> Elements;
  QStringList Log;
};

class TTestLibrary : public TScriptLibrary {
 public:
  explicit TTestLibrary(QString* output) : FOutput(output) {}
  QString LibraryName() const override { return "Testing"; }

  void Init(TScripter& scripter) override {
    scripter.AddRoutine("Print(...)", [this](TScriptCall& call) {
      QStringList texts;
      for (int i = 0; i < call.Count(); ++i) texts += TScripter::Display(call.Argument(i));
      *FOutput += texts.join(' ') + "\n";
    });
    // As programs in Pascal print.
    const auto write = [this](TScriptCall& call) {
      for (int i = 0; i < call.Count(); ++i)
        *FOutput +=
            call.Argument(i).Type() == TScriptType::Boolean ? call.Text(i).toUpper() : call.Text(i);
    };
    scripter.AddRoutine("Write(...)", write);
    scripter.AddRoutine("WriteLn(...)", [this, write](TScriptCall& call) {
      write(call);
      *FOutput += "\n";
    });
    scripter.AddRoutine("Fail(Text)", [](TScriptCall& call) {
      throw std::runtime_error(call.Text(0).toStdString());
    });
    // Runs a routine of the script from inside a routine of the program.
    scripter.AddRoutine("Run(Name, Value?)", [](TScriptCall& call) {
      std::vector<TScriptValue> arguments;
      if (call.Count() > 1) arguments.push_back(call.Argument(1));
      call.SetResult(call.Scripter().Call(call.Text(0), arguments));
    });

    auto& bag = scripter.AddClass<TBag>("TBag");
    bag.ClassMethod("Create: TBag", [](TScriptCall& call) {
      call.SetResult(call.Scripter().Owned(std::make_unique<TBag>()));
    });
    bag.DefaultProperty(
        "Value[Name]",
        [](TScriptCall& call) { call.SetResult(call.Self<TBag>().Values[call.Text(0)]); },
        [](TScriptCall& call) { call.Self<TBag>().Values[call.Text(0)] = call.Value(); });
    bag.Property("Count: Integer",
                 [](TScriptCall& call) { call.SetResult(int(call.Self<TBag>().Values.size())); });
    // A part that lives in the bag.
    bag.Property("Part[Name]: TPart", [](TScriptCall& call) {
      TBag* self = &call.Self<TBag>();
      call.SetResult(call.Scripter().Found<TBag::TPart>(
          [self, owner = call.SelfValue(), name = call.Text(0)]() -> TBag::TPart* {
            return owner.Object()->Pointer() ? &self->Parts[name] : nullptr;
          }));
    });
    auto& part = scripter.AddClass<TBag::TPart>("TPart");
    part.Property(
        "Size: Float", [](TScriptCall& call) { call.SetResult(call.Self<TBag::TPart>().Size); },
        [](TScriptCall& call) { call.Self<TBag::TPart>().Size = call.Value().ToFloat(); });
    // Runs a script while it works on the bag.
    bag.Method("Visit(Routine): Integer", [](TScriptCall& call) {
      TBag& self = call.Self<TBag>();
      call.Scripter().Call(call.Text(0));
      call.SetResult(int(self.Values.size()));
    });

    auto& element = scripter.AddClass<TPlant::TElement>("TElement");
    element.Property("Id: Integer",
                     [](TScriptCall& call) { call.SetResult(call.Self<TPlant::TElement>().Id); });
    element.DefaultProperty(
        "Property[Name]",
        [](TScriptCall& call) { call.SetResult(call.Self<TPlant::TElement>().Size); },
        [](TScriptCall& call) { call.Self<TPlant::TElement>().Size = call.Value().ToFloat(); });

    auto& plant = scripter.AddClass<TPlant>("TPlant");
    plant.Property("Element[Id]: TElement", [this](TScriptCall& call) {
      const int id = call.Integer(0);
      call.SetResult(call.Scripter().Found<TPlant::TElement>([this, id]() -> TPlant::TElement* {
        if (!Plant) return nullptr;
        const auto found = Plant->Elements.find(id);
        return found == Plant->Elements.end() ? nullptr : found->second.get();
      }));
    });
    plant.Method("GetElements(var Ids, Least?): Integer", [](TScriptCall& call) {
      TScriptItems ids;
      for (const auto& entry : call.Self<TPlant>().Elements)
        if (call.Count() < 2 || entry.first >= call.Integer(1)) ids.emplace_back(entry.first);
      call.SetResult(int(ids.size()));
      call.SetArgument(0, TScriptValue::Array(std::move(ids)));
    });
    plant.WalksOver([](TScriptCall& call) {
      TScriptItems ids;
      for (const auto& entry : call.Self<TPlant>().Elements) ids.emplace_back(entry.first);
      call.SetResult(TScriptValue::Array(std::move(ids)));
    });
    plant.Method("GetData(var Data): Boolean", [](TScriptCall& call) {
      auto* data = call.Object<TBag>(0);
      TScriptValue made;
      if (!data) {
        auto fresh = std::make_unique<TBag>();
        data = fresh.get();
        made = call.Scripter().Owned(std::move(fresh));
      } else {
        made = call.Argument(0);
      }
      data->Values["n" + QString::number(data->Values.size())] = TScriptValue(1);
      call.SetArgument(0, made);
      call.SetResult(true);
    });
    plant.Method("Delete(Id)",
                 [](TScriptCall& call) { call.Self<TPlant>().Elements.erase(call.Integer(0)); });
    plant.Property("Name: String", [](TScriptCall& call) { call.SetResult("Plant"); });
    plant.Method("Close", [this](TScriptCall& call) {
      call.Self<TPlant>();
      FLife.reset();
      Plant.reset();
    });
    Plant = std::make_unique<TPlant>();
    for (int i = 1; i <= 5; ++i)
      Plant->Elements[i] = std::make_unique<TPlant::TElement>(TPlant::TElement{i, i * 10.0});
    scripter.SetConstant("Plant", scripter.Borrowed(Plant.get(), std::weak_ptr<const void>(FLife)));
  }

  std::unique_ptr<TPlant> Plant;

 private:
  QString* FOutput;
  std::shared_ptr<int> FLife = std::make_shared<int>();
};
