uses Testing;
var count: Integer;
begin
  Plant.Element[5]['Size'] := 100;
  Print(Plant.Element[5]['Size'], Plant.Element[4].Property['Size'], Plant.Element[3].Id);
  Print(Plant.GetElements(ids), ids);
  for id in Plant do Write(id, ' '); WriteLn(Plant.Name);
  Print(Plant.GetElements(ids, 4), ids, Length(ids));
  Print(Plant.GetData(data), data.Count);
  Plant.GetData(data);
  Print(data.Count);
  bag := TBag.Create;
  bag['a'] := 1; bag.Value['b'] := [1, 2];
  Print(bag['a'], bag['b'][1], bag.Count);
  with bag do begin Print(Count); Value['c'] := 3; Print(Count); end;
  with Plant.Element[2] do Print(Id);
  other := bag;
  Print(other = bag, other = nil, Assigned(other));
  bag.Free;
  Print(Assigned(other));
  try Print(other.Count) except on e: Exception do Print(e.Message) end;
  pipe := Plant.Element[2];
  Plant.Delete(2);
  try Print(pipe.Id) except on e: Exception do Print(e.Message) end;
  pipe := Plant.Element[1];
  Plant.Close;
  try Print(pipe.Id) except on e: Exception do Print(e.Message) end;
  Plant.GetElements(ids);
end.
