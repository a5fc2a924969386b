#!/usr/bin/env python3
"""Makes the default component and fluid databases from the figures in data/source.

Run it after changing a figure there and commit both. With --check it writes nothing and fails when a
table is not what the figures give. data/source/README.md describes the figures.
"""

import csv
import json
import math
import re
import sys
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
SOURCE = ROOT / "data/source"
ICONS = ROOT / "data/icons"
TARGET = ROOT / "data/default/data"
# The program brings tables of earlier versions up to date.
VERSION = int(re.search(r"CurrentVersion = (\d+)",
                        (ROOT / "src/foundation/ProgramVersionU.h").read_text()).group(1))

# The numbers that a table's header names it by.
KINDS = {"Applicability": 1, "Booster": 2, "Boundary": 3, "CheckValve": 4, "Controller": 5,
         "GasRegulator": 7, "GeneralResistance": 8, "Insulation": 9, "Manufacturer": 10,
         "Material": 11, "Pipe": 12, "PipeSelection": 13, "PPData": 14, "PPInput": 15, "PPTable": 16,
         "ReliefDevice": 17, "Roughness": 18, "Scaling": 19, "SizeChange": 20, "SlurrySolid": 21,
         "TAPPIPulp": 22, "Valve": 23, "Palette": 24}

# Columns that explain a figure and are not stored.
NOTES = {"basis", "source", "check", "unconfirmed", "typical", "conflict", "maxDevPct", "maxDevOf",
         "standard", "pipe", "publishedK", "publishedKDash"}


def read(name):
    with open(SOURCE / f"{name}.csv", encoding="utf-8", newline="") as file:
        return list(csv.DictReader(file))


def value(text):
    """A cell as the number, truth value or text that it looks like."""
    if text in ("true", "false"):
        return text == "true"
    for kind in (int, float):
        try:
            return kind(text)
        except ValueError:
            pass
    return text


# --- Fitted curves ---------------------------------------------------------------------------------

EQUATIONS = {"poly": 3, "exp": 5, "power": 6, "logpoly": 8}


def curve(text, allowed, units, max_order=5, cross=False):
    """A curve written as "poly2 10..56: 23.75 0 -0.0027": equation, order, range of x, constants.

    `units` are the units of x and y as shown, those of the equation, and the unit groups.
    """
    equation, limits, *constants = text.replace(":", "").split()
    name = equation.rstrip("0123456789")
    low, high = limits.split("..")
    constants = [value(c) for c in constants]
    x, y, x_si, y_si, x_group, y_group = units
    return {
        "allowableFit": sum(1 << kind for kind in allowed),
        "C": constants + [0] * (7 - len(constants)),
        "eqnType": EQUATIONS[name],
        "polyOrder": int(equation[len(name):] or 0),
        "xUnit": x, "yUnit": y, "xSiUnit": x_si, "ySiUnit": y_si,
        "correlationCoefficientOrYieldStress": 0,
        "xGroup": x_group, "yGroup": y_group,
        "doFitAsSI": False, "useXCrossConvert": cross, "useYCrossConvert": cross,
        "minLimit": value(low), "maxLimit": value(high),
        "maxAllowablePolyOrder": max_order,
        "isCalculatedYieldStressSource": False,
    }


def curve_at(fit, x):
    c, kind = fit["C"], fit["eqnType"]
    if kind == 5:
        return math.exp(c[0] + c[1] * x)
    if kind == 6:
        return math.exp(c[0] + c[1] * math.log(x))
    if kind == 8:
        x = math.log(x)
    return sum(constant * x ** power for power, constant in enumerate(c))


def rounded(number, digits):
    number = float(f"{number:.{digits}g}")
    return int(number) if number.is_integer() else number


def points_of(fit, places, digits=5):
    """The table of points that belongs to a curve: x0, y0, x1, y1 ..."""
    if not any(fit["C"]):
        return []
    return [rounded(n, digits) for x in places for n in (x, curve_at(fit, x))]


def points(text):
    return [value(number) for pair in text.split() for number in pair.split(":")]


# --- Components ------------------------------------------------------------------------------------
# Each function makes the curves of one row and answers its tables of points, or None.

PERCENT_OPEN = range(10, 101, 10)


def valve(row, info):
    # K has no unit; the other definitions are flow coefficients.
    units = {0: (-1, -1, -1, -1, -1, -1), 2: (-1, 1454, -1, 1451, -1, 36)}
    units = units.get(info["definedBy"], (-1, 1451, -1, 1451, -1, 36))
    info["curveFit"] = curve(info["curveFit"], [3, 5, 6], units)
    return points_of(info["curveFit"], PERCENT_OPEN)


def controller(row, info):
    info["CurveFit"] = curve(info["CurveFit"], [3, 4], (-1, 1451, -1, 1451, -1, 36))
    return points_of(info["CurveFit"], PERCENT_OPEN)


