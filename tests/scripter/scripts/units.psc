uses Shapes, Mathx;
begin
  Print(Area(3), Shapes.Corners, Calls);
  Calls := 10;
  Print(Area(1), Calls, Twice(4), Started);
end.
