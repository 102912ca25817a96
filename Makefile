# The two commands of the README, and the benchmarks. Each installs what is missing, builds and runs.
JOBS ?= $(shell nproc)
COMPILER ?= clang++-19
CONFIGURE = cmake -S . -G Ninja -DCMAKE_CXX_COMPILER=$(COMPILER) --log-level=WARNING

.PHONY: test demo bench format clean

test:
	@scripts/setup
	@$(CONFIGURE) -B build/test -DASCENDRA_SANITIZE=ON > /dev/null
	@cmake --build build/test -j $(JOBS)
	@ctest --test-dir build/test -j $(JOBS) --output-on-failure

demo:
	@scripts/setup
	@$(CONFIGURE) -B build/release > /dev/null
	@cmake --build build/release -j $(JOBS) --target house kinds
	@build/release/house out
	@build/release/kinds out

bench:
	@scripts/setup
	@$(CONFIGURE) -B build/release > /dev/null
	@cmake --build build/release -j $(JOBS) --target benchmarks
	@build/release/benchmarks

format:
	@scripts/setup clang-format
	@git ls-files '*.h' '*.cpp' | xargs clang-format -i

clean:
	@rm -rf build out