def boundary(row, info):
    units = (info["flowUnit"], info["pressureLossUnit"], 851, 601, 18, 13)
    fit = curve(info["curveFit"], [3], units, max_order=2)
    info["curveFit"] = fit
    # The limits are pressures; pressure = C2 flow^2.
    low, high = fit["minLimit"], fit["maxLimit"]
    pressures = [low + (high - low) * i / 8 for i in range(9)]
    return [rounded(n, 5) for p in pressures for n in (math.sqrt(p / fit["C"][2]), p)]


def general_resistance(row, info):
    if row["kind"] != "904":
        return None
    info["curveFit"] = curve(info["curveFit"], [3, 6, 8], (-1,) * 6)
    return points(row["points"])


def booster(row, info):
    kind = row["kind"]
    if kind in ("502", "505"):
        pump = kind == "502"
        units = (353, 1551, 351, 1551, 30, 38) if pump else (-1,) * 6
        fit = info["slipData"] = curve(info["slipData"], [8] if pump else [1, 3], units)
        places = [x for x in (1, 3, 10, 30, 100, 300, 1000, 3000, 10000, 30000, 60000)
                  if x <= fit["maxLimit"]]
        if not pump:
            return {"performanceFactor": []}
        # Slip ends at 0, which the rounded constants miss by a little.
        return {"slipData": [0 if abs(n) < 1e-6 else n for n in points_of(fit, places)]}
    # Heads of pumps, pressures of fans.
    head = (861, 1351, 501, 601, 18, 28)
    capacity, npsh = (head, head) if kind == "501" else ((861, 601, 501, 601, 18, 13),
                                                         (861, 605, 501, 601, 18, 13))
    info["cCurveFit"] = curve(info["cCurveFit"], [3], capacity, cross=True)
    info["eCurveFit"] = curve(info["eCurveFit"], [3], (861, -1, 501, -1, 18, -1))
    info["nCurveFit"] = curve(info["nCurveFit"], [3], npsh, cross=True)
    flows = [info["maxCurveFlow"] * i / 8 for i in range(9)]
    tables = {"capacity": points_of(info["cCurveFit"], flows, 6),
              "efficiency": points_of(info["eCurveFit"], flows, 6)}
    if kind == "501":
        tables["npsh"] = points_of(info["nCurveFit"], flows, 6)
    return tables


def components(name, tables=lambda row, info: None):
    """Header rows have component 0 and stand before the components of their kind."""
    items = []
    for row in read(name):
        kind, component = int(row["kind"]), int(row["component"])
        group = kind // 100
        item = {"group": group, "kind": kind, "component": component,
                "parent": kind if component else group, "manufacturer": 1, "name": row["name"],
                "materials": "1" if component else "", "applications": "1" if component else ""}
        if component:
            other = {"kind", "component", "name", "points"} | NOTES
            info = {key: value(text) for key, text in row.items() if text and key not in other}
            blob = tables(row, info)
            if blob is not None:
                item["blobData"] = blob
            item["addInfo"] = info
        # New elements and the examples find it by its name.
        item["canDelete"] = False
        items.append(item)
    return items


def pipes():
    names = {row["Kind"]: row["Name"] for row in read("palette")}
    items, sizes = [], {}
    for row in read("pipes"):
        kind, size = int(row["kind"]), int(row["size_id"])
        common = {"group": 2, "kind": kind}
        if not any(item["kind"] == kind for item in items[-1:]):
            items.append(common | {"component": 0, "parent": 2, "manufacturer": 1,
                                   "name": names[row["kind"]], "materials": "", "applications": "",
                                   "canDelete": False})
        if (kind, size) not in sizes:
            sizes[kind, size] = []
            items.append(common | {
                "component": size, "parent": kind, "manufacturer": 1, "name": row["size_name"],
                "materials": str(kind - 199), "applications": "1", "blobData": sizes[kind, size],
                "addInfo": {"diameterUnit": 402, "maxOpPressureUnit": 1210}, "canDelete": False})
        sizes[kind, size].append({"className": row["class_name"],
                                  "insideDiameter": value(row["inside_mm"]),
                                  "outsideDiameter": value(row["outside_mm"]),
                                  "maxOpPressure": value(row["max_pressure_bar_g"])})
    return items


# --- Other tables ----------------------------------------------------------------------------------


def insulation():
    items = []
    for row in read("insulation"):
        data = {"fixedTKValue": 0, "fixedTKUnit": 701}
        if row["curve"]:
            units = (int(row["x_unit"]), int(row["y_unit"]), 652, 701, 14, 15)
            data["tkData"] = curve(row["curve"], [1, 3], units)
        else:
            data["fixedTKValue"] = value(row["fixed_value"])
            data["fixedTKUnit"] = int(row["fixed_unit"])
            data["tkData"] = curve("poly0 -20..1000: 0", [1, 3], (653, 702, 652, 701, 14, 15))
        items.append({"id": int(row["id"]), "name": row["name"],
                      "insulationType": 1 if row["curve"] else 0, "tkData": data,
                      "tableData": points(row["points"]), "canDelete": False})
    return items


