// As other compilers of the language run it: the output is theirs.
{$mode objfpc}{$H+}
uses SysUtils;
type
  TColor = (Red, Green, Blue); TColors = set of TColor;
  TNode = record Name: string; Next: Integer; Value: Double; end;
  TTable = array[TColor] of array[0..2] of Integer;
  TProc = procedure(var x: Integer); TOp = function(a, b: Integer): Integer;
var nodes: array[1..10] of TNode; head, count, i, k: Integer; col: TColor; cols: TColors; tab: TTable; ops: array[0..1] of TOp; p: TProc; s, t: string; ch: Char; a2: array[0..1, 0..1] of array[1..2] of Integer; e: Extended; by: Byte; big: Int64; u: Cardinal;
procedure Add(const name: string; v: Double); begin Inc(count); nodes[count].Name := name; nodes[count].Value := v; nodes[count].Next := head; head := count; end;
function Plus(a, b: Integer): Integer; begin Result := a + b; end;
function Times(a, b: Integer): Integer; begin Result := a * b; end;
procedure Double2(var x: Integer); begin x := x * 2; end;
function Apply(f: TOp; const v: array of Integer; start: Integer): Integer; var i: Integer; begin Result := start; for i := 0 to High(v) do Result := f(Result, v[i]); end;
function Count2(n: Integer = 3; const sep: string = ','): string; var i: Integer; begin Result := ''; for i := 1 to n do begin if i > 1 then Result := Result + sep; Result := Result + IntToStr(i); end; end;
function Outer(x: Integer): Integer;
var acc: Integer;
  procedure Inner(d: Integer); begin if d = 0 then Exit; acc := acc + d * x; Inner(d - 1); end;
begin acc := 0; Inner(3); Result := acc; end;
begin
  Add('a', 1); Add('b', 2); Add('c', 3); i := head; while i <> 0 do with nodes[i] do begin Write(Name, Value:0:1, ' '); i := Next; end; WriteLn;
  for col := Red to Blue do for k := 0 to 2 do tab[col, k] := Ord(col) * 10 + k; WriteLn(tab[Blue, 1], tab[Green][2]);
  cols := [Red, Blue]; Exclude(cols, Red); Include(cols, Green); for col := Red to Blue do Write(col in cols, ' '); WriteLn;
  ops[0] := @Plus; ops[1] := @Times; WriteLn(ops[0](3, 4), ops[1](3, 4), ' ', Apply(@Times, [1, 2, 3, 4], 1), Apply(@Plus, [5], 0)); p := @Double2; k := 21; p(k); WriteLn(k);
  WriteLn(Count2, '|', Count2(2), '|', Count2(4, '-'), '|', Outer(2));
  s := 'Hello'; s[1] := 'J'; t := s + ' ' + s; Delete(t, 1, 3); Insert('>>', t, 2); WriteLn(t, Length(t), Copy(t, 2, 3), LowerCase(t)); for ch in s do Write(Ord(ch), ' '); WriteLn;
  a2[1, 0][2] := 9; a2[0, 1] := a2[1, 0]; a2[1, 0][2] := 1; WriteLn(a2[0, 1, 2], a2[1, 0, 2]);
  e := 1; for i := 1 to 20 do e := e * i; WriteLn(1.5e3:0:1, ' ', 1 / 3:0:10, ' ', -2.5:8:2, '|', 42:6, '|', 'x':3);
  big := 1; for i := 1 to 40 do big := big * 2; WriteLn(big, ' ', big div 1000, ' ', big mod 1000); by := 200; WriteLn(by + 100); u := 3000000000; WriteLn(u);
  i := 10; while True do begin Dec(i); if i mod 2 = 0 then Continue; if i < 4 then Break; Write(i, ' '); end; WriteLn(i);
  for i := 3 downto 1 do begin for k := 1 to 3 do begin if k > i then Break; Write(k); end; Write(','); end; WriteLn;
  WriteLn((1 = 1) and not (2 > 3) or False, ' ', (5 and 6) = 4, ' ', 'a' < 'b', ' ', 'abc' < 'abd', ' ', 'B' < 'a');
  repeat i := i + 1; if i = 2 then Continue until i > 3; WriteLn(i);
  if i > 3 then if i > 100 then WriteLn('big') else WriteLn('small');
end.
