# Sourced by whatever runs the program or its tests without a person.
export KELVANE_UNATTENDED=1 LIBGL_ALWAYS_SOFTWARE=1 ALSOFT_DRIVERS=null
# Mesa's software renderer draws on the caller's thread. With threads of its own it wakes the thread that
# waits for a picture through a lock that may be gone. Now and then that ends a program at rest in the menus:
# "malloc(): ... list corrupted", "free(): double free" or a segmentation fault.
export LP_NUM_THREADS=0
export DBUS_SESSION_BUS_ADDRESS=disabled:  # else SDL starts a bus of its own, and may wait for it for ever
# The leak checker guesses where the thread-local data of loaded libraries lies, and crashes when it is wrong.
export ASAN_OPTIONS=intercept_tls_get_addr=0
support=$(realpath "$(dirname "${BASH_SOURCE[0]}")/../tests/support")
export LSAN_OPTIONS="suppressions=$support/lsan.supp:print_suppressions=0"
export TSAN_OPTIONS="suppressions=$support/tsan.supp:second_deadlock_stack=1:${TSAN_OPTIONS:-}"
