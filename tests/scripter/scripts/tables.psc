{ records, typed constants and arrays that grow, as reports need them }
uses SysUtils, Math;
type
  TItem = record Id: Integer; Name: string; Flow: Double; end;
  TKind = (kPump, kPipe = 5, kTank);
const
  Codes: array[1..2, 1..2] of Integer = ((1, 2), (3, 4));
  First: TItem = (Id: 7; Name: 'first');
var
  Items: array of TItem;
  Words: array[1..3] of string = ('one', 'two', 'three');
  Grid: array of array of Integer;
  Tmp: TItem;
  i, j: Integer;
  c: Char;
  s: string;
procedure AddItem(Id: Integer; Name: string; Flow: Double);
var n: Integer;
begin
  n := Length(Items);
  SetLength(Items, n + 1);
  Items[n].Id := Id;
  Items[n].Name := Name;
  Items[n].Flow := Flow;
end;
procedure Stats(a; var s, m); begin s := Sum(a); m := Mean(a); end;
begin
  Stats([1, 2, 6], sum, mean); Print(sum, mean);
  AddItem(1, 'Pump', 3.5);
  AddItem(2, 'Pipe', 1.25);
  AddItem(3, 'Tank', 2);
  for i := 0 to High(Items) - 1 do
    for j := 0 to High(Items) - 1 - i do
      if Items[j].Flow > Items[j + 1].Flow then
      begin
        Tmp := Items[j]; Items[j] := Items[j + 1]; Items[j + 1] := Tmp;
      end;
  for i := 0 to High(Items) do
    with Items[i] do Print(Format('%-3d%-6s%6.2f', [Id, Name, Flow]));
  Print(Codes[2, 1], First.Id, First.Name, First.Flow, Words[3], Ord(kTank));
  SetLength(Grid, 3, 4); Grid[2, 3] := 7;
  Print(Grid[2][3], Grid[0, 0], Length(Grid), Length(Grid[0]));
  for c := 'a' to 'e' do s := s + c;
  Print(s);
  s := Plant.Element[1]['Size']; Print('D = ' + s);
  with TBag.Create do
  begin
    Value['a'] := 1;
    Value['b'] := Value['a'] + 1;
    Print(Value['b']);
  end;
  try raise EConvertError.CreateFmt('no %d', [5]) except on e: EConvertError do Print(e.Message) end;
end.
