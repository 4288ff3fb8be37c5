#include "camera/definitions/cameraentry.h"

#include "foundation/smartfile.h"
#include "foundation/text.h"

bool CameraEntryReader::Take(std::string_view key) {
    if (!TextEqualNoCase(file.Key(), key)) return false;
    file.Accept();
    return true;
}

bool CameraEntryReader::ReadWord(std::string_view key, std::string& word) {
    return Take(key) && file.Line().ReadTextPair(key, word);
}

void CameraEntryReader::ReportValues(std::string_view key, size_t count) const {
    file.Report("%s needs %zu number%s", std::string(key).c_str(), count, count == 1 ? "" : "s");
}

CameraEntryWriter::CameraEntryWriter(SmartFile& openFile, int indentation, std::string_view title)
    : file(openFile), margin(size_t(std::max(indentation, 0)), ' ') {
    file.Printf("%s%s\n%s{\n", margin.c_str(), std::string(title).c_str(), margin.c_str());
}

CameraEntryWriter::~CameraEntryWriter() { file.Printf("%s}\n", margin.c_str()); }

void CameraEntryWriter::Line(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = FormatTextV(format, arguments);
    va_end(arguments);
    file.Printf("%s  %s\n", margin.c_str(), text.c_str());
}
