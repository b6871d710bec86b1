/*
 * Wraps PCRE2 behind calls in the style of POSIX regcomp and regexec, and translates wildcard
 * patterns with stars, question marks and tildes into regular expressions. A pattern must be
 * compiled before it is matched; the compiled code, its match data and the time spent so far live
 * together in an Engine held by the OvRegexp. Both matching functions go through `find`, which
 * limits the work once a pattern has used more than half a second in total. PCRE2's error numbers
 * are mapped to the smaller set of OvRegError, which ov_regerror puts into words.
 */
#include "office/regex.h"

#include "base/own.h"
#include "base/text.h"

// Must precede the include: it makes plain names such as pcre2_match stand for the 8-bit
// functions.
#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <cstring>
#include <iterator>

struct OvRegexp::Engine {
    Owned<pcre2_code, pcre2_code_free> code;
    Owned<pcre2_match_data, pcre2_match_data_free> match; // kept for all matches of this pattern
    gint64 spent = 0;                                     // on them so far, in microseconds
};

static OvRegError compile_error(int number)
{
    switch (number) {
    case PCRE2_ERROR_END_BACKSLASH:
    case PCRE2_ERROR_END_BACKSLASH_C:
    case PCRE2_ERROR_UNKNOWN_ESCAPE:
    case PCRE2_ERROR_UNSUPPORTED_ESCAPE_SEQUENCE:
        return OV_REG_EESCAPE;
    case PCRE2_ERROR_QUANTIFIER_OUT_OF_ORDER:
    case PCRE2_ERROR_QUANTIFIER_TOO_BIG:
        return OV_REG_BADBR;
    case PCRE2_ERROR_MISSING_SQUARE_BRACKET:
        return OV_REG_EBRACK;
    case PCRE2_ERROR_ESCAPE_INVALID_IN_CLASS:
    case PCRE2_ERROR_UNKNOWN_POSIX_CLASS:
        return OV_REG_ECTYPE;
    case PCRE2_ERROR_CLASS_RANGE_ORDER:
    case PCRE2_ERROR_CLASS_INVALID_RANGE:
        return OV_REG_ERANGE;
    case PCRE2_ERROR_QUANTIFIER_INVALID:
        return OV_REG_BADRPT;
    case PCRE2_ERROR_INTERNAL_UNEXPECTED_REPEAT:
    case PCRE2_ERROR_INTERNAL_CODE_OVERFLOW:
    case PCRE2_ERROR_INTERNAL_STUDY_ERROR:
    case PCRE2_ERROR_INTERNAL_OVERRAN_WORKSPACE:
    case PCRE2_ERROR_INTERNAL_MISSING_SUBPATTERN:
        return OV_REG_ASSERT;
    case PCRE2_ERROR_MISSING_CLOSING_PARENTHESIS:
    case PCRE2_ERROR_MISSING_COMMENT_CLOSING:
    case PCRE2_ERROR_UNMATCHED_CLOSING_PARENTHESIS:
    case PCRE2_ERROR_MISSING_CONDITION_CLOSING:
        return OV_REG_EPAREN;
    case PCRE2_ERROR_BAD_SUBPATTERN_REFERENCE:
        return OV_REG_ESUBREG;
    case PCRE2_ERROR_NULL_PATTERN:
    case PCRE2_ERROR_BAD_OPTIONS:
    case PCRE2_ERROR_UNICODE_NOT_SUPPORTED:
        return OV_REG_INVARG;
    case PCRE2_ERROR_PARENTHESES_NEST_TOO_DEEP:
    case PCRE2_ERROR_PATTERN_TOO_LARGE:
    case PCRE2_ERROR_PARENTHESES_STACK_CHECK:
        return OV_REG_ESIZE;
    case PCRE2_ERROR_HEAP_FAILED:
        return OV_REG_ESPACE;
    default:
        return OV_REG_BADPAT;
    }
}

static OvRegError match_error(int number)
{
    // These codes are negative and ERR1 is the highest, so the range runs from ERR21 up to ERR1.
    if (PCRE2_ERROR_UTF8_ERR21 <= number && number <= PCRE2_ERROR_UTF8_ERR1)
        return OV_REG_INVARG;
    switch (number) {
    case PCRE2_ERROR_NOMATCH:
        return OV_REG_NOMATCH;
    case PCRE2_ERROR_NULL:
    case PCRE2_ERROR_BADOPTION:
    case PCRE2_ERROR_BADMAGIC:
    case PCRE2_ERROR_BADOFFSET:
    case PCRE2_ERROR_BADUTFOFFSET:
        return OV_REG_INVARG;
    case PCRE2_ERROR_NOMEMORY:
    case PCRE2_ERROR_MATCHLIMIT:
    case PCRE2_ERROR_DEPTHLIMIT:
    case PCRE2_ERROR_HEAPLIMIT:
        return OV_REG_ESPACE;
    default:
        return OV_REG_ASSERT;
    }
}

