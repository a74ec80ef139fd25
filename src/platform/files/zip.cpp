#include "platform/files/zip.h"

#include <zip.h>

#include <memory>

#include "platform/error.h"

ZipReader::ZipReader(std::string bytes, std::string name) : mBytes(std::move(bytes)), mName(std::move(name)) {
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* source = zip_source_buffer_create(mBytes.data(), mBytes.size(), 0, &error);
    zip_t* archive = source ? zip_open_from_source(source, ZIP_RDONLY | ZIP_CHECKCONS, &error) : nullptr;
    if (!archive) {
        const std::string reason = zip_error_strerror(&error);
        zip_source_free(source);
        zip_error_fini(&error);
        throw FormatError(mName + " is no archive: " + reason);
    }
    zip_error_fini(&error);
    for (zip_uint64_t i = 0, count = static_cast<zip_uint64_t>(zip_get_num_entries(archive, 0)); i < count; ++i)
        mNames.emplace_back(zip_get_name(archive, i, 0));
    if (mNames.empty()) {
        zip_discard(archive);
        throw FormatError(mName + " has no files");
    }
    mArchive = archive;
}
ZipReader::~ZipReader() { zip_discard(static_cast<zip_t*>(mArchive)); }

std::optional<std::string> ZipReader::read(const std::string& name) const {
    auto* archive = static_cast<zip_t*>(mArchive);
    zip_stat_t stat;
    if (zip_stat(archive, name.c_str(), 0, &stat) != 0) return std::nullopt;
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen(archive, name.c_str(), 0), &zip_fclose);
    std::string bytes(stat.size, '\0');
    // The library compares the checksum only when it is asked to read beyond the end.
    char beyond = 0;
    if (!file || zip_fread(file.get(), bytes.data(), bytes.size()) != static_cast<zip_int64_t>(bytes.size()) ||
        zip_fread(file.get(), &beyond, 1) != 0)
        throw FormatError(mName + ": " + name + " is damaged");
    return bytes;
}

bool isArchive(const std::string& path) {
    zip_t* const archive = zip_open(path.c_str(), ZIP_RDONLY | ZIP_CHECKCONS, nullptr);
    const bool isFilled = archive && zip_get_num_entries(archive, 0) > 0;
    if (archive) zip_discard(archive);
    return isFilled;
}

std::string makeZip(const std::vector<std::pair<std::string, std::string>>& files) {
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, &error);
    zip_source_keep(target);
    zip_t* archive = zip_open_from_source(target, ZIP_TRUNCATE, &error);
    for (const auto& [name, bytes] : files) {
        const auto entry = zip_file_add(archive, name.c_str(), zip_source_buffer(archive, bytes.data(), bytes.size(), 0),
                                        ZIP_FL_ENC_UTF_8);
        if (entry < 0) throw IoError(name + " cannot be added to an archive");
        zip_file_set_dostime(archive, static_cast<zip_uint64_t>(entry), 0, 0x21, 0);  // 1980-01-01
    }
    if (zip_close(archive) != 0) throw IoError("an archive cannot be written");
    zip_stat_t stat;
    zip_source_stat(target, &stat);
    std::string result(stat.size, '\0');
    zip_source_open(target);
    zip_source_read(target, result.data(), result.size());
    zip_source_close(target);
    zip_source_free(target);
    return result;
}
