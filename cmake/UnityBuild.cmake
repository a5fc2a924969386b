# Files that are compiled alone in a unity build: they undefine QT_NO_KEYWORDS for the header of a
# library, or the compiler makes slower code of their inner loop among others (the script machine).
set_source_files_properties(
  src/app/controls/CurveChartU.cpp
  src/app/scripting/ScriptColorsU.cpp
  src/app/scripting/ScriptEditorU.cpp
  src/app/shell/EditCommandsU.cpp
  src/scripter/ScriptExecuteU.cpp
  tests/app/ScriptPanelTest.cpp
  PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
