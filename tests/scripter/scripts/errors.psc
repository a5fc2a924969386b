procedure Work(n);
begin
  try
    try
      if n = 1 then Exit;
      if n = 2 then raise Exception.Create('two');
      if n = 3 then Print(1 / 0);
      if n = 4 then Print(StrToInt('x'));
      if n = 5 then Fail('from the program');
      Print('done', n);
    finally
      Print('finally', n);
    end;
  except
    on EZeroDivide do Print('zero');
    on e: EConvertError do Print('convert', e.Message);
    on e: Exception do begin Print('caught', e.Message); if n = 5 then raise; end;
  end;
end;

function Deep(n);
begin
  Result := Deep(n + 1);
end;

begin
  for i := 0 to 4 do Work(i);
  for i := 1 to 3 do
    try
      if i = 1 then Continue;
      if i = 3 then Break;
    finally
      Print('leaving', i);
    end;
  try Work(5) except Print('again') end;
  try Deep(1) except on e: Exception do Print(e.ClassName, e.Message) end;
  try a := 5; a.Name := 1; except on e: Exception do Print(e.Message) end;
  try a := nil; Print(a['Size']); except on e: Exception do Print(e.Message) end;
  try a['Size'] := 1; except on e: Exception do Print(e.Message) end;
  try
    try raise 'inner' finally Print('cleanup') end;
  except
    on e: Exception do Print(e.Message)
  end;
  Print([1, 2, 3][5]);
end.
