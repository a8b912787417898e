#pragma once

#include <string_view>

namespace Talvaro
{

class Json;
class Loader;

// A component or asset that completes or validates itself after loading, as an editor would at author time.
class ILoadListener
{
public:
	// Called after all fields and references of the file are resolved, once for the object's definition and once for
	// each override of it. Report errors against `json` or one of its values with Loader::ReportProblem.
	virtual void OnLoaded(const Json &json, Loader &loader) = 0;

protected:
	~ILoadListener() = default;
};

// The first string value with this text in `json`, depth first, or null. For giving an error a line.
const Json *FindString(const Json &json, std::string_view text);

}
