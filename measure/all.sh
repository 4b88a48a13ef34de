# measures all: every other measurement in turn, as the one table of docs/performance.md (./bench all [minutes])
source "$top/tools/setup.sh"
build release vantorel $(basename -s .cpp -a "$top"/measure/*.cpp | sed 's/^/measure_/')
exec python3 -B "$top/measure/all.py" "$top" "$@"
