// Regular expressions, and the wildcards that people type in search conditions.
//
// Patterns are Perl-compatible, patterns and texts are UTF-8, and offsets count bytes. A pattern is compiled once and
// matched against any number of texts: matching allocates nothing. Nothing here fails otherwise than by a result code,
// which `ov_regerror` puts into words.

#pragma once

#include "base/flags.h"

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

// A compiled pattern. The caller provides the record and owns it; it can be moved, and compiled into again. One pattern
// is matched by one thread at a time.
struct OvRegexp {
    struct Engine;
    std::shared_ptr<Engine> pattern; // null until a compilation succeeds
    unsigned re_nsub = 0;            // the number of groups in the pattern
    bool gave_up = false;            // some text would have taken too long
    int err_offset = -1;             // where the last compilation failed; -1 when it didn't, and after a match
};

// Where a group matched, or -1 and -1 when it took no part.
struct OvRegmatch {
    int start;
    int end;
};

enum OvRegFlags {
    OV_REG_ICASE = 1 << 0,   // in any letter case
    OV_REG_NEWLINE = 1 << 1, // ^ and $ match at line breaks too
    OV_REG_NOTBOL = 1 << 2,  // for a match: the text's start is not the start of a line
    OV_REG_NOTEOL = 1 << 3,  // for a match: the text's end is not the end of a line
    OV_REG_WHOLE = 1 << 4,   // the pattern must match the whole text, and its . takes line breaks too
};
FLAG_OPERATORS(OvRegFlags)

enum OvRegError {
    OV_REG_NOERROR,
    OV_REG_ASSERT,
    OV_REG_BADBR,
    OV_REG_BADPAT,
    OV_REG_BADRPT,
    OV_REG_EBRACE,
    OV_REG_EBRACK,
    OV_REG_ECOLLATE,
    OV_REG_ECTYPE,
    OV_REG_EESCAPE,
    OV_REG_EMPTY,
    OV_REG_EPAREN,
    OV_REG_ERANGE,
    OV_REG_ESIZE,
    OV_REG_ESPACE,
    OV_REG_ESUBREG,
    OV_REG_INVARG,
    OV_REG_NOMATCH,
};

// Compiles a pattern. A failure leaves the record without one, and `err_offset` tells where the pattern is wrong.
OvRegError ov_regcomp(OvRegexp *preg, const char *pattern, OvRegFlags flags = {});

// The same for a wildcard pattern: * stands for any run of characters, ? for one, and ~ takes the next one as it is. It
// matches anywhere in a text unless OV_REG_WHOLE is given.
OvRegError quadrel_regcomp_XL(OvRegexp *preg, const char *pattern, OvRegFlags flags = {});
// The wildcard pattern that stands for this text alone.
std::string quadrel_quote_XL(std::string_view text);

// Looks for the first match in a text. OV_REG_NOERROR: `match[0]` is the whole match and `match[n]` the n-th group, as
// far as there are `count` slots. OV_REG_NOMATCH: there is none. OV_REG_ESPACE: finding out takes too much, and it was given up.
OvRegError ov_regexec(OvRegexp *preg, const char *text, size_t count, OvRegmatch *match, OvRegFlags flags = {});

// Looks on in a text where ov_regexec has found something, so that it needn't be checked again for each of many matches. The
// search begins at the offset `start`, where a character begins; what stands before it still counts for patterns that look
// at it, such as ^ and \b.
OvRegError ov_regexec_next(OvRegexp *preg, std::string_view text, size_t start, size_t count, OvRegmatch *match);

// Gives the compiled pattern back early; the end of the record does so by itself.
void ov_regfree(OvRegexp *preg);

// What a code means, for people; with the place of the fault when `preg`, which may be null, last failed to compile.
std::string ov_regerror(int code, const OvRegexp *preg);

// Appends the first character of `text` so that a pattern takes it literally, and returns the place of the next one. At
// the end of the text that is `text` itself. `flags`: with which the pattern will be compiled.
const char *quadrel_regexp_quote1(std::string &target, const char *text, OvRegFlags flags = {});
void quadrel_regexp_quote(std::string &target, const char *text, OvRegFlags flags = {});