OvRegError ov_regcomp(OvRegexp *preg, const char *pattern, OvRegFlags flags)
{
    g_return_val_if_fail(preg != nullptr, OV_REG_INVARG);
    g_return_val_if_fail(pattern != nullptr, OV_REG_INVARG);
    // Matches begin and end between characters, and \w is a letter of any language.
    uint32_t options = PCRE2_UTF | PCRE2_UCP | PCRE2_NEVER_BACKSLASH_C;
    if (flags & OV_REG_ICASE)
        options |= PCRE2_CASELESS;
    if (flags & OV_REG_NEWLINE)
        options |= PCRE2_MULTILINE;
    // Ties the match to both ends of the text. The dot then also takes line breaks, so that `.*`
    // can span several lines.
    if (flags & OV_REG_WHOLE)
        options |= PCRE2_ANCHORED | PCRE2_ENDANCHORED | PCRE2_DOTALL;

    *preg = {};
    int number;
    PCRE2_SIZE offset;
    Owned<pcre2_code, pcre2_code_free> code(pcre2_compile(reinterpret_cast<PCRE2_SPTR>(pattern), PCRE2_ZERO_TERMINATED,
                                                          options, &number, &offset, nullptr));
    if (!code) {
        // The reset above has already dropped any earlier pattern, so ov_regexec answers
        // OV_REG_INVARG after a failed compilation.
        preg->err_offset = int(offset);
        return compile_error(number);
    }
    pcre2_jit_compile(code.get(), PCRE2_JIT_COMPLETE); // where that is impossible, matching interprets the pattern
    // Sized for the groups of this pattern, so that a match has room for all its offsets.
    Owned<pcre2_match_data, pcre2_match_data_free> match(pcre2_match_data_create_from_pattern(code.get(), nullptr));
    if (!match)
        return OV_REG_ESPACE;
    pcre2_pattern_info(code.get(), PCRE2_INFO_CAPTURECOUNT, &preg->re_nsub);
    preg->pattern = std::make_shared<OvRegexp::Engine>(std::move(code), std::move(match));
    return OV_REG_NOERROR;
}

// What stands between two stars is found where it first comes: nothing is won by trying later places, which takes long for
// several stars.
OvRegError quadrel_regcomp_XL(OvRegexp *preg, const char *pattern, OvRegFlags flags)
{
    g_return_val_if_fail(pattern != nullptr, OV_REG_INVARG);
    std::string expression;
    size_t star = std::string::npos; // where the last one stands, as ".*"
    while (*pattern)
        switch (*pattern) {
        case '*':
            if (star != std::string::npos && star + 2 == expression.size()) { // two are no more than one
                ++pattern;
                break;
            }
            // Closes the stretch since the last star. For "a*b*c" the expression is "a.*b" at the
            // second star and becomes "a(?>.*?b)", then "a(?>.*?b).*c" at the end. The "?" is
            // inserted first, because the other insertion shifts the place behind it. The last
            // star stays outside such a group and may still try other places, as the end of the
            // text can require.
            if (star != std::string::npos) {
                expression.insert(star + 2, "?");
                expression.insert(star, "(?>");
                expression += ')';
            }
            star = expression.size();
            expression += ".*";
            ++pattern;
            break;
        case '?':
            expression += '.';
            ++pattern;
            break;
        // Takes the next character literally: "~*" becomes "\*". At the end of the pattern nothing
        // is left to quote, and the tilde adds nothing.
        case '~':
            ++pattern;
            [[fallthrough]];
        default:
            pattern = quadrel_regexp_quote1(expression, pattern, flags);
        }
    return ov_regcomp(preg, expression.c_str(), flags);
}

std::string quadrel_quote_XL(std::string_view text)
{
    std::string pattern;
    for (const char c : text) {
        // "5*3?" becomes "5~*3~?", which quadrel_regcomp_XL reads as the plain characters again.
        if (c == '*' || c == '?' || c == '~')
            pattern += '~';
        pattern += c;
    }
    return pattern;
}

