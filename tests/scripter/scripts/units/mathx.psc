function Twice(x); begin Result := x * 2; end;
