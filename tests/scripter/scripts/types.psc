// As other compilers of the language run it: the output is theirs.
program Demo(output);
{$mode objfpc}{$H+}
uses SysUtils, Classes, Math, StrUtils, DateUtils;
type
  TKind = (kPump, kPipe, kTank);
  TIndex = 1..5;
  TFunc = function(x: Double): Double;
  TPoint = record X, Y: Double; end;
  TRow = array[TIndex] of Integer;
var
  count: array[Boolean] of Integer;
  names: array[TKind] of string = ('pump', 'pipe', 'tank');
  letters: array['a'..'z'] of Integer;
  rows: array[TIndex, TKind] of Integer;
  r: TRow;
  k: TKind; c: Char; i, j: Integer; b: Boolean; s: string;
function Square(x: Double): Double; begin Square := x * x; end;
function Half(x: Double): Double; begin Half := x / 2; end;
function Integrate(f: TFunc; a, b: Double; n: Integer): Double;
var i: Integer; h: Double;
begin
  h := (b - a) / n; Result := 0;
  for i := 0 to n - 1 do Result := Result + f(a + (i + 0.5) * h) * h;
end;
function Sum(const a: array of Integer): Integer;
var i: Integer;
begin
  Sum := 0;
  for i := 0 to High(a) do Sum := Sum + a[i];
  if Sum > 100 then Sum := 100;
end;
procedure Fill(var a: array of Integer; v: Integer);
var i: Integer;
begin for i := Low(a) to High(a) do a[i] := v + i; end;
function Count3: Integer;
begin
  Count3 := 3;
  if Count3 > 2 then Count3 := Count3 + 1;
end;
begin
  for i := 1 to 10 do Inc(count[Odd(i)]);
  WriteLn(count[True], ' ', count[False]);
  for k := Low(TKind) to High(TKind) do Write(names[k], ' '); WriteLn;
  s := 'hello world';
  for c := 'a' to 'z' do letters[c] := 0;
  for i := 1 to Length(s) do if s[i] in ['a'..'z'] then Inc(letters[s[i]]);
  WriteLn(letters['l'], ' ', letters['o'], ' ', letters['z']);
  rows[2, kPipe] := 7; rows[5, kTank] := rows[2, kPipe] * 2;
  WriteLn(rows[5, kTank], ' ', rows[1, kPump], ' ', Low(rows), ' ', High(rows));
  Fill(r, 10); WriteLn(r[1], ' ', r[5], ' ', Low(r), ' ', High(r), ' ', Sum(r));
  WriteLn(Integrate(@Square, 0, 3, 1000):0:4, ' ', Integrate(@Half, 0, 2, 10):0:3);
  WriteLn(Count3);
  for c in ['a'..'e'] do Write(c); WriteLn;
  WriteLn(Ord(High(TKind)), ' ', High(TIndex), ' ', Low(Byte), ' ', High(Byte));
  WriteLn(FormatFloat('0000#.000', 7.125), ' ', FormatFloat('0.#0#', 1.5), ' ', FormatFloat('#,##0.00', 1234567.891));
  b := TKind(1) = kPipe; WriteLn(b);
end.
