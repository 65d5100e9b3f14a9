/*
 * Lists the mail providers offered by name, and the three ways to find a new account's servers.
 * Each row ties a provider's domain id to the control, text and logo that present it.
 */
#pragma once

#include "Postwerk/account/EMailDomainInfo.h"

namespace Varnu::UI {

// How the servers of a new account are found.
enum LoginMode { LoginAutoDetect, LoginProvider, LoginManual };

// A provider that the person can choose by name.
struct offered_provider_t {
    const char* domainId; // in the provider database
    const char* control;  // in the chooser's layout
    const char* textId;
    // Null when a row leaves it out, as the one for "163.com" does, so a reader must check it
    // before use.
    const char* logo = nullptr;
};

// The control names are keys into the layout and must match it letter by letter, "icould_lab"
// included: change both sides together. Domain ids likewise have to agree with the provider
// database.
inline constexpr offered_provider_t kOfferedProviders[] = {
    {PluginNS::kGmailDomainId, "google", "Google", "service_gmail"},
    {"hotmail.com", "hotmail", "Hotmail", "service_outlook"},
    {"icloud.com", "icould_lab", "iCloud", "service_icould"},
    {"yahoo.com", "yahoo", "Yahoo", "service_yahoo"},
    {"exmail.qq.com", "qqentrp_lab", "QQ Business", "service_qqbusiness"},
    {"qiye.aliyun.com", "aliyunenterprise_lab", "Aliyun enterprise", "service_aliyun"},
    {"263.net", "263enterprise_lab", "263 Enterprise", "service_263"},
    {"qiye.163.com", "163enterprise_lab", "163 Enterprise", "service_163_1"},
    {"ym.163.com", "163freeenterprise_lab", "163freeenterprise"},
    {"exmail.sina.com", "sinaenterprise_lab", "Sina Enterprise", "service_sina"},
    {"163.com", "163_lab", "163"},
    {"qq.com", "qq_lab", "QQ"},
    {"sina.com", "sina_lab", "Sina"},
    {"vip.sina.com", "sinavip_lab", "Sina VIP"},
    {"sohu.com", "sohu_lab", "Sohu"},
    {"aliyun.com", "aliyun_lab", "Aliyun"},
    {"189.cn", "189_lab", "189"},
    {"2980.com", "2980_lab", "2980"},
    {"21cn.com", "21cn_lab", "21cn"},
    {"cstnet.cn", "cstnet_lab", "Cstnet"},
};

} // namespace Varnu::UI
