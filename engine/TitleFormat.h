// The language in which a person says what a title looks like: %field% inserts a value, [...] is kept only when a field
// in it has one, $function(a,b) works on text, and what stands in single quotes is no function.
//
//     [%artist% - ]$if2(%title%,$filepart(%filename%))
#pragma once

#include <QString>

#include <functional>

using TTitleFields = std::function<QString(const QString& name)>; // in small letters; empty: it has no value

// Who is asked first gets the names as they are written, and its values may hold parts of the format.
QString FormatTitle(const QString& format, const TTitleFields& fields, const TTitleFields& first = {});
