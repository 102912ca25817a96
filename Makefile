# The two commands of the README, and the benchmarks. Each installs what is missing, builds and runs.
JOBS ?= $(shell nproc)

.PHONY: test demo bench format clean

test:
	@scripts/setup
	@cmake -S . -B build/test -G Ninja -DASCENDRA_SANITIZE=ON --log-level=WARNING > /dev/null
	@cmake --build build/test -j $(JOBS)
	@ctest --test-dir build/test -j $(JOBS) --output-on-failure

demo:
	@scripts/setup
	@cmake -S . -B build/release -G Ninja --log-level=WARNING > /dev/null
	@cmake --build build/release -j $(JOBS) --target two_storeys
	@build/release/two_storeys out

bench:
	@scripts/setup
	@cmake -S . -B build/release -G Ninja --log-level=WARNING > /dev/null
	@cmake --build build/release -j $(JOBS) --target benchmarks
	@build/release/benchmarks

format:
	@git ls-files '*.h' '*.cpp' | xargs clang-format -i

clean:
	@rm -rf build out
