// Network files of the previous major version, written here record by record.
#pragma once

#include "foundation/ExtStreamU.h"

// Builds a file in memory by appending fields to Stream, so the order of calls is the layout. The
// constructor writes the header; then come a count and its nodes, a count and its pipes, and the
// trailer. Count does not check how many records follow, and the version decides which optional
// parts are written.
class TOldFile {
 public:
  explicit TOldFile(int version, bool isGas = false) : FVersion(version) {
    Short("Rivulet", 10);
    Stream.WriteInteger(version);
    // Header size grows with the version: 9 bytes for 1014, but 1 + 256 * 11 + 256 + 9 = 3082 for
    // 1044 without gas.
    Skip((version >= 1044 ? 1 : 0) + (version >= 1015 ? 256 * (isGas ? 10 : 11) : 0) +
         (version >= 1029 ? 256 : 0) + 9);
  }

  void Count(int count) {
    Stream.WriteInteger(0);
    Stream.WriteInteger(count);
  }
  // A fixed field of length + 1 bytes: the text's size, the text, then zeros. "ft" with length 10
  // gives 2, 'f', 't' and eight zeros. Longer text would widen the field and shift all that
  // follows.
  void Short(const char* text, int length) {
    QByteArray bytes(length + 1, '\0');
    const QByteArray value(text);
    bytes[0] = char(value.size());
    bytes.replace(1, value.size(), value);
    Stream.WriteBytes(bytes);
  }
  // Filler is nonzero, so a reader that takes it for a value does not get a harmless 0.
  void Skip(int bytes) { Stream.WriteBytes(QByteArray(bytes, '\x55')); }
  void Doubles(std::initializer_list<double> values) {
    for (double value : values) Stream.WriteDouble(value);
  }

  void Common(const char* name, int x, int y, int number, int connections) {
    Stream.WriteInteger(1009);
    Short(name, 20);
    for (int value : {x, y}) Stream.WriteInteger(value);
    Skip(1);
    for (int value : {number, connections}) Stream.WriteInteger(value);
    Doubles({0, 20});
    Short("C", 10);
    Doubles({1000, 0, 0});
    Skip(5);
    Stream.WriteInteger(0);
  }
  // Writes only what all node types share; the caller appends the fields of the type, as OldSample
  // does for the pump.
  void Node(int type, const char* name, int x, int y, int number, int connections) {
    Stream.WriteByte(quint8(type));
    Common(name, x, y, number, connections);
    Skip(12);
    Doubles({3});
    Short("ft", 10);
    Doubles({-7, -25});
    Short("m3/h", 10);
    Doubles({0, 2});
    Short("bar a", 10);
    Doubles({0});
  }
  void Exit(int neighbour) {
    Stream.WriteInteger(1031);
    Doubles({0});
    Stream.WriteInteger(neighbour);
  }
  void Pipe(int from, int to, bool isBranch) {
    Common("pipe", 0, 0, 0, 0);
    for (int value : {1012, from, to}) Stream.WriteInteger(value);
    Skip(49);
    Doubles({100});
    Short("ft", 10);
    Doubles({0});
    Stream.WriteByte(0);
    Short("PVC", 40);
    Short("4", 10);
    Doubles({102});
    Short("mm", 10);
    Doubles({0.102, 0.001});
    Skip(84);
    Doubles({0.05});
    Short("mm", 10);
    Skip(1);
    Doubles({140});
    Stream.WriteByte(0);
    Stream.WriteInteger(255);
    // Older versions end the pipe record before these four flags.
    if (FVersion >= 1026)
      for (int branch : {0, 0, isBranch ? 1 : 0, 0}) Stream.WriteByte(quint8(branch));
  }
  void Trailer(int grid) {
    Short("Water", 30);
    Stream.WriteInteger(grid);
    if (FVersion >= 1016) {
      Short("Client", 40);
      Short("Title", 40);
      Short("Notes", 200);
      Short("Ada", 40);
      Short("Grace", 40);
    }
  }

  TExtStream Stream;

 private:
  int FVersion;
};

// Boundary 1, pump 2 discharging to tee 3, its branch to flow boundary 4, and boundary 5.
inline TOldFile OldSample(int version, bool isGas = false) {
  TOldFile file(version, isGas);
  // Must equal the number of Node calls below; pipes refer to nodes by the numbers 1 to 5 given
  // there.
  file.Count(5);
  file.Node(2, "source", 107, 100, 1, 1);
  file.Node(6, "pump", 207, 100, 2, 2);
  // The pump's exit names node 3, the tee.
  file.Exit(3);
  file.Stream.WriteInteger(1000);
  file.Short("P1", 30);
  file.Doubles({0, 0, 0, 0, 0, 2900, 8, 0});
  file.Short("in", 10);
  file.Doubles({0, 0});
  file.Node(4, "tee", 307, 100, 3, 3);
  file.Exit(0);
  file.Stream.WriteInteger(1026);
  file.Short("Tee", 30);
  file.Stream.WriteInteger(1);
  file.Doubles({0.5});
  file.Skip(1);
  file.Doubles({5, 0.2});
  file.Stream.WriteByte(1);
  file.Skip(1);
  file.Node(3, "demand", 307, 300, 4, 1);
  file.Skip(4);
  file.Stream.WriteByte(1);
  file.Node(2, "end", 407, 100, 5, 1);
  file.Count(4);
  file.Pipe(1, 2, false);
  file.Pipe(2, 3, false);
  // The only pipe with the branch flag, which sets the third of its four bytes from version 1026
  // on.
  file.Pipe(3, 4, true);
  file.Pipe(3, 5, false);
  file.Trailer(20);
  return file;
}
