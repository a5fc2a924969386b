#!/usr/bin/env python3
"""Tells how the results of networks differ between two folders (or two files) of result files.

RIVULET_RESULTS=/tmp/before build/release/document_tests --gtest_filter='ResultFiles.*'
writes them; after a change, write another folder and compare:

scripts/compare-results.py /tmp/before /tmp/after
"""

import argparse
import math
from collections import defaultdict
from pathlib import Path

# Of what is largest in its network, a value counts as at least this, so that rounding where next to
# nothing flows does not stand above all else.
LEAST_SHARE = 0.01


class Network:
    def __init__(self, path):
        result, header, *rows = path.read_text(encoding="utf-8").splitlines() or ["result none", ""]
        self.result = result.split()[1]
        self.columns = header.split()[2:-1]
        self.kinds, self.values, self.warnings = {}, {}, {}
        for row in rows:
            number, kind, *values, warnings = row.split(" ")
            self.kinds[number] = kind
            self.values[number] = [float(value) for value in values]
            self.warnings[number] = warnings

    def largest(self, column):
        values = (abs(row[column]) for row in self.values.values())
        return max((value for value in values if math.isfinite(value)), default=0)


class Difference:
    """The largest one between two calculations of a network, and where it is."""

    def __init__(self, name, before, after):
        self.name = name
        self.size = 0
        self.text = ""
        self.has_other_result = before.result != after.result
        self.has_other_warnings = before.warnings != after.warnings
        if self.has_other_result:
            self.size = math.inf
            self.text = f"result {before.result} -> {after.result}"
            return
        if before.result != "0":  # of what is not solved, nothing is worth a comparison
            return
        if before.kinds != after.kinds:
            self.size = math.inf
            self.text = "has other elements"
            return
        for column, title in enumerate(before.columns):
            least = LEAST_SHARE * max(before.largest(column), after.largest(column))
            for number, values in before.values.items():
                self.add(number, before.kinds[number], title, values[column],
                         after.values[number][column], least)
        if not self.text and self.has_other_warnings:
            number = next(n for n in before.warnings if before.warnings[n] != after.warnings[n])
            self.text = (f"warnings of {number} (kind {before.kinds[number]}): "
                         f"{before.warnings[number]} -> {after.warnings[number]}")

    def add(self, number, kind, title, old, new, least):
        if old == new or (math.isnan(old) and math.isnan(new)):
            return
        size = abs(new - old) / max(abs(old), abs(new), least)
        if not size <= self.size:
            self.size = size if size == size else math.inf
            self.text = f"{title} of {number} (kind {kind}): {old:.9g} -> {new:.9g}"


def files_in(path):
    if path.is_file():
        return {path.stem: path}
    return {str(file.relative_to(path).with_suffix("")): file for file in path.rglob("*.txt")}


def main():
    parser = argparse.ArgumentParser(description=__doc__,
                                     formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("before", type=Path)
    parser.add_argument("after", type=Path)
    parser.add_argument("--above", type=float, default=1e-6,
                        help="list relative differences above this (%(default)s)")
    parser.add_argument("--most", type=int, default=50, help="list so many (%(default)s)")
    arguments = parser.parse_args()

    before, after = files_in(arguments.before), files_in(arguments.after)
    if arguments.before.is_file() and arguments.after.is_file():
        after = dict(zip(before, after.values()))
    for title, alone in (("before", before.keys() - after.keys()),
                         ("after", after.keys() - before.keys())):
        if alone:
            print(f"{len(alone)} networks only {title}, such as {min(alone)}")
    names = sorted(before.keys() & after.keys())
    if not names:
        raise SystemExit("error: no file stands in both")

    found, groups = [], defaultdict(list)
    unsolved = defaultdict(lambda: [0, 0])
    for name in names:
        old, new = Network(before[name]), Network(after[name])
        difference = Difference(name, old, new)
        group = name.rpartition("/")[0] or "all"
        groups[group].append(difference)
        unsolved[group][0] += old.result != "0"
        unsolved[group][1] += new.result != "0"
        if difference.size > arguments.above or difference.has_other_warnings:
            found.append(difference)

    found.sort(key=lambda difference: -difference.size)
    for difference in found[:arguments.most]:
        print(f"{difference.size:9.2g}  {difference.name}: {difference.text}")
    if len(found) > arguments.most:
        print(f"... and {len(found) - arguments.most} more")

    print(f"\n{'':24}{'networks':>9}{'unsolved':>14}{'differ':>8}{'> 0.1 %':>9}{'> 1 %':>7}"
          f"{'warnings':>10}{'largest':>10}")
    for group, differences in sorted(groups.items()):
        sizes = [d.size for d in differences if not d.has_other_result]
        counts = [sum(size > limit for size in sizes) for limit in (arguments.above, 1e-3, 1e-2)]
        warnings = sum(d.has_other_warnings for d in differences)
        old, new = unsolved[group]
        print(f"{group:24}{len(differences):9}{f'{old} -> {new}':>14}{counts[0]:8}{counts[1]:9}"
              f"{counts[2]:7}{warnings:10}{max(sizes, default=0):10.2g}")


if __name__ == "__main__":
    main()
