#include "engine/base/TextForms.h"
#include <charconv>
std::optional<int64_t> ParseInt64(std::string_view t){int64_t v;auto[p,e]=std::from_chars(t.data(),t.data()+t.size(),v);if(e!=std::errc()||p!=t.data()+t.size())return {};return v;}
std::optional<double> ParseDouble(std::string_view t){double v;auto[p,e]=std::from_chars(t.data(),t.data()+t.size(),v);if(e!=std::errc()||p!=t.data()+t.size())return {};return v;}
std::string FormatFloat(float v){return std::to_string(v);} std::string FormatDouble(double v){return std::to_string(v);}
std::string FormatIsoDate(DateTime){return "";} std::optional<DateTime> ParseIsoDate(std::string_view){return {};}
