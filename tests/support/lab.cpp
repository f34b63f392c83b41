// What a lab reports at its end fails the test that it belongs to.
#include "lab/lab.h"

#include <gtest/gtest.h>

[[maybe_unused]] static const bool isInstalled = [] {
    Lab::onReport = [](const std::string &report) { ADD_FAILURE() << report; };
    return true;
}();
