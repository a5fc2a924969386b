// As other compilers of the language run it: the output is theirs.
{$mode objfpc}{$H+}
uses SysUtils;
type
  TItem = record Id: Integer; Name: string; Flows: array[1..3] of Double; end;
  TItems = array of TItem;
  TMatrix = array[1..3, 1..3] of Double;
  TCompare = function(const a, b: TItem): Boolean;
var items, copy2: TItems; m, n: TMatrix; i, j, k: Integer; total: Double; t: TItem; w: string;
procedure Init(var it: TItem; id: Integer; const name: string);
var i: Integer;
begin it.Id := id; it.Name := name; for i := 1 to 3 do it.Flows[i] := id * i; end;
function ById(const a, b: TItem): Boolean; begin Result := a.Id < b.Id; end;
function ByName(const a, b: TItem): Boolean; begin Result := a.Name < b.Name; end;
procedure Sort(var list: TItems; less: TCompare);
var i, j: Integer; t: TItem;
begin
  for i := 0 to High(list) do for j := i + 1 to High(list) do
    if less(list[j], list[i]) then begin t := list[i]; list[i] := list[j]; list[j] := t; end;
end;
procedure Show(const list: TItems);
var i: Integer;
begin for i := 0 to High(list) do Write(list[i].Id, list[i].Name, ' '); WriteLn; end;
procedure Mul(const a, b: TMatrix; var c: TMatrix);
var i, j, k: Integer;
begin
  for i := 1 to 3 do for j := 1 to 3 do
  begin c[i, j] := 0; for k := 1 to 3 do c[i, j] := c[i, j] + a[i, k] * b[k, j]; end;
end;
function Total2(it: TItem): Double; begin it.Flows[1] := 100; Result := it.Flows[1] + it.Flows[2]; end;
procedure Bump(var x: Double); begin x := x + 1; end;
procedure Rename(var it: TItem); begin it.Name := it.Name + '!'; Bump(it.Flows[2]); end;
begin
  SetLength(items, 4);
  Init(items[0], 3, 'c'); Init(items[1], 1, 'd'); Init(items[2], 2, 'a'); Init(items[3], 4, 'b');
  copy2 := items; SetLength(copy2, 4);
  Sort(items, @ById); Show(items); Sort(items, @ByName); Show(items);
  for i := 1 to 3 do for j := 1 to 3 do m[i, j] := i + j;
  Mul(m, m, n); WriteLn(n[1, 1]:0:1, ' ', n[3, 3]:0:1, ' ', m[1, 1]:0:1);
  WriteLn(Total2(items[0]):0:1, ' ', items[0].Flows[1]:0:1);
  Rename(items[2]); WriteLn(items[2].Name, ' ', items[2].Flows[2]:0:1);
  t := items[0]; t.Name := 'zz'; WriteLn(items[0].Name, t.Name);
  total := 0; for i := Low(items) to High(items) do with items[i] do total := total + Flows[3]; WriteLn(total:0:2);
  w := ''; for k := 1 to 5 do begin if k = 3 then Continue; if k = 5 then Break; w := w + Chr(Ord('a') + k); end; WriteLn(w);
  i := 0; repeat Inc(i, 3); until i > 10; WriteLn(i); while i > 0 do Dec(i, 4); WriteLn(i);
  WriteLn(7 div 2, ' ', -7 div 2, ' ', 7 mod 3, ' ', -7 mod 3, ' ', 1 shl 5, ' ', $F0 shr 2, ' ', 5 and 3, ' ', 5 or 3, ' ', 5 xor 3, ' ', not 5);
  try
    try raise EConvertError.Create('bad'); finally WriteLn('f'); end;
  except on e: EConvertError do WriteLn(e.Message); on e: Exception do WriteLn('no'); end;
  WriteLn(Round(2.5), Round(3.5), Trunc(-2.7), ' ', Format('%5d|%-5s|%8.3f|%x', [42, 'ab', 3.14159, 255]));
end.
