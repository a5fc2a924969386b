type TItem = record Name: string; Size: Integer; Tags: array of string; end;
     TDay = (Mon, Tue, Wed);
var list: array[0..2] of TItem; days: set of TDay; g: Integer;
procedure Sort(var a; lo, hi);
var i, j, p, t;
begin
  i := lo; j := hi; p := a[(lo + hi) div 2];
  repeat
    while a[i] < p do i := i + 1;
    while a[j] > p do j := j - 1;
    if i <= j then begin t := a[i]; a[i] := a[j]; a[j] := t; Inc(i); Dec(j); end;
  until i > j;
  if lo < j then Sort(a, lo, j);
  if i < hi then Sort(a, i, hi);
end;
procedure Bump(var x); begin x := x + 1; end;
procedure Twice(var x); begin Bump(x); Bump(x); end;
function Nested(n): Integer;
var i: Integer;
begin
  Result := 0;
  for i := 1 to 10 do
    try
      try
        if i = n then Exit;
        if i = 2 then Continue;
        Result := Result + i;
      finally
        Result := Result + 100;
      end;
    finally
      Result := Result + 1000;
    end;
end;
function Rec(n): TItem; begin Result.Name := 'r' + IntToStr(n); Result.Size := n; end;
begin
  a := [5, 3, 9, 1, 7, 2];
  Sort(a, 0, 5); Print(a);
  list[1].Name := 'x'; list[1].Size := 3; SetLength(list[1].Tags, 2); list[1].Tags[1] := 'tag';
  Twice(list[1].Size); Print(list[1].Size, list[1].Tags[1], list[0].Name = '', Length(list[0].Tags));
  Twice(a[0]); Print(a); Twice(g); Print(g);
  with list[1] do begin Size := Size * 2; Tags[0] := Name; end;
  Print(list[1].Size, list[1].Tags);
  days := [Mon, Wed]; Print(Tue in days, Wed in days); Include(days, Tue); Exclude(days, Mon); Print(days, days = [Tue, Wed], days * [Wed], days + [Mon]);
  Print(Nested(3));
  s := 'ab'; t := s; s := s + 'c'; s := s + s; s := 'x' + s; Print(s, t);
  Print(Rec(4).Size, Rec(5).Name);
  x := 5; if not (x = 5) or (x > 3) and (x < 9) then Print('logic');
  if (x and 4 <> 0) = True then Print('odd'); 
  if x and 4 = 4 then Print('bits');
  m := VarArrayCreate([0, 1, 0, 2], 12); m[1, 2] := 'in'; m[0][0] := 'out'; Print(m[1, 2], m[0, 0]);
  Print(1.0, 1e3, 1 / 4, 10 / 5, 1e20, -5 div 2, 'a' + #65#66 + 'b');
  b := True; Print(b and (1 = 1), b xor b, not b, Ord(b));
  i := 10; while i > 0 do begin i := i - 3; if i < 3 then Break end; Print(i);
  Print(Null = x, Assigned(a), x <> 5);
  for i := 0 to 2 do for j := 0 to 2 do if j > i then Break else g := g + 1; Print(g);
  try Print(a[10]) except on e: ERangeError do Print('range', e.Message) end;
  try x := 'q'; x[1] := 'ww' except Print('one char') end;
end.
