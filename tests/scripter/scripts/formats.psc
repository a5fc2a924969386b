var d: TDateTime; s: string;
begin
  Print(FormatFloat('0.00E+00', 12345.678), FormatFloat('0.0E-0', 0.000999), FormatFloat('0.0;(0.0);zero', -2.25), FormatFloat('0.0;(0.0);zero', 0), FormatFloat('0.## "m/s"', 2.5), FormatFloat('0.####', 1.1E25));
  Print(FloatToStrF(1234.5678, ffFixed, 15, 2), FloatToStrF(1234.5678, ffNumber, 15, 1));
  Str(3.14159:8:2, s); Print('[' + s + ']');
  Str(42:6, s); Print('[' + s + ']');
  d := EncodeDate(2026, 12, 25) + EncodeTime(13, 5, 9, 7);
  Print(YearOf(d), MonthOf(d), HourOf(d), DaysBetween(d, d + 10.5), HoursBetween(d, IncHour(d, 3)), FormatDateTime('yyyymmdd hhnn t', d));
  Print(SimpleRoundTo(2.345, -2), InRange(5, 1, 10), EnsureRange(15, 1, 10), Sum([1.5, 2]), Mean([1, 2, 3]), MaxValue([1, 5, 2]), SameValue(0.1 + 0.2, 0.3), IfThen(True, 'a', 'b'));
  Print(Copy('abcdef', 3, MaxInt), LeftStr('hello', 2), RightStr('hello', 2), DupeString('ab', 3), LastDelimiter('.', 'a.b.c'), StartsText('HE', 'hello'), ContainsStr('hello', 'L'));
end.
