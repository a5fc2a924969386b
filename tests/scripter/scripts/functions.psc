begin
  Print(Copy('hello', 2, 3), Copy('hello', 4), Pos('l', 'hello'), Length('hello'), UpperCase('ab'));
  s := 'hello'; Delete(s, 1, 2); Insert('ye', s, 1); s[1] := 'Y'; Print(s, s[2], Ord(s[2]), Chr(65));
  Print(Trim('  a '), StringReplace('aXbX', 'X', '-', [rfReplaceAll]), QuotedStr('it''s'));
  Print(IntToStr(5), StrToInt('$FF'), StrToIntDef('x', 7), FloatToStr(1.25), StrToFloat('2.5') * 2);
  Print(Format('%d|%5.2f|%-4s|%s|%.3d|%x|%%', [5, 1.239, 'ab', 'c', 7, 255]));
  Print(FormatFloat('#,##0.00', 1234.5), FormatFloat('0.##', 2.5), FormatFloat('000', 7));
  Print(Round(2.5), Round(3.5), Trunc(-2.7), Ceil(1.1), Floor(-1.1), Abs(-5), Sqr(3), Sqrt(16));
  Print(Max(1, 2.5, 2), Min('b', 'a'), Odd(3), 7 div 2, -7 mod 3, 1 shl 4, 5 xor 1, Power(2, 0.5) > 1.41);
  d := EncodeDate(2024, 2, 29);
  Print(FormatDateTime('yyyy-mm-dd hh:nn:ss', d + 0.5), DayOfWeek(d), FormatDateTime('d mmmm', IncMonth(d, 12)));
  DecodeDate(d, y, m, day); Print(y, m, day, d - EncodeDate(2024, 1, 1));
  a := VarArrayCreate([1, 3], 12); a[3] := 'x'; Print(a, VarArrayHighBound(a, 1));
  b := a; b[1] := 'own'; Print(a[1], b[1]);
  Print(9223372036854775807 + 1 > 0, '5' + 1, 1 + '5', 'a' + 'b', 'a' < 'B', 0.1 + 0.2 = 0.3);
  Print(Null = nil, Null + 1, x, x + 1, x = 0, x = '');
  Print('a' + 1);
end.
