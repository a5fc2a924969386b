// A tank on a hill feeds a hydrant through a main of 400 m. The script draws the network and finds
// the smallest steel pipe that leaves the hydrant 3 bar while it takes 20 kg/s.
const
  SteelPipe = 201;
  KnownPressure = 301;
  KnownFlow = 302;
  GateValve = 604;
  SwingCheckValve = 801;
  Wanted = 3.0;  // bar gauge

function MakeNode(X: Integer; Kind: Integer; Name: string; Elevation: Double): Integer;
begin
  Result := Network.AddNode(X, 300, Kind);
  Network.Set(Result, 'UniqueName', Name);
  Network.Set(Result, 'ElevationUnit', 401);
  Network.Set(Result, 'Elevation', Elevation);
end;

procedure MakePipe(First, Last: Integer; Length: Double);
var
  Pipe: Integer;
begin
  Pipe := Network.AddPipe(First, Last, SteelPipe);
  if Pipe = 0 then
    raise Exception.Create('These nodes are joined already.');
  Network.Element[Pipe]['PipeLengthUnit'] := 401;
  Network.Element[Pipe]['PipeLength'] := Length;
end;

var
  Tank, Valve, Hydrant, Status, Size, I: Integer;
  Pressure: Double;
  Sizes, Pipes, Bill: Variant;
begin
  Network.Clear;
  Tank := MakeNode(100, KnownPressure, 'Tank', 50);
  Valve := MakeNode(300, GateValve, 'Valve', 0);
  Hydrant := MakeNode(500, KnownFlow, 'Hydrant', 0);
  MakePipe(Tank, Valve, 380);
  MakePipe(Valve, Hydrant, 20);
  Network.Set(Tank, 'Fluid', 'water');
  Network.Set(Tank, 'BoundaryPressureUnit', 1210);
  Network.Set(Tank, 'BoundaryPressure', 0);
  Network.Set(Hydrant, 'BoundaryFlowUnit', 501);
  Network.Set(Hydrant, 'BoundaryFlow', 20);
  Network.Set(Hydrant, 'BoundaryFlowDirection', 1);
  Network.ChangeElement(Valve, SwingCheckValve);

  Sizes := VarArrayOf(['3 inch', '4 inch', '5 inch', '6 inch', '8 inch']);
  Network.GetPipes(Pipes, ':PipeLength > 0');
  for Size := 0 to 4 do
  begin
    for I := 0 to VarArrayHighBound(Pipes, 1) do
      Network.Set(Pipes[I], 'PipeDescription', Sizes[Size] + ';Schedule 40');
    Status := Network.Calculate;
    // A pipe that is too small would need a pressure below none, which is error 10.
    if (Status <> 0) and (Status <> 10) then
      raise Exception.Create(Network.GetError(Status));
    Pressure := Network.Get(Hydrant, 'StaticPressure', 'bar g');
    if Pressure >= Wanted then Break;
  end;
  Network.Save(Input);
  if not Network.Load(Input) then
    raise Exception.Create('The network cannot be opened again.');
  Network.GetBillOfMaterials(Bill);
  Result := Sizes[Size] + ', ' + FormatFloat('0.0', Pressure) + ' bar, '
    + Bill[Bill.Count - 1]['Quantity'];
end.
