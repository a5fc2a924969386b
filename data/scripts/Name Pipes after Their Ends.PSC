// Names each pipe without a name after the elements at its ends, in the direction of the flow of the
// last calculation: "Pump - Tank". Elements without a name show their number.
function NameOf(Node: Integer): string;
begin
  Result := Network.Get(Node, 'UniqueName');
  if Result = '' then Result := IntToStr(Node);
end;

var
  Pipes, Ends: Variant;
  First, I: Integer;
begin
  Network.GetPipes(Pipes);
  for I := 0 to Length(Pipes) - 1 do
    if Network.Get(Pipes[I], 'UniqueName') = '' then
    begin
      Network.GetConnections(Pipes[I], Ends);
      First := 0;
      if Network.Get(Pipes[I], 'CalculatedExitNodeNumber') = Ends[0] then First := 1;
      Network.Set(Pipes[I], 'UniqueName', NameOf(Ends[First]) + ' - ' + NameOf(Ends[1 - First]));
    end;
  Network.Refresh(True);
end.
