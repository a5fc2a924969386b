uses Figures;
var f: TFigure;
procedure Bump(var x); begin x := x + 1; end;
begin
  f.W := 2; f.H := 3;
  Print(SizeOf(f), Square(4).W, Last.H);
  Figures.Last.W := 9; Bump(Figures.Last.W); Bump(Last.W); Print(SizeOf(Last), Figures.Last.W);
  Enter('a'); Enter('b'); Figures.Names[0] := 'z'; Print(Names[0], Names[1]);
  with Last do Print(W + H);
end.
