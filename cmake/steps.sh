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

# lock_build PRESET: two builds at once would take each other's files away. The lock ends with the subshell that calls
# this.
lock_build()
{
	if ! mkdir -p build || [ -n "$(find build -ignore_readdir_race ! -writable -print -quit)" ]; then
		echo "$PWD/build has files of another user, as after \"sudo ./run\". Make them yours:" \
			"sudo chown -R $(id -un) '$PWD'" >&2
		exit 1
	fi
	exec 9>build/$1.lock
	if ! flock -n 9; then
		echo "Waiting for another build in build/$1"
		flock 9
	fi
}

# configure PRESET [-DNAME=VALUE...]: the settings count when the build folder is made.
configure()
(
	lock_build "$1"
	folder=build/$1
	# One that was made elsewhere has come with a moved or copied project. After an upgrade of the packages, ninja sees no
	# change: their headers keep old dates.
	packages=$(dpkg-query -W -f='${db:Status-Status} ${Package} ${Version}\n' clang-19 '*-dev' | grep '^installed')
	if [ ! "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' $folder/CMakeCache.txt 2>/dev/null)" -ef . ] ||
		[ "$packages" != "$(cat $folder/packages.txt 2>/dev/null)" ]; then
		rm -rf $folder
	fi
	if [ ! -e $folder/build.ninja ] || [ CMakePresets.json -nt $folder/build.ninja ]; then
		cmake --preset "$@" >/dev/null && echo "$packages" >$folder/packages.txt
	else
		cmake --build $folder --target build.ninja >/dev/null
	fi
)

# build PRESET TARGET...
build()
(
	echo "Building: $1"
	lock_build "$1"
	cmake --build --preset "$1" --target "${@:2}"
)
