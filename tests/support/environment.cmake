# Read by ctest: the tests that an editor starts need what scripts/unattended.sh sets for those of ./test.
execute_process(WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR}/../.. OUTPUT_VARIABLE variables
    COMMAND env -i PATH=$ENV{PATH} TSAN_OPTIONS=$ENV{TSAN_OPTIONS}
        bash -c "source scripts/unattended.sh; unset PATH PWD SHLVL; /usr/bin/env")
string(REGEX MATCHALL "[^\n]+" variables "${variables}")
foreach(variable IN LISTS variables)
    string(REGEX MATCH "^([^=]+)=(.*)" variable "${variable}")
    set(ENV{${CMAKE_MATCH_1}} "${CMAKE_MATCH_2}")
endforeach()
