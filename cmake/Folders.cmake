# rv_folder(name libraries...): makes src/name a static library, tests/name its test program
# name_tests, each bench/name/X.cpp a benchmark X and, with RV_FUZZ, each fuzz/name/X.cpp a fuzzer.
# With sanitizers alone it is a test of some random inputs.
# Sources are found by themselves, so adding a file needs no edit here; a folder without sources
# becomes an empty interface.
include(GoogleTest)

function(rv_folder name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${name}/*.cpp
       ${PROJECT_SOURCE_DIR}/src/${name}/*.qrc)
  if(sources)
    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC rv_options ${ARGN})
    set_target_properties(${name} PROPERTIES AUTORCC ON)
    if(name STREQUAL app)
      set_target_properties(${name} PROPERTIES AUTOMOC ON)
      # Else moc overlooks files that are added to an existing build folder.
      file(REMOVE ${PROJECT_BINARY_DIR}/${name}_autogen/timestamp)
    endif()
  else()
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE rv_options ${ARGN})
  endif()

  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${name}/*.cpp)
  if(tests)
    add_executable(${name}_tests ${tests})
    if(name STREQUAL app)
      target_link_libraries(${name}_tests PRIVATE rv_widget_test_main ${name})
    else()
      target_link_libraries(${name}_tests PRIVATE rv_test_main ${name})
    endif()
    gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120
                         PROPERTIES TIMEOUT 600)
  endif()

  file(GLOB benches CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/bench/${name}/*.cpp)
  foreach(bench ${benches})
    get_filename_component(program ${bench} NAME_WE)
    add_executable(${program} ${bench})
    target_link_libraries(${program} PRIVATE ${name} rv_bench_main)
    target_compile_definitions(${program} PRIVATE RV_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
    set_target_properties(${program} PROPERTIES RUNTIME_OUTPUT_DIRECTORY
                          ${PROJECT_BINARY_DIR}/bench)
  endforeach()

  if(RV_FUZZ OR RV_SANITIZE)
    file(GLOB fuzzers CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/fuzz/${name}/*.cpp)
    foreach(fuzzer ${fuzzers})
      get_filename_component(program ${fuzzer} NAME_WE)
      add_executable(${program} ${fuzzer})
      target_link_libraries(${program} PRIVATE ${name})
      target_compile_definitions(${program} PRIVATE RV_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
      if(RV_FUZZ)
        target_link_options(${program} PRIVATE -fsanitize=fuzzer)
      else()
        target_sources(${program} PRIVATE ${PROJECT_SOURCE_DIR}/fuzz/RandomInputs.cpp)
        add_test(NAME ${program} COMMAND ${program})
        set_tests_properties(${program} PROPERTIES TIMEOUT 300)
      endif()
    endforeach()
  endif()
endfunction()
