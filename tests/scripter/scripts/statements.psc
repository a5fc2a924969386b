{ every statement } (* and comment *) // form
const
  Limit = 2 * 5;
  Names: array[0..2] of string = ('a', 'b', 'c');
type
  TColour = (Red, Green, Blue);
  TPoint = record X, Y: Double; end;
var
  i, n: Integer;
  s: string;
  p, q: TPoint;
  grid: array[1..2, 1..3] of Integer;
  line: array of TPoint;

function Sum(a: Integer; b: Integer = 10): Integer;
begin
  Result := a + b;
end;

procedure Swap(var a, b);
var t;
begin
  t := a; a := b; b := t;
end;

function Fact(n: Integer): Integer;
begin
  if n <= 1 then Exit(1);
  Fact := n * Fact(n - 1);
end;

begin
  if Limit = 10 then Print('limit') else Print('no');
  if Limit > 10 then Print('no') else if Limit < 10 then Print('no') else Print('else');
  for i := 1 to 3 do n := n + i;
  Print(n, i);
  for i := 3 downto 1 do begin if i = 2 then Continue; Print(i); end;
  for i := 5 to 4 do Print('never');
  while n > 0 do begin Dec(n, 2); if n = 2 then Break; end;
  repeat Inc(n); until n >= 5;
  Print(n);
  case n of
    1, 2: Print('no');
    3..6: Print('range');
  else Print('no');
  end;
  case 'x' of 'a'..'c': Print('no'); 'x': Print('x') end;
  case 99 of 1: ; else Print('else') end;
  Print(Sum(1), Sum(1, 2), Fact(10));
  s := 'left'; undeclared := 'right';
  Swap(s, undeclared);
  Print(s, undeclared);
  p.X := 1.5; p.Y := 2;
  q := p; q.X := 7;
  Print(p.X, q.X, q.Y);
  with p do begin X := X + 1; Print(X); end;
  grid[2, 3] := 5; grid[1][1] := grid[2, 3] * 2;
  Print(grid[1, 1], grid[2][3], grid[1, 2], High(grid), Low(grid));
  SetLength(line, 2); line[1] := p; line[1].Y := 9;
  Print(line[1].X, line[1].Y, p.Y);
  Swap(grid[1, 1], grid[2, 3]);
  Print(grid[1, 1], grid[2, 3], Names[1], Blue, Ord(Green));
  for s in Names do Print(s);
  Print(3 in [1, 2..4], 7 in [1, 2..4], 'q' in ['a'..'z'], not (1 in []));
end.
