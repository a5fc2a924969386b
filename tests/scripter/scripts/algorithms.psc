// As other compilers of the language run it: the output is theirs.
{$mode objfpc}{$H+}
program Algo;
uses SysUtils, Math;
const N = 5; Eps = 1e-9; Primes: array[0..4] of Integer = (2, 3, 5, 7, 11);
type
  TVec = array[1..N] of Double; TMat = array[1..N] of TVec; TSet = set of 1..50; TCharSet = set of Char;
  TStack = record Items: array[0..99] of Integer; Top: Integer; end;
  TArr = array of Integer; TNames = array of string;
var m: TMat; b, x: TVec; i, j: Integer; st: TStack; s: string; cs: TCharSet; ns: TSet; q: TArr; c: Char; memo: array[0..50] of Int64; names: TNames; d: Double;
function IsOdd(n: Integer): Boolean; forward;
function IsEven(n: Integer): Boolean; begin if n = 0 then Result := True else Result := IsOdd(n - 1); end;
function IsOdd(n: Integer): Boolean; begin if n = 0 then Result := False else Result := IsEven(n - 1); end;
procedure Push(var s: TStack; v: Integer); begin s.Items[s.Top] := v; Inc(s.Top); end;
function Pop(var s: TStack): Integer; begin Dec(s.Top); Pop := s.Items[s.Top]; end;
function Fib(n: Integer): Int64;
begin
  if n < 2 then Exit(n);
  if memo[n] <> 0 then Exit(memo[n]);
  memo[n] := Fib(n - 1) + Fib(n - 2);
  Fib := memo[n];
end;
function Gcd(a, b: Integer): Integer; begin while b <> 0 do begin a := a mod b; i := a; a := b; b := i; end; Gcd := a; end;
procedure Hanoi(n: Integer; a, b, c: Char; var moves: Integer); begin if n = 0 then Exit; Hanoi(n - 1, a, c, b, moves); Inc(moves); Hanoi(n - 1, c, b, a, moves); end;
function Solve(a: TMat; b: TVec): TVec;
var i, j, k, p: Integer; f: Double; t: TVec; h: Double;
begin
  for k := 1 to N do
  begin
    p := k;
    for i := k + 1 to N do if Abs(a[i, k]) > Abs(a[p, k]) then p := i;
    if p <> k then begin t := a[k]; a[k] := a[p]; a[p] := t; h := b[k]; b[k] := b[p]; b[p] := h; end;
    for i := k + 1 to N do
    begin
      f := a[i, k] / a[k, k];
      for j := k to N do a[i, j] := a[i, j] - f * a[k, j];
      b[i] := b[i] - f * b[k];
    end;
  end;
  for i := N downto 1 do
  begin
    Result[i] := b[i];
    for j := i + 1 to N do Result[i] := Result[i] - a[i, j] * Result[j];
    Result[i] := Result[i] / a[i, i];
  end;
end;
function Words(const s: string): TNames;
var i, start, n: Integer;
begin
  n := 0; start := 1; SetLength(Result, 0);
  for i := 1 to Length(s) + 1 do
    if (i > Length(s)) or (s[i] = ' ') then
    begin
      if i > start then begin SetLength(Result, n + 1); Result[n] := Copy(s, start, i - start); Inc(n); end;
      start := i + 1;
    end;
end;
function Reverse(const s: string): string; var i: Integer; begin Result := ''; for i := Length(s) downto 1 do Result := Result + s[i]; end;
function BinarySearch(const a: array of Integer; v: Integer): Integer;
var lo, hi, mid: Integer;
begin
  lo := Low(a); hi := High(a); Result := -1;
  while lo <= hi do
  begin
    mid := (lo + hi) div 2;
    if a[mid] = v then Exit(mid) else if a[mid] < v then lo := mid + 1 else hi := mid - 1;
  end;
end;
procedure Roman(n: Integer; out r: string);
const V: array[1..13] of Integer = (1000, 900, 500, 400, 100, 90, 50, 40, 10, 9, 5, 4, 1);
      R2: array[1..13] of string = ('M', 'CM', 'D', 'CD', 'C', 'XC', 'L', 'XL', 'X', 'IX', 'V', 'IV', 'I');
var i: Integer;
begin r := ''; for i := 1 to 13 do while n >= V[i] do begin r := r + R2[i]; n := n - V[i]; end; end;
begin
  for i := 1 to N do begin for j := 1 to N do m[i, j] := 1 / (i + j - 1); b[i] := i; end;
  x := Solve(m, b); for i := 1 to N do Write(x[i]:0:2, ' '); WriteLn; WriteLn(m[2, 1]:0:3, ' ', b[5]:0:1);
  st.Top := 0; for i := 1 to 5 do Push(st, i * i); Write(Pop(st), ' ', Pop(st), ' '); WriteLn(st.Top);
  WriteLn(Fib(50), ' ', IsEven(10), ' ', Gcd(84, 36)); j := 0; Hanoi(6, 'A', 'B', 'C', j); WriteLn(j);
  names := Words('the  quick brown fox'); WriteLn(Length(names), names[3], ' ', Reverse('abcdef'));
  WriteLn(BinarySearch(Primes, 7), ' ', BinarySearch(Primes, 8)); Roman(1994, s); WriteLn(s);
  cs := ['a'..'e', 'z']; cs := cs - ['c']; s := ''; for c := 'a' to 'z' do if c in cs then s := s + c; WriteLn(s);
  ns := [1, 3, 5..8]; ns := ns * [3..6] + [20]; for i := 1 to 50 do if i in ns then Write(i, ' '); WriteLn(20 in ns, [3] <= ns, ns = [3, 5, 6, 20]);
  SetLength(q, 10); for i := 0 to 9 do q[i] := (i * 7) mod 10; for i := 0 to 8 do for j := i + 1 to 9 do if q[j] < q[i] then begin q[i] := q[i] xor q[j]; q[j] := q[i] xor q[j]; q[i] := q[i] xor q[j]; end; for i := 0 to 9 do Write(q[i]); WriteLn;
  d := 2; repeat d := d - (d * d - 2) / (2 * d); until Abs(d * d - 2) < Eps; WriteLn(d:0:8, ' ', Sqrt(2):0:8, ' ', Power(2, 10):0:0, ' ', Ln(Exp(1)):0:3);
  case 'k' of 'a'..'f': WriteLn(1); 'g'..'m': WriteLn(2); else WriteLn(3) end;
  try i := StrToInt('12x'); except on e: EConvertError do WriteLn('conv') else WriteLn('other') end;
  try try i := 0; j := 5 div i; finally Write('fin '); end; except on EDivByZero do WriteLn('div'); end;
  WriteLn(Format('%d %s %.2f %6.1f|%-6d|%3s', [1, 'x', 2.345, 3.14, 42, 'ab']), ' ', IntToStr(-5) + FloatToStr(1.5), ' ', UpperCase('abc') = 'ABC', ' ', Pos('c', 'abc'), ' ', Trim('  q '), '|', StringReplace('aXbX', 'X', 'y', [rfReplaceAll]));
  WriteLn(Max(3, 7), ' ', Min(2.5, 1.5):0:1, ' ', Abs(-3), ' ', Sqr(4), ' ', Odd(3), ' ', Ord('A'), Chr(66), ' ', Succ(3), Pred('b'), ' ', 10 / 4:0:2, ' ', Int(3.7):0:1, ' ', Frac(3.75):0:2);
end.
