#pragma once

#include <stdexcept>

// Thrown by what a service offers in its interface but can't do here. It ends
// only the callback that asked, as every exception does.
struct NotImplemented : std::logic_error {
    using std::logic_error::logic_error;
};
