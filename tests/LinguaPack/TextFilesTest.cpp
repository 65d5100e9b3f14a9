#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "LinguaPack/LanguageManager.h"
#include "LinguaPack/PlatformPathManager.h"

#include <gtest/gtest.h>

#include <boost/property_tree/xml_parser.hpp>
#include <boost/regex.hpp>
#include <map>
#include <set>
#include <sstream>

// The texts that the program ships.
namespace {

std::map<std::string, std::string> Texts(const std::string& code) {
    const std::wstring folder = Varnu::PlatformPathManager::GetResourceFolder();
    std::istringstream xml(Varnu::FSOrFileContentHelper::Load(
        Varnu::PathUtils::Combine(folder, "language", "language.fs@" + code + ".xml")));
    boost::property_tree::ptree document;
    read_xml(xml, document);
    std::map<std::string, std::string> texts;
    for (const auto& [name, item] : document.get_child("file.strings")) {
        if (name != "string")
            continue;
        const auto id = item.get<std::string>("<xmlattr>.id");
        EXPECT_TRUE(texts.emplace(id, item.get<std::string>("<xmlattr>.value")).second)
            << code << ".xml holds this id twice: " << id;
    }
    return texts;
}

std::set<std::string> Placeholders(const std::string& text) {
    static const boost::regex placeholder("%[0-9]+%");
    return {boost::sregex_token_iterator(text.begin(), text.end(), placeholder), {}};
}

TEST(TextFilesTest, EveryOfferedLanguageHasItsTexts) {
    const Varnu::LangNS::CLanguageManager manager;
    std::vector<std::string> codes;
    for (const auto& language : manager.m_languages)
        codes.push_back(language->file);
    EXPECT_EQ(codes, (std::vector<std::string>{"cn", "en"}));
    for (const std::string& code : codes)
        EXPECT_GT(Texts(code).size(), 50u) << code;
}

TEST(TextFilesTest, TextsFillTheSamePlaceholdersAsTheirIds) {
    for (const char* code : {"cn", "en"})
        for (const auto& [id, text] : Texts(code))
            EXPECT_TRUE(Placeholders(id).empty() || Placeholders(text) == Placeholders(id))
                << code << ": " << id;
}

TEST(TextFilesTest, WhatNeedsATextInEnglishNeedsOneInChinese) {
    const auto chinese = Texts("cn");
    for (const auto& [id, text] : Texts("en"))
        EXPECT_TRUE(chinese.contains(id)) << id;
}

} // namespace
