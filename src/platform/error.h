/*
 * Defines exception types that carry a message and can be caught singly or together as
 * std::runtime_error.
 */
#pragma once
#include <stdexcept>
#include <string>

/// The kinds of errors that callers handle differently. All other errors are plain std::runtime_error.
#define ERROR_KIND(Name, Base)                                \
    struct Name : Base {                                      \
        explicit Name(const std::string& what) : Base(what) {} \
    };
// Must precede ArgumentNullError and RangeError, which derive from it, so a handler for
// ArgumentError catches them too.
ERROR_KIND(ArgumentError, std::runtime_error)
ERROR_KIND(ArgumentNullError, ArgumentError)
ERROR_KIND(RangeError, ArgumentError)
ERROR_KIND(FormatError, std::runtime_error)
ERROR_KIND(CastError, std::runtime_error)
ERROR_KIND(InvalidOperation, std::runtime_error)
ERROR_KIND(IoError, std::runtime_error)
ERROR_KIND(CryptoError, std::runtime_error)
ERROR_KIND(NullReference, std::runtime_error)
ERROR_KIND(ScriptError, std::runtime_error)
#undef ERROR_KIND
