// The statistics module: the table of its functions, each with its help.

#include "handlers.h"

#include <array>

using namespace statistics;

namespace
{

// A local name for the flag that entries hand on to the program. AVERAGE, MAX and STDEV, whose
// results are in the unit of their arguments, carry it; VAR and DEVSQ, whose results are in the
// square of that unit, and COUNT, which gives a number of items, don't. Nothing here tests the
// flag: it goes from the entry through Entry::flags into the descriptor unchanged.
constexpr QdlFuncFlags FORMAT_OF_FIRST = QDL_FUNC_AUTO_FIRST;
// Gives the argument a name at the call, where a bare true would say nothing. There is no
// counterpart for false, because the overloads without this parameter fill that in themselves. As
// the parameter comes after the flags, an entry that needs it but no flag has to pass {} first:
// LOGFIT has {}, UNIQUE, while DIFFERENCES has FORMAT_OF_FIRST, UNIQUE. It decides two status
// values of the descriptor and leaves the help text alone.
constexpr bool UNIQUE = true; // no other spreadsheet has it

// One function in a form short enough to write by hand; descriptors() turns it into what the
// program takes. It is an aggregate, filled by position in the overloads of checked and list
// below, and these keep its rule: one of the two function pointers is set and the other null, and
// letters is set together with checked. A new member at the end would silently be zero in all of
// them, and one in the middle would shift the values after it, so change the return statements
// along with it.
struct Entry {
    // The name is in lower case here, while the help spells it in capitals. letters has a letter
    // for each argument, with a bar before the optional ones: RANK has "fr|f" and the syntax
    // x,ref[,order], so two arguments are required and a third may follow. arguments is separate
    // text for the reader, and nothing here compares it with letters. All three point to string
    // literals, which have static storage, so copying an entry copies no text and nothing has to
    // be freed.
    const char *name, *letters, *arguments;
    // Set for functions whose arguments are described by letters, null for the others. Entries may
    // share a function: CORREL and PEARSON both hold paired<range_correl_pop>, so the pointer
    // alone doesn't tell which name it belongs to. An instance of a template serves as well as a
    // plain function such as chidist, since the address of either is a constant, which the
    // compile-time table needs.
    ArgsFunction *checked;
    // Set for functions that take any number of arguments, null for the others. Many are instances
    // of collected, whose template arguments are a calculation, the values that take part and an
    // error. AVERAGE and AVERAGEA share range_average and ERROR_DIV0 and differ only in NUMBERS
    // and ALL_VALUES, which is the difference their help describes: texts and booleans left out,
    // or counted as 0 and 1. COUNT, LARGE, SUBTOTAL and some others have functions of their own.
    NodesFunction *list;
    // Copied into the descriptor as it is. An entry made without flags gets {} here, which means
    // the value zero and not an unset one, so the member can be read for each entry without a
    // test. The one other value that occurs in the table is FORMAT_OF_FIRST.
    QdlFuncFlags flags;
    // One truth value stands for two members of the descriptor, the state of the implementation
    // and that of the tests, so the two can't contradict each other. AVERAGE, with false, becomes
    // complete with basic tests; KURTP, with true, becomes unique without a test suite. A unique
    // function that has tests can't be expressed this way: that would need a second member here
    // and another choice in descriptors().
    bool unique;
    // The complete help in a single string, put together from the macros below and the text
    // between them. Here the member itself matters and not only its value: descriptors() takes its
    // address, so the descriptor points to this pointer inside entries, and only through it to the
    // characters. That ties the finished table to entries, which must exist as long as the table
    // does. The other strings are copied as pointers and have no such tie.
    const char *help;
};

// A function of checked arguments.
constexpr Entry checked(const char *name, const char *letters, const char *arguments, ArgsFunction *function,
                        const char *help)
{
    // For calls with five arguments, such as that of CHIDIST: no list function, no flags, not
    // unique. The braces fill Entry by position, so nullptr stands in the place of list. Name,
    // letters and arguments have the same type, and a call that swaps two of them still compiles
    // and gives a wrong descriptor. The order to keep is that of "chidist", "ff", "x,dof".
    return {name, letters, arguments, function, nullptr, {}, false, help};
}

// For entries that need a flag or the mark of uniqueness. It takes both at once: there is no
// overload with six parameters, so an entry that needs one of them has to spell out the other as
// {} or false. The number of arguments alone, five or seven, selects the overload. That is why {}
// can stand for the flags without ambiguity, although it has no type of its own.
constexpr Entry checked(const char *name, const char *letters, const char *arguments, ArgsFunction *function,
                        QdlFuncFlags flags, bool unique, const char *help)
{
    // Flags and uniqueness come from the caller here, and only list is filled in. For DIFFERENCES
    // the members become "differences", "rr", "array1,array2", the function differences, null,
    // FORMAT_OF_FIRST, true and the help. For LOGFIT the flags are zero instead. The null in the
    // fifth place keeps the rule that an entry has one function and not two.
    return {name, letters, arguments, function, nullptr, flags, unique, help};
}

// A function of any number of arguments.
constexpr Entry list(const char *name, const char *arguments, NodesFunction *function, const char *help)
{
    // Both letters and checked are null. Without letters nothing in the entry tells how many
    // arguments there must be or of what kind, so that is left to the function. This holds even
    // where the arguments read like a fixed list: ZTEST has "ref,x", yet its help defines @x as
    // the last number of all. Note that the second parameter is arguments, where checked has
    // letters; an entry that moves from one form to the other gains or loses that string.
    return {name, nullptr, arguments, nullptr, function, {}, false, help};
}

// Adds the flags but offers no way to set unique. The entries that use it, from AVEDEV to
// TRIMMEAN, all pass FORMAT_OF_FIRST; those without a flag, such as DEVSQ and VAR, use the form
// with four arguments. The functions named checked have no overload of this kind, so there a flag
// without uniqueness means the long form with false.
constexpr Entry list(const char *name, const char *arguments, NodesFunction *function, QdlFuncFlags flags,
                     const char *help)
{
    // The two nulls stand on either side of arguments, in the places of letters and checked. For
    // MAX the members become "max", null, "number,number,", null, collected<range_max_or_zero,
    // NUMBERS, ERROR_VALUE>, FORMAT_OF_FIRST, false and the help. The false leads to the states
    // complete and basic in the descriptor, so a function that should be shown as unique can't be
    // entered through this form.
    return {name, nullptr, arguments, nullptr, function, flags, false, help};
}

// The most general form for a list function; the two shorter ones equal it with false for unique,
// and the shortest also with {} for the flags. KURTP, SKEWP and CRONBACH use it, each with {} and
// UNIQUE. The compiler notices when UNIQUE and the help are swapped: a string literal would turn
// into a bool, but a bool constant doesn't turn into a pointer to characters.
constexpr Entry list(const char *name, const char *arguments, NodesFunction *function, QdlFuncFlags flags, bool unique,
                     const char *help)
{
    // Only the nulls for letters and checked are fixed here, and they are what makes the entry a
    // list function. CRONBACH comes out as "cronbach", null, "ref,ref,", null, cronbach, zero
    // flags, true and the help. Because entries is constexpr, this and the other overloads run
    // while the program is compiled. An argument that isn't a constant is therefore an error at
    // its place in the table and not a surprise at run time.
    return {name, nullptr, arguments, nullptr, function, flags, unique, help};
}

// Opens the help. The compiler joins neighbouring string literals, so both arguments must be
// literals and not variables; commas inside the quotes don't split them. FUNCTION("CHIDIST",
// "x,dof") gives the lines @FUNCTION=CHIDIST and @SYNTAX=CHIDIST(x,dof), then @DESCRIPTION=, after
// which the next literal of the entry goes on directly. The names given here are those that the
// text refers to with @. They are independent of the entry's own arguments: BINOMDIST has
// "n,t,p,c" there and "n,trials,p,cumulative" here.
#define FUNCTION(name, arguments) "@FUNCTION=" name "\n@SYNTAX=" name "(" arguments ")\n@DESCRIPTION="
// A note within the description, so it belongs after FUNCTION and before EXAMPLE, which begins a
// new key. The literal before it must end with a newline, otherwise the star would land in the
// middle of a line. It is text alone and sets nothing in the descriptor. Nor is it the opposite of
// UNIQUE: the entries marked UNIQUE do without it, but so do BERNOULLI and CAUCHY, which aren't
// marked.
#define COMPATIBLE "* This function is Excel compatible.\n"
// The first newline follows the one that ends the description, which leaves an empty line before
// the key. The last one ends the example and, with the newline that begins SEE_ALSO, makes the
// next empty line. FISHER thus has @EXAMPLES= on one line, "FISHER(0.5) equals 0.549306144." on
// the next, then an empty line and @SEEALSO=. As the text is a literal, quotes inside it need a
// backslash, as in the example of COUNT.
#define EXAMPLE(text) "\n@EXAMPLES=\n" text "\n"
// Has to come last in the help: it ends without a newline, so a literal after it would run into
// the last name. The names form one literal, in capitals and separated by commas without spaces,
// such as "CHIINV,CHITEST". Nothing checks them against the table, and some, such as COMBIN and
// SUM, have no entry in it. When a function is renamed, its mentions in the lists of other
// functions have to be changed by hand.
#define SEE_ALSO(names) "\n@SEEALSO=" names

// clang-format off
constexpr Entry entries[] = {
    list("avedev", "number,number,", collected<range_avedev, NUMBERS, ERROR_NUM>, FORMAT_OF_FIRST,
         FUNCTION("AVEDEV", "n1,n2,...")
         "AVEDEV gives the mean distance of the numbers from their average.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         COMPATIBLE
         EXAMPLE("AVEDEV(1,2,6) equals 2.")
         SEE_ALSO("AVERAGE,DEVSQ,STDEV")),
    list("average", "number,number,", collected<range_average, NUMBERS, ERROR_DIV0>, FORMAT_OF_FIRST,
         FUNCTION("AVERAGE", "n1,n2,...")
         "AVERAGE gives the arithmetic mean of the numbers.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Without any number the result is #DIV/0!.\n"
         COMPATIBLE
         EXAMPLE("AVERAGE(2,4,9) equals 5.")
         SEE_ALSO("AVERAGEA,MEDIAN,MODE,GEOMEAN")),
    list("averagea", "number,number,", collected<range_average, ALL_VALUES, ERROR_DIV0>, FORMAT_OF_FIRST,
         FUNCTION("AVERAGEA", "n1,n2,...")
         "AVERAGEA gives the arithmetic mean of all values.\n"
         "* Texts count as 0, FALSE as 0 and TRUE as 1. Blank cells are left out.\n"
         COMPATIBLE
         EXAMPLE("AVERAGEA(2,4,TRUE,1) equals 2.")
         SEE_ALSO("AVERAGE,MAXA,MINA")),
    checked("bernoulli", "ff", "k,p", bernoulli,
         FUNCTION("BERNOULLI", "k,p")
         "BERNOULLI gives the probability of the outcome @k, 0 or 1, in a trial that succeeds with probability @p.\n"
         "* Any other @k, or a @p outside 0 to 1, gives #NUM!.\n"
         EXAMPLE("BERNOULLI(0,0.4) equals 0.6.")
         SEE_ALSO("BINOMDIST,GEOMDIST")),
    checked("betadist", "fff|ff", "x,alpha,beta,a,b", betadist,
         FUNCTION("BETADIST", "x,alpha,beta[,a,b]")
         "BETADIST gives the probability that a beta-distributed variable is at most @x. The distribution lies "
         "between @a, 0 if not given, and @b, 1 if not given.\n"
         "* An @x outside @a to @b, an @a that isn't below @b, and an @alpha or @beta that isn't above 0 give "
         "#NUM!.\n"
         COMPATIBLE
         EXAMPLE("BETADIST(0.5,2,2) equals 0.5.")
         SEE_ALSO("BETAINV")),
    checked("betainv", "fff|ff", "p,alpha,beta,a,b", betainv,
         FUNCTION("BETAINV", "p,alpha,beta[,a,b]")
         "BETAINV gives the number that a beta-distributed variable stays below with probability @p. The "
         "distribution lies between @a, 0 if not given, and @b, 1 if not given.\n"
         "* A @p outside 0 to 1, an @a that isn't below @b, and an @alpha or @beta that isn't above 0 give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("BETAINV(0.5,2,2) equals 0.5.")
         SEE_ALSO("BETADIST")),
    checked("binomdist", "fffb", "n,t,p,c", binomdist,
         FUNCTION("BINOMDIST", "n,trials,p,cumulative")
         "BINOMDIST gives the probability of @n successes among @trials, each of which succeeds with probability @p; "
         "with @cumulative TRUE, that of at most @n.\n"
         "* @n and @trials are cut to whole numbers.\n"
         "* Negative numbers, an @n above @trials, and a @p outside 0 to 1 give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("BINOMDIST(1,2,0.5,FALSE) equals 0.5.")
         SEE_ALSO("CRITBINOM,NEGBINOMDIST,POISSON")),
    checked("cauchy", "fff", "x,a,cum", cauchy,
         FUNCTION("CAUCHY", "x,a,cumulative")
         "CAUCHY gives the density at @x of the Cauchy distribution around 0 with the scale @a; with @cumulative "
         "TRUE, the probability of more than @x.\n"
         "* A negative @a gives #NUM!.\n"
         "* @cumulative is TRUE, FALSE or a number, of which only 0 is FALSE. Anything else gives #VALUE!.\n"
         EXAMPLE("CAUCHY(0,1,TRUE) equals 0.5.")
         SEE_ALSO("NORMDIST,LAPLACE")),
    checked("chidist", "ff", "x,dof", chidist,
         FUNCTION("CHIDIST", "x,dof")
         "CHIDIST gives the probability that a chi-squared variable with @dof degrees of freedom is above @x.\n"
         "* @dof is cut to a whole number; below 1 it gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("CHIDIST(2,2) equals 0.367879441.")
         SEE_ALSO("CHIINV,CHITEST")),
    checked("chiinv", "ff", "p,dof", chiinv,
         FUNCTION("CHIINV", "p,dof")
         "CHIINV gives the number that a chi-squared variable with @dof degrees of freedom exceeds with probability "
         "@p.\n"
         "* A @p outside 0 to 1 or a @dof below 1 gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("CHIINV(0.5,2) equals 1.386294361.")
         SEE_ALSO("CHIDIST,CHITEST")),
    checked("chitest", "rr", "act_range,theo_range", chitest,
         FUNCTION("CHITEST", "actual_range,theoretical_range")
         "CHITEST gives the probability that counts differ from the expected ones by chance as much as those of "
         "@actual_range do from those of @theoretical_range.\n"
         "* Both ranges must have the same size and hold numbers alone, otherwise the result is #NUM!.\n"
         "* A table of r rows and c columns has (r-1)*(c-1) degrees of freedom, a single row or column one less than "
         "its cells.\n"
         COMPATIBLE
         EXAMPLE("With 10, 20, 30 in A1:A3 and 20, 20, 20 in B1:B3, CHITEST(A1:A3,B1:B3) equals 0.006737947.")
         SEE_ALSO("CHIDIST,CHIINV")),
    checked("confidence", "fff", "x,stddev,size", confidence,
         FUNCTION("CONFIDENCE", "x,stddev,size")
         "CONFIDENCE gives half the width of the interval around the average of a sample in which the true mean lies "
         "with probability 1-@x. The sample has @size members from a population with the standard deviation "
         "@stddev.\n"
         "* A @size of 0 gives #DIV/0!.\n"
         "* An @x outside 0 to 1, and a negative @stddev or @size, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("CONFIDENCE(0.05,1,100) equals 0.195996398.")
         SEE_ALSO("AVERAGE")),
    checked("correl", "AA", "array1,array2", paired<range_correl_pop>,
         FUNCTION("CORREL", "array1,array2")
         "CORREL gives the correlation coefficient of two samples that belong together.\n"
         "* Pairs of which one is a text, a boolean or a blank cell are left out.\n"
         COMPATIBLE
         EXAMPLE("With 1, 2, 3 in A1:A3 and 2, 4, 6 in B1:B3, CORREL(A1:A3,B1:B3) equals 1.")
         SEE_ALSO("COVAR,PEARSON,RSQ")),
    list("count", "number,number,", count,
         FUNCTION("COUNT", "n1,n2,...")
         "COUNT gives how many numbers there are among the arguments.\n"
         "* Texts, booleans, errors and blank cells don't count.\n"
         COMPATIBLE
         EXAMPLE("COUNT(1,\"two\",3) equals 2.")
         SEE_ALSO("COUNTA")),
    list("counta", "number,number,", counta,
         FUNCTION("COUNTA", "n1,n2,...")
         "COUNTA gives how many values there are among the arguments, of any kind.\n"
         "* Blank cells don't count.\n"
         COMPATIBLE
         EXAMPLE("COUNTA(1,\"two\",3) equals 3.")
         SEE_ALSO("COUNT")),
    checked("covar", "AA", "array1,array2", paired<range_covar>,
         FUNCTION("COVAR", "array1,array2")
         "COVAR gives the covariance of two samples that belong together.\n"
         "* Pairs of which one is a text, a boolean or a blank cell are left out.\n"
         COMPATIBLE
         EXAMPLE("With 1, 2, 3 in A1:A3 and 2, 4, 6 in B1:B3, COVAR(A1:A3,B1:B3) equals 1.333333333.")
         SEE_ALSO("CORREL,SLOPE")),
    checked("critbinom", "fff", "trials,p,alpha", critbinom,
         FUNCTION("CRITBINOM", "trials,p,alpha")
         "CRITBINOM gives the smallest number of successes that isn't exceeded with a probability of at least "
         "@alpha, among @trials that each succeed with probability @p.\n"
         "* Negative @trials, and a @p or @alpha outside 0 to 1, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("CRITBINOM(10,0.5,0.75) equals 6.")
         SEE_ALSO("BINOMDIST")),
    list("devsq", "number,number,", collected<range_devsq, NUMBERS, ERROR_VALUE>,
         FUNCTION("DEVSQ", "n1,n2,...")
         "DEVSQ gives the sum of the squared distances of the numbers from their average.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         COMPATIBLE
         EXAMPLE("DEVSQ(1,2,6) equals 14.")
         SEE_ALSO("AVEDEV,VAR")),
    checked("differences", "rr", "array1,array2", differences, FORMAT_OF_FIRST, UNIQUE,
         FUNCTION("DIFFERENCES", "array1,array2")
         "DIFFERENCES gives by how much the numbers of @array1 exceed those of @array2, for samples that belong together "
         "pair by pair. A pair of which one isn't a number is left out.\n"
         "* The result is a list of numbers, for functions such as AVERAGE.\n"
         "* Arrays of different sizes, and those without a complete pair, give #N/A.\n"
         EXAMPLE("With 5, 7, 9 in A1:A3 and 1, 2, 3 in B1:B3, AVERAGE(DIFFERENCES(A1:A3,B1:B3)) equals 5.")
         SEE_ALSO("TTEST,CORREL")),
    checked("expondist", "ffb", "x,y,cumulative", expondist,
         FUNCTION("EXPONDIST", "x,y,cumulative")
         "EXPONDIST gives the density at @x of the exponential distribution with the rate @y; with @cumulative TRUE, "
         "the probability of at most @x.\n"
         "* A negative @x, and a @y that isn't above 0, give #NUM!.\n"
         "* @cumulative is TRUE, FALSE or a number, of which only 0 is FALSE. Anything else gives #VALUE!.\n"
         COMPATIBLE
         EXAMPLE("EXPONDIST(1,1,TRUE) equals 0.632120559.")
         SEE_ALSO("POISSON,WEIBULL")),
    checked("fdist", "fff", "x,dof of num,dof of denom", fdist,
         FUNCTION("FDIST", "x,dof1,dof2")
         "FDIST gives the probability that a variable of the F distribution with @dof1 and @dof2 degrees of freedom "
         "is above @x.\n"
         "* A negative @x and degrees of freedom below 1 give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("FDIST(1,5,5) equals 0.5.")
         SEE_ALSO("FINV,FTEST")),
    checked("finv", "fff", "p,dof of num,dof of denom", finv,
         FUNCTION("FINV", "p,dof1,dof2")
         "FINV gives the number that a variable of the F distribution with @dof1 and @dof2 degrees of freedom "
         "exceeds with probability @p.\n"
         "* A @p outside 0 to 1 and degrees of freedom below 1 give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("FINV(0.5,5,5) equals 1.")
         SEE_ALSO("FDIST,FTEST")),
    checked("fisher", "f", "number", fisher,
         FUNCTION("FISHER", "x")
         "FISHER gives the Fisher transformation of @x, which turns a correlation coefficient into a variable that "
         "is nearly normal.\n"
         "* An @x that isn't between -1 and 1 gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("FISHER(0.5) equals 0.549306144.")
         SEE_ALSO("FISHERINV,CORREL")),
    checked("fisherinv", "f", "number", fisherinv,
         FUNCTION("FISHERINV", "x")
         "FISHERINV gives the number whose Fisher transformation is @x.\n"
         COMPATIBLE
         EXAMPLE("FISHERINV(0.549306144) equals 0.5.")
         SEE_ALSO("FISHER")),
    checked("forecast", "frr", "x,known y's,known x's", forecast,
         FUNCTION("FORECAST", "x,known_y's,known_x's")
         "FORECAST gives the value at @x of the line that fits the known points best.\n"
         "* Known values of different counts, and points to which no line can be fitted, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("With 2, 4, 6 in A1:A3 and 1, 2, 3 in B1:B3, FORECAST(4,A1:A3,B1:B3) equals 8.")
         SEE_ALSO("INTERCEPT,SLOPE,TREND")),
    checked("frequency", "AA", "data_array,bins_array", frequency,
         FUNCTION("FREQUENCY", "data_array,bins_array")
         "FREQUENCY counts how many numbers of @data_array fall into each class. @bins_array holds the upper ends of "
         "the classes; one more class takes what is above all of them.\n"
         "* The result fills several cells: select them first, and end the formula with Ctrl+Shift+Enter.\n"
         "* Without bins the result is the count of the data.\n"
         COMPATIBLE
         EXAMPLE("With 1, 2, 3, 4, 5 in A1:A5, FREQUENCY(A1:A5,{2;4}) gives 2, 2 and 1.")
         SEE_ALSO("COUNT")),
    checked("ftest", "rr", "arr1,arr2", ftest,
         FUNCTION("FTEST", "array1,array2")
         "FTEST gives the probability that the variances of two samples differ by chance as much as these do.\n"
         "* A sample with fewer than two numbers gives #VALUE!.\n"
         COMPATIBLE
         EXAMPLE("With 3, 5, 1 in A1:A3 and 4, 2, 6 in B1:B3, FTEST(A1:A3,B1:B3) equals 1.")
         SEE_ALSO("FDIST,TTEST")),
    checked("gammadist", "fffb", "number,alpha,beta,cum", gammadist,
         FUNCTION("GAMMADIST", "x,alpha,beta,cumulative")
         "GAMMADIST gives the density at @x of the gamma distribution with the shape @alpha and the scale @beta; "
         "with a @cumulative other than 0, the probability of at most @x.\n"
         "* A negative @x, and an @alpha or @beta that isn't above 0, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("GAMMADIST(1,1,1,TRUE) equals 0.632120559.")
         SEE_ALSO("GAMMAINV,GAMMALN")),
    checked("gammainv", "fff", "number,alpha,beta", gammainv,
         FUNCTION("GAMMAINV", "p,alpha,beta")
         "GAMMAINV gives the number that a variable of the gamma distribution with the shape @alpha and the scale "
         "@beta stays below with probability @p.\n"
         "* A @p outside 0 to 1, and an @alpha or @beta that isn't above 0, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("GAMMAINV(0.5,1,1) equals 0.693147181.")
         SEE_ALSO("GAMMADIST")),
    checked("gammaln", "f", "number", gammaln,
         FUNCTION("GAMMALN", "x")
         "GAMMALN gives the natural logarithm of the gamma function at @x.\n"
         "* An @x that isn't above 0 gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("GAMMALN(5) equals 3.17805383.")
         SEE_ALSO("GAMMADIST")),
    list("geomean", "number,number,", collected<range_geometric_mean, NUMBERS, ERROR_NUM>, FORMAT_OF_FIRST,
         FUNCTION("GEOMEAN", "n1,n2,...")
         "GEOMEAN gives the geometric mean of the numbers: the n-th root of their product.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* A number that isn't above 0 gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("GEOMEAN(1,3,9) equals 3.")
         SEE_ALSO("AVERAGE,HARMEAN")),
    checked("growth", "A|AAb", "known_y's,known_x's,new_x's,const", growth,
         FUNCTION("GROWTH", "known_y's[,known_x's,new_x's,const]")
         "GROWTH fits an exponential curve to the known points and gives its values at @new_x's. Without them it "
         "gives those at @known_x's, which are 1, 2, 3 and so on if not given.\n"
         "* With @const FALSE the curve goes through 1 at 0. Without @new_x's, @const has no effect.\n"
         "* The result fills several cells: select them first, and end the formula with Ctrl+Shift+Enter.\n"
         EXAMPLE("With 2, 4, 8 in A1:A3, GROWTH(A1:A3,{1;2;3},4) equals 16.")
         SEE_ALSO("LOGEST,TREND")),
    list("harmean", "", collected<range_harmonic_mean, NUMBERS, ERROR_NUM>, FORMAT_OF_FIRST,
         FUNCTION("HARMEAN", "n1,n2,...")
         "HARMEAN gives the harmonic mean of the numbers.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* A number that isn't above 0 gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("HARMEAN(2,6) equals 3.")
         SEE_ALSO("AVERAGE,GEOMEAN")),
    checked("hypgeomdist", "ffff|b", "x,n,M,N,cumulative", hypgeomdist,
         FUNCTION("HYPGEOMDIST", "x,n,M,N[,cumulative]")
         "HYPGEOMDIST gives the probability of @x successes among @n members drawn from a population of @N that "
         "holds @M successes; with a @cumulative other than 0, that of at most @x.\n"
         "* Negative numbers, an @n above @N and an @x above @M give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("HYPGEOMDIST(1,4,8,20) equals 0.363261094.")
         SEE_ALSO("BINOMDIST")),
    checked("intercept", "AA", "number,number,", intercept,
         FUNCTION("INTERCEPT", "known_y's,known_x's")
         "INTERCEPT gives where the line that fits the points best crosses the y axis.\n"
         "* Points to which no line can be fitted give #VALUE!.\n"
         COMPATIBLE
         EXAMPLE("With 3, 5, 7 in A1:A3 and 1, 2, 3 in B1:B3, INTERCEPT(A1:A3,B1:B3) equals 1.")
         SEE_ALSO("SLOPE,LINEST")),
    list("kurt", "number,number,", collected<range_kurtosis_m3_est, NUMBERS, ERROR_DIV0>,
         FUNCTION("KURT", "n1,n2,...")
         "KURT estimates from a sample how pointed a distribution is, compared with the normal one.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Fewer than four numbers, or equal ones, give #DIV/0!.\n"
         COMPATIBLE
         EXAMPLE("KURT(1,2,3,4) equals -1.2.")
         SEE_ALSO("KURTP,SKEW")),
    list("large", "number,number,", large, FORMAT_OF_FIRST,
         FUNCTION("LARGE", "n1,n2,...,k")
         "LARGE gives the @k-th largest of the numbers. @k is the last number of all.\n"
         "* An array such as {1,2,3} for @k gives as many of them.\n"
         "* A @k for which there is no number gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("With 3, 5, 1 in A1:A3, LARGE(A1:A3,2) equals 3.")
         SEE_ALSO("SMALL,MAX,RANK")),
    checked("linest", "A|Abb", "known_y's,known_x's,const,stat", linest,
         FUNCTION("LINEST", "known_y's[,known_x's,const,stat]")
         "LINEST fits y = b + m1*x1 + m2*x2 + ... to the known points and gives the coefficients, that of the last x "
         "first and b last. With @const FALSE, b is 0. With @stat TRUE four more rows follow: the standard errors; R "
         "squared and the standard error of y; the F statistic and the degrees of freedom; the sums of squares of "
         "the regression and of the residuals.\n"
         "* With the known y in a column each column of @known_x's is an x, with them in a row each row. With "
         "them in a block all of @known_x's is one x.\n"
         "* The result fills several cells: select them first, and end the formula with Ctrl+Shift+Enter.\n"
         EXAMPLE("With 3, 5, 7 in A1:A3 and 1, 2, 3 in B1:B3, LINEST(A1:A3,B1:B3) gives 2 and 1.")
         SEE_ALSO("LOGEST,TREND,SLOPE")),
    checked("logest", "A|Abb", "known_y's,known_x's,const,stat", logest,
         FUNCTION("LOGEST", "known_y's[,known_x's,const,stat]")
         "LOGEST fits y = b * m1^x1 * m2^x2 * ... to the known points and gives the coefficients as LINEST does. "
         "With @const FALSE, b is 1.\n"
         "* A known y that isn't above 0 gives #NUM!.\n"
         "* The statistics are those of the straight fit of the logarithms.\n"
         "* The result fills several cells: select them first, and end the formula with Ctrl+Shift+Enter.\n"
         EXAMPLE("With 2, 4, 8 in A1:A3 and 1, 2, 3 in B1:B3, LOGEST(A1:A3,B1:B3) gives 2 and 1.")
         SEE_ALSO("LINEST,GROWTH")),
    checked("logfit", "rr", "known_y's,known_x's", logfit, {}, UNIQUE,
         FUNCTION("LOGFIT", "known_y's,known_x's")
         "LOGFIT fits y = a + b * ln(sign * (x - c)) to the known points and gives sign, a, b, c and the sum of the "
         "squared residuals.\n"
         "* Counts that differ, and fewer than three points, give #VALUE!.\n"
         "* Points that lie on a straight line give #NUM!.\n"
         "* The result fills several cells: select them first, and end the formula with Ctrl+Shift+Enter.\n"
         EXAMPLE("")
         SEE_ALSO("LOGREG,LINEST")),
    checked("loginv", "fff", "p,mean,stddev", loginv,
         FUNCTION("LOGINV", "p,mean,stddev")
         "LOGINV gives the number that a variable stays below with probability @p when its logarithm is normal with "
         "the given mean and standard deviation.\n"
         "* A @p outside 0 to 1, and a @stddev that isn't above 0, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("LOGINV(0.5,0,1) equals 1.")
         SEE_ALSO("LOGNORMDIST")),
    checked("lognormdist", "fff", "x,mean,stddev", lognormdist,
         FUNCTION("LOGNORMDIST", "x,mean,stddev")
         "LOGNORMDIST gives the probability that a variable is at most @x when its logarithm is normal with the "
         "given mean and standard deviation.\n"
         "* A @stddev of 0 gives #DIV/0!.\n"
         "* An @x that isn't above 0, and a negative @stddev, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("LOGNORMDIST(1,0,1) equals 0.5.")
         SEE_ALSO("LOGINV,NORMDIST")),
    checked("logreg", "A|Abb", "known_y's,known_x's,const,stat", logreg, {}, UNIQUE,
         FUNCTION("LOGREG", "known_y's[,known_x's,const,stat]")
         "LOGREG fits y = b + m1*ln(x1) + m2*ln(x2) + ... to the known points and gives the coefficients as LINEST "
         "does.\n"
         "* A known x that isn't above 0 gives #NUM!.\n"
         "* The result fills several cells: select them first, and end the formula with Ctrl+Shift+Enter.\n"
         EXAMPLE("")
         SEE_ALSO("LOGFIT,LINEST")),
    list("max", "number,number,", collected<range_max_or_zero, NUMBERS, ERROR_VALUE>, FORMAT_OF_FIRST,
         FUNCTION("MAX", "n1,n2,...")
         "MAX gives the largest of the numbers.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Without any number the result is 0.\n"
         COMPATIBLE
         EXAMPLE("MAX(3,5,1) equals 5.")
         SEE_ALSO("MIN,MAXA,LARGE")),
    list("maxa", "number,number,", collected<range_max, ALL_VALUES, ERROR_VALUE>, FORMAT_OF_FIRST,
         FUNCTION("MAXA", "n1,n2,...")
         "MAXA gives the largest of all values.\n"
         "* Texts count as 0, FALSE as 0 and TRUE as 1. Blank cells are left out.\n"
         COMPATIBLE
         EXAMPLE("MAXA(-1,FALSE) equals 0.")
         SEE_ALSO("MAX,MINA")),
    list("median", "number,number,", collected<range_median_inter, NUMBERS, ERROR_NUM>, FORMAT_OF_FIRST,
         FUNCTION("MEDIAN", "n1,n2,...")
         "MEDIAN gives the number in the middle of the sorted numbers, or the mean of the two in the middle.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         COMPATIBLE
         EXAMPLE("MEDIAN(1,2,9) equals 2.")
         SEE_ALSO("AVERAGE,MODE,SSMEDIAN")),
    list("min", "number,number,", collected<range_min_or_zero, NUMBERS, ERROR_VALUE>, FORMAT_OF_FIRST,
         FUNCTION("MIN", "n1,n2,...")
         "MIN gives the smallest of the numbers.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Without any number the result is 0.\n"
         COMPATIBLE
         EXAMPLE("MIN(3,5,1) equals 1.")
         SEE_ALSO("MAX,MINA,SMALL")),
    list("mina", "number,number,", collected<range_min, ALL_VALUES, ERROR_VALUE>, FORMAT_OF_FIRST,
         FUNCTION("MINA", "n1,n2,...")
         "MINA gives the smallest of all values.\n"
         "* Texts count as 0, FALSE as 0 and TRUE as 1. Blank cells are left out.\n"
         COMPATIBLE
         EXAMPLE("MINA(2,TRUE) equals 1.")
         SEE_ALSO("MIN,MAXA")),
    list("mode", "number,number,", collected<range_mode, NUMBERS, ERROR_NA>, FORMAT_OF_FIRST,
         FUNCTION("MODE", "n1,n2,...")
         "MODE gives the number that occurs most often; of several, the one that was first to do so.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* When no number occurs twice the result is #N/A.\n"
         COMPATIBLE
         EXAMPLE("MODE(1,2,2,3) equals 2.")
         SEE_ALSO("AVERAGE,MEDIAN")),
    checked("negbinomdist", "fff", "f,t,p", negbinomdist,
         FUNCTION("NEGBINOMDIST", "f,t,p")
         "NEGBINOMDIST gives the probability of @f failures before the success number @t, when each trial succeeds "
         "with probability @p.\n"
         "* A @p outside 0 to 1, and an @f+@t below 2, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("NEGBINOMDIST(10,5,0.25) equals 0.05504866.")
         SEE_ALSO("BINOMDIST,GEOMDIST")),
    checked("normdist", "fffb", "x,mean,stddev,cumulative", normdist,
         FUNCTION("NORMDIST", "x,mean,stddev,cumulative")
         "NORMDIST gives the density at @x of the normal distribution with the given mean and standard deviation; "
         "with @cumulative TRUE, the probability of at most @x.\n"
         "* A @stddev that isn't above 0 gives #DIV/0!.\n"
         "* @cumulative is TRUE, FALSE or a number, of which only 0 is FALSE. Anything else gives #VALUE!.\n"
         COMPATIBLE
         EXAMPLE("NORMDIST(2,2,1,TRUE) equals 0.5.")
         SEE_ALSO("NORMINV,NORMSDIST")),
    checked("norminv", "fff", "p,mean,stddev", norminv,
         FUNCTION("NORMINV", "p,mean,stddev")
         "NORMINV gives the number that a normal variable with the given mean and standard deviation stays below "
         "with probability @p.\n"
         "* A @p outside 0 to 1, and a @stddev that isn't above 0, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("NORMINV(0.5,2,1) equals 2.")
         SEE_ALSO("NORMDIST,NORMSINV")),
    checked("normsdist", "f", "number", normsdist,
         FUNCTION("NORMSDIST", "x")
         "NORMSDIST gives the probability that a variable of the standard normal distribution is at most @x.\n"
         COMPATIBLE
         EXAMPLE("NORMSDIST(0) equals 0.5.")
         SEE_ALSO("NORMDIST,NORMSINV")),
    checked("normsinv", "f", "p", normsinv,
         FUNCTION("NORMSINV", "p")
         "NORMSINV gives the number that a variable of the standard normal distribution stays below with probability "
         "@p.\n"
         "* A @p outside 0 to 1 gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("NORMSINV(0.975) equals 1.959963985.")
         SEE_ALSO("NORMINV,NORMSDIST")),
    checked("pearson", "AA", "array1,array2", paired<range_correl_pop>,
         FUNCTION("PEARSON", "array1,array2")
         "PEARSON gives Pearson's correlation coefficient of two samples that belong together.\n"
         "* Pairs of which one is a text, a boolean or a blank cell are left out.\n"
         COMPATIBLE
         EXAMPLE("With 1, 2, 3 in A1:A3 and 6, 4, 2 in B1:B3, PEARSON(A1:A3,B1:B3) equals -1.")
         SEE_ALSO("CORREL,RSQ")),
    checked("percentile", "Af", "array,k", percentile,
         FUNCTION("PERCENTILE", "array,k")
         "PERCENTILE gives the number below which the part @k of the numbers lies. Between two numbers it "
         "interpolates.\n"
         "* A @k outside 0 to 1 gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("PERCENTILE({1,2,3,4,5},0.25) equals 2.")
         SEE_ALSO("QUARTILE,MEDIAN,PERCENTRANK")),
    checked("percentrank", "Af|f", "array,x,significance", percentrank,
         FUNCTION("PERCENTRANK", "array,x[,significance]")
         "PERCENTRANK gives the part of the numbers that lies below @x, cut to @significance digits, 3 if not "
         "given.\n"
         "* An @x outside the numbers, and a @significance below 1, give #NUM!.\n"
         EXAMPLE("PERCENTRANK({1,2,3,4},2.5) equals 0.5.")
         SEE_ALSO("PERCENTILE,RANK")),
    checked("permut", "ff", "n,k", permut,
         FUNCTION("PERMUT", "n,k")
         "PERMUT gives in how many orders @k of @n things can be drawn.\n"
         "* A negative @k, or one above @n, gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("PERMUT(7,3) equals 210.")
         SEE_ALSO("COMBIN")),
    checked("poisson", "ffb", "x,mean,cumulative", poisson,
         FUNCTION("POISSON", "x,mean,cumulative")
         "POISSON gives the probability of @x events where @mean are expected; with @cumulative TRUE, that of at "
         "most @x.\n"
         "* A negative @x, and a @mean that isn't above 0, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("POISSON(0,1,FALSE) equals 0.367879441.")
         SEE_ALSO("EXPONDIST,BINOMDIST")),
    checked("prob", "AAf|f", "x_range,prob_range,lower_limit,upper_limit", prob,
         FUNCTION("PROB", "x_range,prob_range,lower_limit[,upper_limit]")
         "PROB gives the probability of a value between the limits. @x_range holds the values and @prob_range their "
         "probabilities. Without an upper limit it gives that of @lower_limit alone.\n"
         "* Ranges with different counts give #N/A.\n"
         "* Probabilities that aren't above 0, or don't add up to 1, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("PROB({1,2,3},{0.2,0.3,0.5},2,3) equals 0.8.")
         SEE_ALSO("BINOMDIST")),
    checked("quartile", "Af", "array,quart", quartile,
         FUNCTION("QUARTILE", "array,quart")
         "QUARTILE gives the smallest number for a @quart of 0, the quartiles for 1 to 3, and the largest for 4.\n"
         "* @quart is cut to a whole number; any other gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("QUARTILE({1,2,3,4,5},1) equals 2.")
         SEE_ALSO("PERCENTILE,MEDIAN")),
    checked("rank", "fr|f", "", rank,
         FUNCTION("RANK", "x,ref[,order]")
         "RANK gives the place that @x has, or would have, among the numbers of @ref: the largest is first, or the "
         "smallest with an @order other than 0.\n"
         "* Equal numbers share a place.\n"
         COMPATIBLE
         EXAMPLE("With 1, 5, 7, 9 in A1:A4, RANK(5,A1:A4) equals 3.")
         SEE_ALSO("PERCENTRANK,LARGE")),
    checked("slope", "AA", "known_y's,known_x's", slope,
         FUNCTION("SLOPE", "known_y's,known_x's")
         "SLOPE gives the slope of the line that fits the points best.\n"
         "* Points to which no line can be fitted give #VALUE!.\n"
         COMPATIBLE
         EXAMPLE("With 3, 5, 7 in A1:A3 and 1, 2, 3 in B1:B3, SLOPE(A1:A3,B1:B3) equals 2.")
         SEE_ALSO("INTERCEPT,LINEST")),
    list("small", "number,number,", small, FORMAT_OF_FIRST,
         FUNCTION("SMALL", "n1,n2,...,k")
         "SMALL gives the @k-th smallest of the numbers. @k is the last number of all.\n"
         "* An array such as {1,2,3} for @k gives as many of them.\n"
         "* A @k for which there is no number gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("With 3, 5, 1 in A1:A3, SMALL(A1:A3,2) equals 3.")
         SEE_ALSO("LARGE,MIN,RANK")),
    checked("standardize", "fff", "x,mean,stddev", standardize,
         FUNCTION("STANDARDIZE", "x,mean,stddev")
         "STANDARDIZE gives how many standard deviations @x lies above the mean.\n"
         "* A @stddev of 0 gives #DIV/0!, a negative one #NUM!.\n"
         COMPATIBLE
         EXAMPLE("STANDARDIZE(3,2,4) equals 0.25.")
         SEE_ALSO("NORMSDIST")),
    checked("ssmedian", "A|f", "array,interval", ssmedian, {}, UNIQUE,
         FUNCTION("SSMEDIAN", "array[,interval]")
         "SSMEDIAN gives the median of numbers that were rounded to classes of the width @interval, 1 if not given: "
         "within the class in the middle it interpolates.\n"
         "* An @interval that isn't above 0 gives #NUM!.\n"
         EXAMPLE("SSMEDIAN({7,8,8}) equals 7.75.")
         SEE_ALSO("MEDIAN")),
    list("stdev", "number,number,", collected<range_stddev_est, NUMBERS, ERROR_DIV0>, FORMAT_OF_FIRST,
         FUNCTION("STDEV", "n1,n2,...")
         "STDEV estimates the standard deviation of a population from a sample.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Fewer than two numbers give #DIV/0!.\n"
         COMPATIBLE
         EXAMPLE("STDEV(1,2,3) equals 1.")
         SEE_ALSO("STDEVP,STDEVA,VAR")),
    list("stdeva", "number,number,", collected<range_stddev_est, ALL_VALUES, ERROR_VALUE>, FORMAT_OF_FIRST,
         FUNCTION("STDEVA", "n1,n2,...")
         "STDEVA estimates the standard deviation of a population from a sample of values of any kind.\n"
         "* Texts count as 0, FALSE as 0 and TRUE as 1. Blank cells are left out.\n"
         COMPATIBLE
         EXAMPLE("STDEVA(1,2,3) equals 1.")
         SEE_ALSO("STDEV,STDEVPA")),
    list("stdevp", "number,number,", collected<range_stddev_pop, NUMBERS, ERROR_DIV0>, FORMAT_OF_FIRST,
         FUNCTION("STDEVP", "n1,n2,...")
         "STDEVP gives the standard deviation of the numbers, taken as the whole population.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         COMPATIBLE
         EXAMPLE("STDEVP(1,3) equals 1.")
         SEE_ALSO("STDEV,STDEVPA,VARP")),
    list("stdevpa", "number,number,", collected<range_stddev_pop, ALL_VALUES, ERROR_VALUE>, FORMAT_OF_FIRST,
         FUNCTION("STDEVPA", "n1,n2,...")
         "STDEVPA gives the standard deviation of all values, taken as the whole population.\n"
         "* Texts count as 0, FALSE as 0 and TRUE as 1. Blank cells are left out.\n"
         COMPATIBLE
         EXAMPLE("STDEVPA(1,3) equals 1.")
         SEE_ALSO("STDEVP,STDEVA")),
    checked("steyx", "AA", "known_y's,known_x's", steyx,
         FUNCTION("STEYX", "known_y's,known_x's")
         "STEYX gives the standard error of the y values that the best line predicts from the x values.\n"
         "* Both arguments must be ranges of cells.\n"
         "* Ranges with different counts give #N/A, equal x values #NUM!.\n"
         COMPATIBLE
         EXAMPLE("With points on a line the result is 0.")
         SEE_ALSO("SLOPE,INTERCEPT,RSQ")),
    checked("rsq", "AA", "array1,array2", paired<range_rsq_pop>,
         FUNCTION("RSQ", "array1,array2")
         "RSQ gives the square of the correlation coefficient of two samples that belong together.\n"
         "* Pairs of which one is a text, a boolean or a blank cell are left out.\n"
         COMPATIBLE
         EXAMPLE("With 1, 2, 3 in A1:A3 and 6, 4, 2 in B1:B3, RSQ(A1:A3,B1:B3) equals 1.")
         SEE_ALSO("CORREL,PEARSON")),
    list("skew", "", collected<range_skew_est, NUMBERS, ERROR_DIV0>,
         FUNCTION("SKEW", "n1,n2,...")
         "SKEW estimates from a sample how far a distribution leans to one side. It is positive when the long tail "
         "is on the right.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Fewer than three numbers, or equal ones, give #DIV/0!.\n"
         COMPATIBLE
         EXAMPLE("SKEW(1,2,3) equals 0.")
         SEE_ALSO("SKEWP,KURT")),
    checked("tdist", "fff", "x,dof,tails", tdist,
         FUNCTION("TDIST", "x,dof,tails")
         "TDIST gives the probability that a variable of Student's t distribution with @dof degrees of freedom is "
         "above @x; with 2 @tails, that it is further from 0 than @x.\n"
         "* A @dof below 1, and @tails other than 1 and 2, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("TDIST(0,10,1) equals 0.5.")
         SEE_ALSO("TINV,TTEST")),
    checked("tinv", "ff", "p,dof", tinv,
         FUNCTION("TINV", "p,dof")
         "TINV gives the number from 0 that a variable of Student's t distribution with @dof degrees of freedom "
         "exceeds on either side with probability @p.\n"
         "* A @p outside 0 to 1, and a @dof below 1, give #NUM!.\n"
         COMPATIBLE
         EXAMPLE("TINV(0.05,10) equals 2.228138852.")
         SEE_ALSO("TDIST,TTEST")),
    checked("trend", "A|AAb", "known_y's,known_x's,new_x's,const", trend,
         FUNCTION("TREND", "known_y's[,known_x's,new_x's,const]")
         "TREND fits a line to the known points and gives its values at @new_x's. Without them it gives those at "
         "@known_x's, which are 1, 2, 3 and so on if not given.\n"
         "* With @const FALSE the line goes through 0. Without @new_x's, @const has no effect.\n"
         "* The result fills several cells: select them first, and end the formula with Ctrl+Shift+Enter.\n"
         EXAMPLE("With 2, 4, 6 in A1:A3, TREND(A1:A3,{1;2;3},4) equals 8.")
         SEE_ALSO("LINEST,FORECAST,GROWTH")),
    list("trimmean", "ref,fraction", collected<trimmed_mean, NUMBERS, ERROR_VALUE>, FORMAT_OF_FIRST,
         FUNCTION("TRIMMEAN", "ref,fraction")
         "TRIMMEAN gives the mean of the numbers without the part @fraction of them, half of it cut from each end.\n"
         "* A @fraction outside 0 to 1 gives #VALUE!.\n"
         COMPATIBLE
         EXAMPLE("With 1, 4, 5, 6, 99 in A1:A5, TRIMMEAN(A1:A5,0.4) equals 5.")
         SEE_ALSO("AVERAGE,MEDIAN")),
    checked("ttest", "rrff", "array1,array2,tails,type", ttest,
         FUNCTION("TTEST", "array1,array2,tails,type")
         "TTEST gives the probability that the means of two samples differ by chance as much as these do. @type is 1 "
         "for samples that belong together pair by pair, 2 for populations with equal variances and 3 for others.\n"
         "* @tails is 1 or 2; another one, or another @type, gives #NUM!.\n"
         "* With @type 1, a pair of which one isn't a number is left out.\n"
         COMPATIBLE
         EXAMPLE("With 1, 2, 3 in A1:A3 and 4, 5, 6 in B1:B3, TTEST(A1:A3,B1:B3,2,2) equals 0.021311641.")
         SEE_ALSO("TDIST,FTEST")),
    list("var", "number,number,", collected<range_var_est, NUMBERS, ERROR_DIV0>,
         FUNCTION("VAR", "n1,n2,...")
         "VAR estimates the variance of a population from a sample.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Fewer than two numbers give #DIV/0!.\n"
         COMPATIBLE
         EXAMPLE("VAR(1,2,3) equals 1.")
         SEE_ALSO("VARP,VARA,STDEV")),
    list("vara", "number,number,", collected<range_var_est, ALL_VALUES, ERROR_VALUE>,
         FUNCTION("VARA", "n1,n2,...")
         "VARA estimates the variance of a population from a sample of values of any kind.\n"
         "* Texts count as 0, FALSE as 0 and TRUE as 1. Blank cells are left out.\n"
         COMPATIBLE
         EXAMPLE("VARA(1,2,3) equals 1.")
         SEE_ALSO("VAR,VARPA")),
    list("varp", "number,number,", collected<range_var_pop, NUMBERS, ERROR_DIV0>,
         FUNCTION("VARP", "n1,n2,...")
         "VARP gives the variance of the numbers, taken as the whole population.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         EXAMPLE("VARP(1,3) equals 1.")
         SEE_ALSO("VAR,VARPA,STDEVP")),
    list("varpa", "number,number,", collected<range_var_pop, ALL_VALUES, ERROR_VALUE>,
         FUNCTION("VARPA", "n1,n2,...")
         "VARPA gives the variance of all values, taken as the whole population.\n"
         "* Texts count as 0, FALSE as 0 and TRUE as 1. Blank cells are left out.\n"
         COMPATIBLE
         EXAMPLE("VARPA(1,3) equals 1.")
         SEE_ALSO("VARP,VARA")),
    checked("weibull", "fffb", "x,alpha,beta,cumulative", weibull,
         FUNCTION("WEIBULL", "x,alpha,beta,cumulative")
         "WEIBULL gives the density at @x of the Weibull distribution with the shape @alpha and the scale @beta; "
         "with @cumulative TRUE, the probability of at most @x.\n"
         "* A negative @x, and an @alpha or @beta that isn't above 0, give #NUM!.\n"
         "* @cumulative is TRUE, FALSE or a number, of which only 0 is FALSE. Anything else gives #VALUE!.\n"
         COMPATIBLE
         EXAMPLE("WEIBULL(1,1,1,TRUE) equals 0.632120559.")
         SEE_ALSO("EXPONDIST")),
    list("ztest", "ref,x", ztest,
         FUNCTION("ZTEST", "ref,x")
         "ZTEST gives the probability that the mean of a sample is as far below @x as the average of @ref is, or "
         "less. @x is the last number of all.\n"
         "* Fewer than two numbers beside @x, or equal ones, give #DIV/0!.\n"
         COMPATIBLE
         EXAMPLE("With 3, 6, 7, 8, 6, 5, 4, 2, 1, 9 in A1:A10, ZTEST(A1:A10,4) equals 0.090574197.")
         SEE_ALSO("CONFIDENCE,NORMDIST")),
    checked("exppowdist", "fff", "x,a,b", exppowdist, {}, UNIQUE,
         FUNCTION("EXPPOWDIST", "x,a,b")
         "EXPPOWDIST gives the density at @x of the exponential power distribution with the scale @a and the "
         "exponent @b.\n"
         "* A @b that isn't above 0 gives #NUM!.\n"
         EXAMPLE("EXPPOWDIST(0,1,1) equals 0.5.")
         SEE_ALSO("LAPLACE,NORMDIST")),
    checked("geomdist", "ffb", "k,p", geomdist, {}, UNIQUE,
         FUNCTION("GEOMDIST", "k,p,cumulative")
         "GEOMDIST gives the probability of @k failures before the first success, when each trial succeeds with "
         "probability @p; with a @cumulative of 1, that of at most @k.\n"
         "* A negative @k, a @p outside 0 to 1 and a @cumulative other than 0 and 1 give #NUM!.\n"
         EXAMPLE("GEOMDIST(3,0.25,1) equals 0.68359375.")
         SEE_ALSO("NEGBINOMDIST")),
    list("kurtp", "number,number,", collected<range_kurtosis_m3_pop, NUMBERS, ERROR_DIV0>, {}, UNIQUE,
         FUNCTION("KURTP", "n1,n2,...")
         "KURTP gives how pointed the distribution of the numbers is, taken as the whole population, compared with "
         "the normal one.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Equal numbers give #DIV/0!.\n"
         EXAMPLE("KURTP(1,2,3,4) equals -1.36.")
         SEE_ALSO("KURT,SKEWP")),
    checked("landau", "f", "x", statistics::landau, {}, UNIQUE,
         FUNCTION("LANDAU", "x")
         "LANDAU gives the density at @x of the Landau distribution, which describes the energy that fast particles "
         "lose in thin layers.\n"
         EXAMPLE("")
         SEE_ALSO("NORMDIST")),
    checked("laplace", "ff", "x,a", laplace, {}, UNIQUE,
         FUNCTION("LAPLACE", "x,a")
         "LAPLACE gives the density at @x of the Laplace distribution around 0 with the scale @a.\n"
         "* An @a that isn't above 0 gives #NUM!.\n"
         EXAMPLE("LAPLACE(0,1) equals 0.5.")
         SEE_ALSO("EXPPOWDIST")),
    checked("logistic", "ff", "x,a", logistic, {}, UNIQUE,
         FUNCTION("LOGISTIC", "x,a")
         "LOGISTIC gives the density at @x of the logistic distribution around 0 with the scale @a.\n"
         "* An @a that isn't above 0 gives #NUM!.\n"
         EXAMPLE("LOGISTIC(0,1) equals 0.25.")
         SEE_ALSO("NORMDIST")),
    checked("pareto", "fff", "x,a,b", pareto, {}, UNIQUE,
         FUNCTION("PARETO", "x,a,b")
         "PARETO gives the density at @x of the Pareto distribution with the exponent @a that begins at @b.\n"
         "* Below @b the density is 0.\n"
         "* An @a or @b that isn't above 0 gives #NUM!.\n"
         EXAMPLE("PARETO(1,2,1) equals 2.")
         SEE_ALSO("EXPONDIST")),
    checked("rayleigh", "ff", "x,sigma", rayleigh, {}, UNIQUE,
         FUNCTION("RAYLEIGH", "x,sigma")
         "RAYLEIGH gives the density at @x of the Rayleigh distribution with the scale @sigma.\n"
         "* Below 0 the density is 0.\n"
         "* A @sigma that isn't above 0 gives #NUM!.\n"
         EXAMPLE("RAYLEIGH(1,1) equals 0.60653066.")
         SEE_ALSO("RAYLEIGHTAIL,WEIBULL")),
    checked("rayleightail", "fff", "x,a,sigma", rayleightail, {}, UNIQUE,
         FUNCTION("RAYLEIGHTAIL", "x,a,sigma")
         "RAYLEIGHTAIL gives the density at @x of that part of the Rayleigh distribution with the scale @sigma which "
         "lies above @a.\n"
         "* Below @a the density is 0.\n"
         "* A @sigma that isn't above 0 gives #NUM!.\n"
         EXAMPLE("RAYLEIGHTAIL(1,1,1) equals 1.")
         SEE_ALSO("RAYLEIGH")),
    list("skewp", "", collected<range_skew_pop, NUMBERS, ERROR_DIV0>, {}, UNIQUE,
         FUNCTION("SKEWP", "n1,n2,...")
         "SKEWP gives how far the distribution of the numbers leans to one side, taken as the whole population.\n"
         "* Texts, booleans and blank cells in references are left out.\n"
         "* Equal numbers give #DIV/0!.\n"
         EXAMPLE("SKEWP(1,2,3) equals 0.")
         SEE_ALSO("SKEW,KURTP")),
    list("subtotal", "function_nbr,ref,ref,", subtotal,
         FUNCTION("SUBTOTAL", "function_nbr,ref,ref,...")
         "SUBTOTAL applies a function to the cells, without those that hold a subtotal themselves and without rows "
         "that a filter hides. @function_nbr is 1 for AVERAGE, 2 COUNT, 3 COUNTA, 4 MAX, 5 MIN, 6 PRODUCT, 7 STDEV, "
         "8 STDEVP, 9 SUM, 10 VAR and 11 VARP.\n"
         "* Any other number gives #NUM!.\n"
         COMPATIBLE
         EXAMPLE("With 1, 2, 3 in A1:A3, SUBTOTAL(9,A1:A3) equals 6.")
         SEE_ALSO("COUNT,SUM")),
    list("cronbach", "ref,ref,", cronbach, {}, UNIQUE,
         FUNCTION("CRONBACH", "ref1,ref2,...")
         "CRONBACH gives Cronbach's alpha: how well the items of a test measure the same thing. Each argument holds "
         "the scores of one item.\n"
         "* A single item gives #NUM!.\n"
         EXAMPLE("With 1, 2, 3, 4 in A1:A4 and 2, 2, 4, 5 in B1:B4, CRONBACH(A1:A4,B1:B4) equals 0.967032967.")
         SEE_ALSO("CORREL,VARP")),
};
// clang-format on

// The form in which the program takes them. It ends with an empty descriptor.
using Table = std::array<QdlFuncDescriptor, std::size(entries) + 1>;

// Translates entries into descriptors one by one and in the same order. It has a single use, the
// initialiser of stat_functions, and has to be constexpr for that, since the table must be
// finished at compile time. The number of elements is part of the type Table and follows from
// entries, so adding a function takes a new entry and no change here. What must be changed here is
// the translation, when Entry or QdlFuncDescriptor gains, loses or moves a member.
constexpr Table descriptors()
{
    // The braces are what makes the end marker: they set all elements to zero, and the loop
    // doesn't touch the last one. With three entries the table would have four elements, of which
    // the loop fills 0 to 2, while number 3 keeps its null pointers. Without the braces that
    // element would have no defined value, and whoever walks through the table until the empty
    // descriptor would have nothing to stop at.
    Table table = {};
    // The limit is the number of entries and not that of the table, which is larger by one. Going
    // up to table.size() would read an entry behind the end of the array, which the compiler
    // rejects in a constant evaluation, and would aim at the element kept for the end marker. In a
    // function run at compile time a wrong index shows up as a failed build.
    for (size_t i = 0; i < std::size(entries); ++i) {
        // Must be a reference and not a copy, because the address of e.help is stored below.
        // Through the reference that is an address inside entries, which has static storage and
        // thus outlives this function. From a local copy it would be the address of a variable
        // that is gone after each round, and the compiler wouldn't accept the table as a constant.
        const Entry &e = entries[i];
        // Filled by position, so the order must match the members of QdlFuncDescriptor. The three
        // nulls in the middle are members that no entry sets; they are written out so that the
        // flags and the two states reach their places. For AVERAGE this gives the name, null
        // letters, the arguments, the address of its help pointer, a null checked function, the
        // instance of collected, three nulls, FORMAT_OF_FIRST, complete and basic. For LAPLACE the
        // letters are "ff", the list function is null, and the states are unique and without a
        // test suite.
        table[i] = {e.name,
                    e.letters,
                    e.arguments,
                    &e.help,
                    e.checked,
                    e.list,
                    nullptr,
                    nullptr,
                    nullptr,
                    e.flags,
                    e.unique ? QDL_FUNC_IMPL_UNIQUE_TO_QUADREL : QDL_FUNC_IMPL_COMPLETE,
                    e.unique ? QDL_FUNC_TEST_NO_TESTSUITE : QDL_FUNC_TEST_BASIC};
    }
    // Returning the local table by value does no harm to the pointers in it. They lead to string
    // literals, to functions and to members of entries, and none leads into the table itself, so
    // they hold wherever the result is placed. As the result initialises a constant, this copy
    // costs nothing when the module is loaded.
    return table;
}

} // namespace

