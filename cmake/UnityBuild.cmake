# Files that are compiled alone in a unity build, since they undefine QT_NO_KEYWORDS for the header of
# a library.
set_source_files_properties(
  src/app/controls/CurveChartU.cpp
  src/app/scripting/ScriptColorsU.cpp
  src/app/scripting/ScriptEditorU.cpp
  src/app/shell/EditCommandsU.cpp
  tests/app/ScriptPanelTest.cpp
  PROPERTIES SKIP_UNITY_BUILD_INCLUSION ON)
