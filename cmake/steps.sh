# What ./run, ./test and ./bench have in common. They stand at the top of the repository when they call it.

# Without it the compiler cache passes over all that uses precompiled headers.
export CCACHE_SLOPPINESS=pch_defines,time_macros

# install_packages SECTION...: those of these sections of packages.txt that are missing.
install_packages()
{
	local wanted missing as_root=
	wanted=$(awk -v sections=" $* " '/^\[/ {on = index(sections, " " substr($0, 2, length($0) - 2) " "); next}
		on && /^[^#]/' packages.txt | sort -u)
	missing=$(comm -23 <(echo "$wanted") \
		<(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^installed //p' | sort -u))
	[ -n "$missing" ] || return 0

	echo "Installing packages:" $missing
	[ "$(id -u)" = 0 ] || as_root=sudo
	if ! $as_root apt-get update -qq ||
		! $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -qqy --no-install-recommends $missing >/dev/null; then
		echo "That failed. Run this as root, then start again: apt-get install" $missing >&2
		exit 1
	fi
}

# Two builds at once would take each other's files away. The lock ends with the subshell that calls this.
lock_build()
{
	mkdir -p build
	exec 9>build/.lock
	flock 9
}

# configure PRESET [-DNAME=VALUE...]: the settings count when the build folder is made.
configure()
(
	lock_build
	preset=$1
	shift
	# One that was made elsewhere has come with a moved or copied folder.
	[ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' build/$preset/CMakeCache.txt 2>/dev/null)" -ef . ] ||
		rm -rf build/$preset
	if [ ! -e build/$preset/build.ninja ] || [ CMakePresets.json -nt build/$preset/build.ninja ]; then
		cmake --preset "$preset" "$@" >/dev/null
	else
		cmake --build --preset "$preset" --target build.ninja >/dev/null
	fi
)

# build PRESET TARGET...
build()
(
	echo "Building: $1"
	lock_build
	cmake --build --preset "$1" --target "${@:2}"
)
