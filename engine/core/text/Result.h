#pragma once

#include <string>
#include <utility>
#include <variant>

namespace Talvaro
{

// Why something could not be done, for people.
struct Failure
{
	std::string reason;
};

// A value, or the reason why there is none.
template <class T> class [[nodiscard]] Result
{
public:
	Result(T value) : content(std::in_place_index<0>, std::move(value)) {}
	Result(Failure failure) : content(std::in_place_index<1>, std::move(failure)) {}

	explicit operator bool() const { return content.index() == 0; }
	T &operator*() { return std::get<0>(content); }
	const T &operator*() const { return std::get<0>(content); }
	T *operator->() { return &std::get<0>(content); }
	const T *operator->() const { return &std::get<0>(content); }
	const std::string &Reason() const { return std::get<1>(content).reason; }

private:
	std::variant<T, Failure> content;
};

}
