function Total(n: Integer; scale: Double = 2): Double;
const Step = 10;
type TPair = record A, B: Double; end;
var i: Integer; p: TPair;
  procedure Add(x: Double; twice: Boolean = False);
  begin
    p.A := p.A + x * scale;
    if twice then Add(x);
  end;
  function Inner(m: Integer): Integer;
    procedure Deep;
    begin
      Inner := m + i;
      p.B := p.B + Step;
    end;
  var i: Integer;
  begin
    for i := 1 to 3 do Add(i);
    Deep;
  end;
  procedure Finish; begin Result := p.A + p.B; end;
  function Fact(k: Integer): Integer;
  begin if k < 2 then Fact := 1 else Fact := k * Fact(k - 1) end;
begin
  for i := 1 to n do Add(1, i = 2);
  Print(p.A, Fact(5));
  Print(Inner(100), p.B);
  Finish;
end;
begin
  Print(Total(3));
  Print(Total(1, 1));
end.
