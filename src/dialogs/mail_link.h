// The address and the subject of a mail within a link: "mailto:bob@x.org?subject=a%20b".

#pragma once

#include <optional>
#include <string>
#include <string_view>

struct MailLink {
    std::string address, subject;
};
std::string mail_link_new(const char *address, const char *subject); // empty without an address
std::optional<MailLink> mail_link_parse(std::string_view link);      // none when it is another kind of link
