#pragma once

#include <string>

// The phone's window for a new e-mail, which its owner sends or throws away.
class MailComposer {
public:
    struct Mail {
        std::string address, subject, body;  // plain text
        std::string attachment = {};         // a file; empty: none
    };
    virtual ~MailComposer() = default;
    virtual bool Open(const Mail& mail) = 0;  // false: the phone has no program for e-mails
};
