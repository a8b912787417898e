/*
 * Makes a uniquely named directory under the system's temporary path and deletes it with
 * everything in it on destruction.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

namespace Talvaro
{

// A new, empty folder that goes with the test.
class TestFolder
{
public:
	TestFolder()
	{
		// mkdtemp overwrites the X's in place, so it needs a mutable string.
		std::string name = std::filesystem::temp_directory_path() / "talvaro-XXXXXX";
		path = mkdtemp(name.data());
	}
	~TestFolder() { std::filesystem::remove_all(path); }
	// A copy's destructor would delete the folder under the other object.
	TestFolder(const TestFolder &) = delete;
	TestFolder &operator=(const TestFolder &) = delete;

	const std::filesystem::path &Path() const { return path; }
	operator const std::filesystem::path &() const { return path; }
	std::filesystem::path operator/(const std::string &name) const { return path / name; }

private:
	std::filesystem::path path;
};

}