def camel(name):
    first, *rest = name.split("_")
    return first + "".join(part.capitalize() for part in rest)


def plain(name, texts=("name",), can_delete=True):
    """A table whose columns are its members."""
    items = []
    for row in read(name):
        item = {camel(key): text if key in texts else value(text)
                for key, text in row.items() if key not in NOTES}
        if can_delete:
            item["canDelete"] = False
        items.append(item)
    return items


def roughness():
    items = plain("roughness")
    for item in items:
        item["absoluteRoughnessUnit"] = item.pop("unit")
    return [{key: item[key] for key in ("name", "material", "absoluteRoughness",
                                        "absoluteRoughnessUnit", "canDelete")} for item in items]


def fluids():
    items = plain("fluids", ("name", "formula", "alternateName"))
    for item in items:
        if item["mixtureData"]:
            item["mixtureData"] = json.loads(item["mixtureData"])
        else:
            del item["mixtureData"]
    return items


def palette():
    """One picture an element kind; the groups have none."""
    items = []
    for row in read("palette"):
        icon = ICONS / f"{row['Kind']}.svg"
        item = {key.lower(): value(row[key]) for key in ("Group", "Kind", "Parent", "Name", "Cost")}
        if icon.exists():
            drawing = re.sub(r"<title>.*</title>", "", icon.read_text(encoding="utf-8"))
            item["blobData"] = re.sub(r"\s*\n\s*", "", drawing)
        item["available"] = value(row["Available"])
        items.append(item)
    return items


def names(*texts):
    return [{"id": i, "name": text, "canDelete": False} for i, text in enumerate(texts, 1)]


TABLES = {
    "Applicability": lambda: names(
        "General", "Clean liquids", "Drinking water", "Fire water", "Waste water and sewage",
        "Slurries", "Pulp stock", "Corrosive fluids", "Food", "Gases", "Steam", "Vacuum"),
    "Booster": lambda: components("booster", booster),
    "Boundary": lambda: components("boundary", boundary),
    "CheckValve": lambda: components("checkvalve"),
    "Controller": lambda: components("controller", controller),
    "GasRegulator": lambda: components("gasregulator"),
    "GeneralResistance": lambda: components("generalresistance", general_resistance),
    "Insulation": insulation,
    "Manufacturer": lambda: names("Generic"),
    "Material": lambda: plain("materials"),
    "Pipe": pipes,
    "PipeSelection": lambda: plain("pipe-selection", can_delete=False),
    "Palette": palette,
    "PPData": fluids,
    "PPInput": lambda: [],
    "PPTable": lambda: [],
    "ReliefDevice": lambda: components("reliefdevice"),
    "Roughness": roughness,
    "Scaling": lambda: plain("scaling"),
    "SizeChange": lambda: plain("reducers"),
    "SlurrySolid": lambda: plain("solids"),
    "TAPPIPulp": lambda: plain("pulps"),
    "Valve": lambda: components("valve", valve),
}


def layout(data, indent=""):
    """JSON for a reader: what fits on a line stands on a line."""
    line = json.dumps(data, ensure_ascii=False)
    if len(indent) + len(line) <= 120 or not isinstance(data, (dict, list)) or not data:
        return line
    inner = indent + "  "
    if isinstance(data, dict):
        parts = [f"{json.dumps(key)}: {layout(item, inner)}" for key, item in data.items()]
        return "{\n" + inner + f",\n{inner}".join(parts) + f"\n{indent}}}"
    if not isinstance(data[0], (dict, list)):  # numbers: as many to a line as fit
        lines, current = [], ""
        for part in json.dumps(data)[1:-1].split(", "):
            if len(inner) + len(current) + len(part) > 118:
                lines.append(current.rstrip())
                current = ""
            current += part + ", "
        lines.append(current.rstrip(", "))
        return "[\n" + inner + f"\n{inner}".join(lines) + f"\n{indent}]"
    return "[\n" + inner + f",\n{inner}".join(layout(item, inner) for item in data) + f"\n{indent}]"


def main():
    check = sys.argv[1:] == ["--check"]
    TARGET.mkdir(parents=True, exist_ok=True)
    stale = []
    for name, make in TABLES.items():
        table = {"header": {"kind": KINDS[name], "version": VERSION}, "items": make()}
        text = layout(table) + "\n"
        path = TARGET / f"{name}.rdb"
        if check:
            if not path.exists() or path.read_text(encoding="utf-8") != text:
                stale.append(path.name)
        else:
            path.write_text(text, encoding="utf-8", newline="\n")
    if stale:
        sys.exit(f"Not what data/source gives, run {sys.argv[0]}: {', '.join(stale)}")


if __name__ == "__main__":
    main()