// In C++ this opens an extern "C" block, which gives the names declared in it C linkage. It stands
// after the end of the unnamed namespace on purpose: names inside that one have internal linkage,
// even within extern "C", and couldn't be seen from outside the module. Table and descriptors()
// can stay in there, since an alias is only another name for the std::array type and the function
// is needed at compile time alone.
G_BEGIN_DECLS

QDL_MODULE_HEADER;

// A constant at namespace scope has internal linkage in C++ unless it is declared extern, and the
// extern "C" block with braces doesn't change that. This declaration therefore has to come before
// the definition: it gives the table external linkage, and the definition takes that over.
// G_MODULE_EXPORT makes the symbol visible outside the shared library. The name is part of the
// interface of the module, so renaming the variable changes what others have to look up.
G_MODULE_EXPORT extern const Table stat_functions;
// constinit makes the compiler refuse the definition if it can't compute the table in advance. So
// the table is complete before any code of the module runs, and it doesn't depend on the order in
// which other global objects are set up. const is written as well because constinit alone would
// leave the table writable. The elements of a std::array lie next to each other like those of a
// plain array, with the empty descriptor at the end.
constinit const Table stat_functions = descriptors();

// Closes the block that G_BEGIN_DECLS opened. The two macros stand for the opening and the closing
// brace, so they have to be kept as a pair; a symbol that needs C linkage like the table has to be
// added before this line.
G_END_DECLS
