type TIn = record b, i: Integer; end; TOut = record b: TIn; i: Integer; end;
var b: TOut; list: array[0..3] of TIn; i: Integer;
function Make: TIn; begin Print('made'); Result.b := 7; end;
begin
  with b do begin i := 1; with b do begin b := 5; i := 6; end; Print(i, b.b); end;
  Print(b.b.b, b.b.i, b.i, i);
  i := 2;
  with list[i] do begin b := 1; i := 9; b := b + 1; end;
  Print(i, list[2].b, list[2].i, list[3].b);
  with Make do Print(b, b);
end.
