unit Shapes;
interface
uses Mathx;
const Corners = 4;
function Area(side);
implementation
var Calls, Started: Integer;
function Area(side);
begin
  Inc(Calls);
  Result := Twice(side) * side / 2;
end;
initialization
  Started := 1;
end.