// For a pattern that has taken long: thousands of texts may be still to come. Others take a few steps for each letter at most.
static pcre2_match_context *hurried(size_t letters)
{
    static pcre2_match_context *const context = pcre2_match_context_create(nullptr);
    // Set anew at each call, because one context serves all patterns and the limit depends on the
    // text: 1000 bytes give 10,000 + 10 * 1000 = 20,000.
    pcre2_set_match_limit(context, uint32_t(10'000 + 10 * letters));
    return context;
}

static OvRegError find(OvRegexp *preg, std::string_view text, size_t start, uint32_t options, size_t count,
                       OvRegmatch *match)
{
    OvRegexp::Engine &engine = *preg->pattern;
    const gint64 begin = g_get_monotonic_time();
    pcre2_match_context *limits = engine.spent > G_USEC_PER_SEC / 2 ? hurried(text.size()) : nullptr;
    const auto run = [&](uint32_t more) {
        return pcre2_match(engine.code.get(), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), start,
                           options | more, engine.match.get(), limits);
    };
    int groups = run(0);
    // Compiled patterns have a small stack; the interpreter takes what it needs.
    if (groups == PCRE2_ERROR_JIT_STACKLIMIT)
        groups = run(PCRE2_NO_JIT);
    engine.spent += g_get_monotonic_time() - begin;
    // Later matches don't clear it.
    preg->gave_up |= groups == PCRE2_ERROR_MATCHLIMIT;
    if (groups < 0)
        return match_error(groups);

    // Offsets count bytes, and a group that took no part becomes -1. "(a)|(b)" on "a" gives groups
    // = 2, so match[0] and match[1] are {0, 1} and match[2] is {-1, -1}. On "b" groups is 3, and
    // group 1 is the one found unset.
    const PCRE2_SIZE *offsets = pcre2_get_ovector_pointer(engine.match.get());
    for (size_t i = 0; i < count; ++i)
        if (i < size_t(groups) && offsets[2 * i] != PCRE2_UNSET)
            match[i] = {int(offsets[2 * i]), int(offsets[2 * i + 1])};
        else
            match[i] = {-1, -1};
    return OV_REG_NOERROR;
}

OvRegError ov_regexec(OvRegexp *preg, const char *text, size_t count, OvRegmatch *match, OvRegFlags flags)
{
    g_return_val_if_fail(preg != nullptr, OV_REG_INVARG);
    // Clears the offset of a compile error, which ov_regerror would otherwise append to the
    // message of a match error.
    preg->err_offset = -1;
    if (!preg->pattern || !text)
        return OV_REG_INVARG;
    uint32_t options = 0;
    if (flags & OV_REG_NOTBOL)
        options |= PCRE2_NOTBOL;
    if (flags & OV_REG_NOTEOL)
        options |= PCRE2_NOTEOL;
    return find(preg, text, 0, options, count, match);
}

OvRegError ov_regexec_next(OvRegexp *preg, std::string_view text, size_t start, size_t count, OvRegmatch *match)
{
    // `start` may equal the length, where an empty match is still possible.
    g_return_val_if_fail(preg && preg->pattern && start <= text.size(), OV_REG_INVARG);
    // The whole text is passed along with `start`, so that look-behind and word boundaries see
    // what comes before it. The UTF-8 check is left out, so the caller must pass valid text and a
    // `start` that lies between characters.
    return find(preg, text, start, PCRE2_NO_UTF_CHECK, count, match);
}

void ov_regfree(OvRegexp *preg)
{
    // Only the pattern goes; the OvRegexp itself stays with the caller, and ov_regexec on it
    // returns OV_REG_INVARG.
    preg->pattern.reset();
}

std::string ov_regerror(int code, const OvRegexp *preg)
{
    static const char *const texts[] = {
        "",
        "internal error",
        "invalid repeat counts in {}",
        "pattern error",
        "? * + invalid",
        "unbalanced {}",
        "unbalanced []",
        "collation error - not relevant",
        "bad class",
        "bad escape sequence",
        "empty expression",
        "unbalanced ()",
        "bad range inside []",
        "expression too big",
        "failed to get memory",
        "bad back reference",
        "bad argument",
        "match failed",
    };
    // The code is the index into the texts, so a text must stand at the position of its code.
    const char *text = 0 <= code && code < int(std::size(texts)) ? texts[code] : "unknown error code";
    if (!preg || preg->err_offset == -1)
        return text;
    return text_printf("%s at offset %-6d", text, preg->err_offset);
}

const char *quadrel_regexp_quote1(std::string &target, const char *text, OvRegFlags flags)
{
    g_return_val_if_fail(text != nullptr, nullptr);
    // Also needed for strchr below, which would find a terminating null in its list.
    if (!*text)
        return text;
    // Here i pairs with İ and ı with I, so such a letter becomes a class of its pair with case
    // folding turned off: "i" gives "(?-i:[iİ])".
    if (flags & OV_REG_ICASE && text_has_dotless_i()) // which patterns don't know
        for (const char *letter : {"iİ", "ıI"})
            if (const std::string_view next(text, size_t(g_utf8_next_char(text) - text));
                std::string_view(letter).find(next) != std::string_view::npos) {
                target.append("(?-i:[").append(letter).append("])");
                return text + next.size();
            }
    if (strchr("$()*+.?[\\^{|", *text))
        target += '\\';
    // Copies at least one byte, then the continuation bytes, whose top bits are 10: é, which is
    // 0xc3 0xa9, goes over whole.
    do
        target += *text++;
    while ((*text & 0xc0) == 0x80); // the rest of the character
    return text;
}

void quadrel_regexp_quote(std::string &target, const char *text, OvRegFlags flags)
{
    g_return_if_fail(text != nullptr);
    while (*text)
        text = quadrel_regexp_quote1(target, text, flags);
}
