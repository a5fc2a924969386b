unit Figures;
interface
uses Mathx;
type TFigure = record W, H: Double; end;
var Last: TFigure; Names: array of string;
function SizeOf(const F: TFigure): Double;
function Square(w): TFigure;
procedure Enter(Name: string);
implementation
function SizeOf(const F: TFigure): Double; begin Result := F.W * F.H; end;
function Square(w): TFigure; begin Result.W := w; Result.H := w; Last := Result; end;
procedure Enter(Name: string);
begin SetLength(Names, Length(Names) + 1); Names[High(Names)] := Name; end;
end.
