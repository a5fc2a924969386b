{ things users write }
uses Testing;
const
  Kinds: array[0..1] of Integer = (201, 301);
  Factor = 1.5;
var
  Elements, Pipe, Rec, i, Count;
  Total: Double;

procedure Show(const Title: string; Values);
var i: Integer; line: string;
begin
  line := Title + ':';
  for i := Low(Values) to High(Values) do
    line := line + ' ' + VarToStr(Values[i]);
  Print(line);
end;

function Average(Values): Double;
var i;
begin
  Result := 0;
  if Length(Values) = 0 then Exit;
  for i := 0 to Length(Values) - 1 do Result := Result + Values[i];
  Result := Result / Length(Values);
end;

begin
  Count := Plant.GetElements(Elements);
  for i := 0 to Count - 1 do
  begin
    Pipe := Plant.Element[Elements[i]];
    Total := Total + Pipe['Size'] * Factor;
    Pipe['Size'] := Pipe['Size'] + 1;
  end;
  Show('Elements', Elements);
  Print(FormatFloat('0.00', Total), Average(Elements), Average([]));
  Rec := TBag.Create;
  try
    Rec['Name'] := 'Pump';
    Rec['Sizes'] := [1, 2, 3];
    Print(Rec['Name'] + ' ' + IntToStr(Rec['Sizes'][2]), Rec.Count);
    Print(Plant.Element[1].Property['x'] = 11);
  finally
    Rec.Free;
  end;
  if (Kinds[1] = 301) and not (Total < 0) then Print('ok');
  Plant.GetData(Rec2);  Print(Rec2.Count);
  Rec2 := nil; Print(Rec2 = nil);
  arr[1] := 2;
end.
