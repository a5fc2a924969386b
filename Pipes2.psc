unit Pipes2;
interface
function Area(D: Double): Double;
function Bad(N: Integer): Integer;
implementation
function Area(D: Double): Double;
begin
  Result := Pi / 4 * D * D;
end;
function Bad(N: Integer): Integer;
begin
  Result := N div (N - 1);
end;
end.
