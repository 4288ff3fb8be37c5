# Sourced by whatever runs the program or its tests without a person.
export KELVANE_UNATTENDED=1 LIBGL_ALWAYS_SOFTWARE=1 ALSOFT_DRIVERS=null LP_NUM_THREADS=2
export DBUS_SESSION_BUS_ADDRESS=disabled:  # else SDL starts a bus of its own, and may wait for it for ever
# The leak checker guesses where the thread-local data of loaded libraries lies, and crashes when it is wrong.
export ASAN_OPTIONS=intercept_tls_get_addr=0
LSAN_OPTIONS="suppressions=$(realpath "$(dirname "${BASH_SOURCE[0]}")/../tests/support/lsan.supp"):print_suppressions=0"
export LSAN_OPTIONS
