/*
 * Gives charts their data through one interface: single values, vectors and matrices, with
 * constant numbers and texts as ready kinds. The public functions check their arguments and pass
 * the call on to the function in the object's class. Vectors and matrices load on demand: flags
 * tell whether the size and the values are cached, a class's load function fills in the fields and
 * sets its flag, and a change clears the flags so that the next reader loads again. Texts serve to
 * store and restore data, and by default to copy it.
 */
#include "charts/data.h"

#include "base/text.h"
#include "office/maths.h"

#include <glib/gi18n-lib.h>

#include <cfloat>
#include <charconv>

// Set when the class of OvData is initialised, which comes before any object of it exists to emit
// the signal.
static guint changed_signal;

template <class Class = OvDataClass>
static Class *class_of(const OvData *data)
{
    return object_class<Class>(data);
}

// Drops what a derived class cached.
template <int flags>
static void drop_caches(OvData *data)
{
    // The flags are a template argument so that each set of them yields a plain function, fit for
    // the emit_changed slot of a class.
    data->flags &= ~OvDataFlags(flags);
}

// ---- All data

static OvData *dup_by_text(const OvData *src)
{
    auto *copy = static_cast<OvData *>(g_object_new(G_OBJECT_TYPE(src), nullptr));
    // The copy has the class of the source but holds only what as_str writes. A class with more to
    // keep needs a dup of its own, as the constants below have.
    ov_data_from_str(copy, ov_data_as_str(src).c_str());
    return copy;
}

GType ov_data_get_type()
{
    static const GType type = object_class_register<OvData, OvDataFields, OvDataClass>(
        "OvData", G_TYPE_OBJECT,
        [](OvDataClass *klass) {
            klass->dup = dup_by_text;
            // The signal carries no arguments. A class's own `changed` runs last, after the
            // handlers that were connected in the ordinary way.
            changed_signal = g_signal_new("changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST,
                                          offsetof(OvDataClass, changed), nullptr, nullptr, nullptr, G_TYPE_NONE, 0);
        },
        nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

OvData *ov_data_dup(const OvData *data)
{
    return data ? class_of(data)->dup(data) : nullptr;
}

bool ov_data_eq(const OvData *a, const OvData *b)
{
    // Comes before the checks, so that two nulls are equal without a warning.
    if (a == b)
        return true;
    g_return_val_if_fail(IS_OV_DATA(a) && IS_OV_DATA(b), false);
    g_return_val_if_fail(class_of(a)->eq != nullptr, false);
    // The classes have to be exactly the same, which lets an eq function cast both sides without a
    // test of its own.
    return G_OBJECT_TYPE(a) == G_OBJECT_TYPE(b) && class_of(a)->eq(a, b);
}

OvFormat *ov_data_preferred_fmt(const OvData *data)
{
    g_return_val_if_fail(IS_OV_DATA(data), nullptr);
    // The slot is optional: null stands for a class that has no preference.
    return class_of(data)->preferred_fmt ? class_of(data)->preferred_fmt(data) : nullptr;
}

const QdlDateConventions *ov_data_date_conv(const OvData *data)
{
    g_return_val_if_fail(IS_OV_DATA(data), nullptr);
    return class_of(data)->date_conv ? class_of(data)->date_conv(data) : nullptr;
}

std::string ov_data_as_str(const OvData *data)
{
    g_return_val_if_fail(IS_OV_DATA(data), std::string());
    return class_of(data)->as_str ? class_of(data)->as_str(data) : std::string();
}

bool ov_data_from_str(OvData *data, const char *text)
{
    g_return_val_if_fail(IS_OV_DATA(data), false);
    g_return_val_if_fail(text != nullptr, false);
    // False stands both for a class that cannot read texts and for a text that it refuses.
    return class_of(data)->from_str && class_of(data)->from_str(data, text);
}

void ov_data_emit_changed(OvData *data)
{
    g_return_if_fail(IS_OV_DATA(data));
    // The caches have to go before the signal, as a handler may read the data at once and would
    // get the old values.
    if (class_of(data)->emit_changed)
        class_of(data)->emit_changed(data);
    g_signal_emit(data, changed_signal, 0);
}

// ---- Single values

GType ov_data_scalar_get_type()
{
    static const GType type = object_class_derive<OvDataScalar, OvDataScalarClass>("OvDataScalar", ov_data_get_type(),
                                                                                   nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

double ov_data_scalar_get_value(OvDataScalar *data)
{
    g_return_val_if_fail(IS_OV_DATA_SCALAR(data), 0);
    // Unlike the optional slots of OvData, this one is called without a test: each concrete class
    // has to fill it.
    return class_of<OvDataScalarClass>(data)->get_value(data);
}

const char *ov_data_scalar_get_str(OvDataScalar *data)
{
    g_return_val_if_fail(IS_OV_DATA_SCALAR(data), nullptr);
    // The string stays with the data. For the constants below it is valid until their content
    // changes or they are freed.
    return class_of<OvDataScalarClass>(data)->get_str(data);
}

// ---- Vectors

GType ov_data_vector_get_type()
{
    static const GType type = object_class_register<OvDataVector, OvDataVectorFields, OvDataVectorClass>(
        "OvDataVector", ov_data_get_type(),
        [](OvDataVectorClass *klass) {
            klass->emit_changed = drop_caches<OV_DATA_CACHE_IS_VALID | OV_DATA_VECTOR_LEN_CACHED>;
        },
        nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

int ov_data_vector_get_len(OvDataVector *vec)
{
    g_return_val_if_fail(IS_OV_DATA_VECTOR(vec), 0);
    if (!(vec->flags & OV_DATA_VECTOR_LEN_CACHED))
        class_of<OvDataVectorClass>(vec)->load_len(vec);
    // load_len reports success through the flag alone. If it leaves the flag unset, the length
    // counts as 0 and a warning is logged.
    g_return_val_if_fail(vec->flags & OV_DATA_VECTOR_LEN_CACHED, 0);
    return vec->len;
}

static bool load_values(OvDataVector *vec)
{
    // The class is asked just once for as long as the flag stays set; emit_changed clears it.
    if (!(vec->flags & OV_DATA_CACHE_IS_VALID))
        class_of<OvDataVectorClass>(vec)->load_values(vec);
    g_return_val_if_fail(vec->flags & OV_DATA_CACHE_IS_VALID, false);
    return true;
}

const double *ov_data_vector_get_values(OvDataVector *vec)
{
    g_return_val_if_fail(IS_OV_DATA_VECTOR(vec), nullptr);
    return load_values(vec) ? vec->values : nullptr;
}

double ov_data_vector_get_value(OvDataVector *vec, unsigned i)
{
    g_return_val_if_fail(IS_OV_DATA_VECTOR(vec), ov_nan);
    // As long as nothing has loaded the whole vector, a single value is fetched by itself. The
    // class then has to check the index, since the test below is not reached.
    if (!(vec->flags & OV_DATA_CACHE_IS_VALID))
        return class_of<OvDataVectorClass>(vec)->get_value(vec, i);
    g_return_val_if_fail(int(i) < vec->len, ov_nan);
    return vec->values[i];
}

std::string ov_data_vector_get_str(OvDataVector *vec, unsigned i)
{
    g_return_val_if_fail(IS_OV_DATA_VECTOR(vec), std::string());
    // Compares with the length as last loaded and does not load it: call ov_data_vector_get_len
    // first.
    g_return_val_if_fail(int(i) < vec->len, std::string());
    return class_of<OvDataVectorClass>(vec)->get_str(vec, i).value_or("");
}

int ov_data_vector_get_place(OvDataVector *vec, int i)
{
    // Called for its effect: a load that is still due has to happen before `places` is read.
    ov_data_vector_get_len(vec);
    // Without a list, or beyond its end, an index is its own place. With places 2, 5 and 9, index
    // 1 gives 5 and index 7 gives 7. A negative index becomes a huge size_t, and so comes back
    // unchanged as well.
    return vec->places && size_t(i) < vec->places->size() ? (*vec->places)[size_t(i)] : i;
}

int ov_data_vector_find_place(OvDataVector *vec, int place)
{
    ov_data_vector_get_len(vec);
    if (!vec->places)
        return place;
    // The reverse of ov_data_vector_get_place. The search halves the list, so the places have to
    // ascend. With 2, 5 and 9, place 5 gives 1, while place 6 stops at the 9 and gives -1.
    const auto found = std::ranges::lower_bound(*vec->places, place);
    return found != vec->places->end() && *found == place ? int(found - vec->places->begin()) : -1;
}

void ov_data_vector_get_minmax(OvDataVector *vec, double *min, double *max)
{
    g_return_if_fail(IS_OV_DATA_VECTOR(vec));
    // On failure the results stay untouched, so a caller should give them a value beforehand.
    // Either pointer may be null.
    if (!load_values(vec))
        return;
    if (min)
        *min = vec->minimum;
    if (max)
        *max = vec->maximum;
}

// ---- Matrices

GType ov_data_matrix_get_type()
{
    static const GType type = object_class_register<OvDataMatrix, OvDataMatrixFields, OvDataMatrixClass>(
        "OvDataMatrix", ov_data_get_type(),
        [](OvDataMatrixClass *klass) {
            klass->emit_changed = drop_caches<OV_DATA_CACHE_IS_VALID | OV_DATA_MATRIX_SIZE_CACHED>;
        },
        nullptr, G_TYPE_FLAG_ABSTRACT);
    return type;
}

OvDataMatrixSize ov_data_matrix_get_size(OvDataMatrix *mat)
{
    g_return_val_if_fail(IS_OV_DATA_MATRIX(mat), OvDataMatrixSize());
    if (!(mat->flags & OV_DATA_MATRIX_SIZE_CACHED))
        class_of<OvDataMatrixClass>(mat)->load_size(mat);
    // As with vectors, the flag is the only sign that loading worked; without it the size is that
    // of a default OvDataMatrixSize.
    g_return_val_if_fail(mat->flags & OV_DATA_MATRIX_SIZE_CACHED, OvDataMatrixSize());
    return mat->size;
}

static bool load_values(OvDataMatrix *mat)
{
    if (!(mat->flags & OV_DATA_CACHE_IS_VALID))
        class_of<OvDataMatrixClass>(mat)->load_values(mat);
    g_return_val_if_fail(mat->flags & OV_DATA_CACHE_IS_VALID, false);
    return true;
}

static bool is_within(const OvDataMatrix *mat, unsigned i, unsigned j)
{
    // Uses the size as last loaded, so ov_data_matrix_get_size has to come first.
    return int(i) < mat->size.rows && int(j) < mat->size.columns;
}

const double *ov_data_matrix_get_values(OvDataMatrix *mat)
{
    g_return_val_if_fail(IS_OV_DATA_MATRIX(mat), nullptr);
    return load_values(mat) ? mat->values : nullptr;
}

double ov_data_matrix_get_value(OvDataMatrix *mat, unsigned i, unsigned j)
{
    g_return_val_if_fail(IS_OV_DATA_MATRIX(mat), ov_nan);
    if (!(mat->flags & OV_DATA_CACHE_IS_VALID))
        return class_of<OvDataMatrixClass>(mat)->get_value(mat, i, j);
    g_return_val_if_fail(is_within(mat, i, j), ov_nan);
    // The values lie row by row: with 3 columns, row 2 and column 1 are at 2 * 3 + 1 = 7. The cast
    // makes the product a size_t, so that a large matrix does not overflow it.
    return mat->values[size_t(i) * mat->size.columns + j];
}

std::string ov_data_matrix_get_str(OvDataMatrix *mat, unsigned i, unsigned j)
{
    g_return_val_if_fail(IS_OV_DATA_MATRIX(mat), std::string());
    g_return_val_if_fail(is_within(mat, i, j), std::string());
    return class_of<OvDataMatrixClass>(mat)->get_str(mat, i, j).value_or("");
}

void ov_data_matrix_get_minmax(OvDataMatrix *mat, double *min, double *max)
{
    g_return_if_fail(IS_OV_DATA_MATRIX(mat));
    // Leaves both results untouched when loading fails, as for vectors.
    if (!load_values(mat))
        return;
    if (min)
        *min = mat->minimum;
    if (max)
        *max = mat->maximum;
}

// ---- Constants

// With as many digits as lead back to the same number.
static std::string number_text(double val)
{
    // The longest double in this form takes 24 characters, such as -1.7976931348623157e+308.
    // to_chars writes no closing zero, hence the string is made from the two ends. It also ignores
    // the locale, as read_number does.
    char text[32];
    return {text, std::to_chars(text, std::end(text), val).ptr};
}

// The number in front of `text`, which then begins behind it.
static std::optional<double> read_number(const char **text)
{
    char *end;
    // strtod sets errno on a range error but does not clear it otherwise, so an older error would
    // look like one of this number.
    errno = 0;
    const double val = g_ascii_strtod(*text, &end);
    // Refuses a text without a number in front, and numbers too large or too small for a double.
    // `text` then stays where it was.
    if (end == *text || errno == ERANGE)
        return std::nullopt;
    *text = end;
    return val;
}

namespace
{
struct OvDataScalarValFields {
    double val = 0;
    // The form that get_str hands out, made when it is first asked for. Whatever changes `val` has
    // to reset it.
    std::optional<std::string> text;
};
struct OvDataScalarVal : OvDataScalar, OvDataScalarValFields {};
} // namespace

GType ov_data_scalar_val_get_type()
{
    static const GType type = object_class_register<OvDataScalarVal, OvDataScalarValFields, OvDataScalarClass>(
        "OvDataScalarVal", ov_data_scalar_get_type(), [](OvDataScalarClass *klass) {
            const static auto of = [](const OvData *data) { return static_cast<const OvDataScalarVal *>(data); };
            klass->dup = [](const OvData *data) { return ov_data_scalar_val_new(of(data)->val); };
            // NaN differs from NaN here, though ov_data_eq still finds an object equal to itself.
            klass->eq = [](const OvData *a, const OvData *b) { return of(a)->val == of(b)->val; };
            klass->as_str = [](const OvData *data) { return number_text(of(data)->val); };
            klass->from_str = [](OvData *data, const char *text) {
                const std::optional<double> val = read_number(&text);
                // The number has to be the whole text: "12" is taken, "12a" and "12 " are refused,
                // and the old value stays.
                if (!val || *text)
                    return false;
                static_cast<OvDataScalarVal *>(data)->val = *val;
                static_cast<OvDataScalarVal *>(data)->text.reset();
                return true;
            };
            klass->get_value = [](OvDataScalar *data) { return of(data)->val; };
            klass->get_str = [](OvDataScalar *data) {
                auto &text = static_cast<OvDataScalarVal *>(data)->text;
                if (!text)
                    text = number_text(of(data)->val);
                // Points into the cached text, which is why that is a member and not a local.
                return text->c_str();
            };
        });
    return type;
}

OvData *ov_data_scalar_val_new(double val)
{
    auto *data = static_cast<OvDataScalarVal *>(g_object_new(ov_data_scalar_val_get_type(), nullptr));
    data->val = val;
    return data;
}

namespace
{
struct OvDataScalarStrFields {
    std::string str;
};
struct OvDataScalarStr : OvDataScalar, OvDataScalarStrFields {};
} // namespace

GType ov_data_scalar_str_get_type()
{
    static const GType type = object_class_register<OvDataScalarStr, OvDataScalarStrFields, OvDataScalarClass>(
        "OvDataScalarStr", ov_data_scalar_get_type(), [](OvDataScalarClass *klass) {
            const static auto of = [](const OvData *data) { return static_cast<const OvDataScalarStr *>(data); };
            klass->dup = [](const OvData *data) { return ov_data_scalar_str_new(of(data)->str.c_str()); };
            klass->eq = [](const OvData *a, const OvData *b) { return of(a)->str == of(b)->str; };
            klass->as_str = [](const OvData *data) { return of(data)->str; };
            klass->from_str = [](OvData *data, const char *text) {
                static_cast<OvDataScalarStr *>(data)->str = std::string(text);
                return true;
            };
            // A text has no number, even if it reads like one: "12" gives NaN too.
            klass->get_value = [](OvDataScalar *) { return ov_nan; };
            klass->get_str = [](OvDataScalar *data) { return of(data)->str.c_str(); };
        });
    return type;
}

OvData *ov_data_scalar_str_new(const char *str)
{
    auto *data = static_cast<OvDataScalarStr *>(g_object_new(ov_data_scalar_str_get_type(), nullptr));
    data->str = str ? str : "";
    return data;
}

void ov_data_scalar_str_set_str(OvData *data, const char *str)
{
    g_return_if_fail(object_is_a(data, ov_data_scalar_str_get_type()));
    std::string &held = static_cast<OvDataScalarStr *>(data)->str;
    // Setting the same text again, with null taken as empty, emits no signal and so sets off no
    // redrawing.
    if (held == (str ? str : ""))
        return;
    held = std::string(str ? str : "");
    ov_data_emit_changed(data);
}

namespace
{
struct OvDataVectorValFields {
    // Borrowed from the caller of ov_data_vector_val_new, who has to keep the array for as long as
    // the data and its copies are in use.
    const double *val = nullptr;
    unsigned n = 0;
    std::vector<double> read; // what `val` points to when it came from a text
};
struct OvDataVectorVal : OvDataVector, OvDataVectorValFields {};
} // namespace

static void load_constant_values(OvDataVector *vec)
{
    auto *data = static_cast<OvDataVectorVal *>(vec);
    data->values = data->val;
    // The bounds start out reversed, so the first number replaces both. For 3, NaN and 1 they
    // become 1 and 3. With no numbers at all they stay reversed, and a minimum above the maximum
    // tells of that.
    data->minimum = DBL_MAX;
    data->maximum = -DBL_MAX;
    for (unsigned i = 0; i < data->n; ++i) { // NaN compares as neither
        if (data->val[i] < data->minimum)
            data->minimum = data->val[i];
        if (data->val[i] > data->maximum)
            data->maximum = data->val[i];
    }
    data->flags |= OV_DATA_CACHE_IS_VALID;
}

GType ov_data_vector_val_get_type()
{
    static const GType type = object_class_register<OvDataVectorVal, OvDataVectorValFields, OvDataVectorClass>(
        "OvDataVectorVal", ov_data_vector_get_type(), [](OvDataVectorClass *klass) {
            const static auto of = [](const OvData *data) { return static_cast<const OvDataVectorVal *>(data); };
            klass->dup = [](const OvData *src) {
                auto *copy = static_cast<OvDataVectorVal *>(ov_data_vector_val_new(of(src)->val, of(src)->n));
                // Numbers that came from a text belong to the source. The copy needs its own and
                // has to point to them, or it would be left dangling when the source goes.
                if (!of(src)->read.empty()) {
                    copy->read = of(src)->read;
                    copy->val = copy->read.data();
                }
                return static_cast<OvData *>(copy);
            };
            klass->eq = [](const OvData *a, const OvData *b) {
                // Compares the arrays by address, not by content: two vectors that read the same
                // numbers from a text differ, as each holds its own.
                return of(a)->val == of(b)->val && of(a)->n == of(b)->n;
            };
            klass->as_str = [](const OvData *data) {
                std::string text;
                for (unsigned i = 0; i < of(data)->n; ++i)
                    text += (i ? " " : "") + number_text(of(data)->val[i]);
                return text;
            };
            klass->from_str = [](OvData *base, const char *text) {
                std::vector<double> read;
                while (*text) {
                    const std::optional<double> val = read_number(&text);
                    // A number ends at a space or at the end of the text, and strtod skips the
                    // space in front of the next one. "1 2.5" gives two numbers; "1,2" is refused,
                    // and so is "1 ", where no number follows the space.
                    if (!val || (*text && *text != ' '))
                        return false;
                    read.push_back(*val);
                }
                auto *data = static_cast<OvDataVectorVal *>(base);
                // Nothing is replaced until the whole text has been read, so a refused one leaves
                // the data as it was.
                data->read = std::move(read);
                data->val = data->read.data();
                data->n = unsigned(data->read.size());
                // Calls the class's function and not ov_data_emit_changed: the cached length and
                // values are dropped, but no signal goes out. Telling others is left to the
                // caller.
                class_of(data)->emit_changed(data);
                return true;
            };
            klass->load_len = [](OvDataVector *vec) {
                vec->len = int(of(vec)->n);
                vec->flags |= OV_DATA_VECTOR_LEN_CACHED;
            };
            klass->load_values = load_constant_values;
            klass->get_value = [](OvDataVector *vec, unsigned i) {
                // Needed here, because ov_data_vector_get_value passes the index on unchecked
                // while the values are not loaded.
                g_return_val_if_fail(i < of(vec)->n, ov_nan);
                return of(vec)->val[i];
            };
            klass->get_str = [](OvDataVector *vec, unsigned i) -> std::optional<std::string> {
                g_return_val_if_fail(i < of(vec)->n, std::nullopt);
                // Six significant digits, whereas as_str keeps them all: 1234567 gives 1.23457e+06
                // here and 1234567 there.
                return text_printf("%g", of(vec)->val[i]);
            };
        });
    return type;
}

OvData *ov_data_vector_val_new(const double *val, unsigned n)
{
    auto *data = static_cast<OvDataVectorVal *>(g_object_new(ov_data_vector_val_get_type(), nullptr));
    data->val = val;
    data->n = n;
    return data;
}

namespace
{
struct OvDataVectorStrFields {
    // Borrowed like the numbers above, both the array and the texts that it points to, unless they
    // were read from a text.
    const char *const *str = nullptr;
    unsigned n = 0;
    // Applied when get_str reads an element; as_str writes the text untranslated. It may be empty.
    std::function<std::string(const char *)> translate;
    std::vector<std::string> read; // these two: what `str` points to when it came from a text
    std::vector<const char *> read_pointers;
};
struct OvDataVectorStr : OvDataVector, OvDataVectorStrFields {};
} // namespace

static void hold_texts(OvDataVectorStr *data, std::vector<std::string> read)
{
    data->read = std::move(read);
    data->read_pointers.clear();
    // The pointers are taken once the strings are in their final place. Adding to `read` later
    // could move them and leave the pointers dangling, so the two are replaced together, here.
    for (const std::string &text : data->read)
        data->read_pointers.push_back(text.c_str());
    data->str = data->read_pointers.data();
    data->n = unsigned(data->read.size());
}

GType ov_data_vector_str_get_type()
{
    static const GType type = object_class_register<OvDataVectorStr, OvDataVectorStrFields, OvDataVectorClass>(
        "OvDataVectorStr", ov_data_vector_get_type(), [](OvDataVectorClass *klass) {
            const static auto of = [](const OvData *data) { return static_cast<const OvDataVectorStr *>(data); };
            klass->dup = [](const OvData *src) {
                auto *copy = static_cast<OvDataVectorStr *>(ov_data_vector_str_new(of(src)->str, of(src)->n));
                // hold_texts gets a copy of the strings and points to that, so the new data does
                // not depend on the source.
                if (!of(src)->read.empty())
                    hold_texts(copy, of(src)->read);
                return static_cast<OvData *>(copy);
            };
            klass->eq = [](const OvData *a, const OvData *b) {
                // By address again, as for numbers.
                return of(a)->str == of(b)->str && of(a)->n == of(b)->n;
            };
            klass->as_str = [](const OvData *data) {
                std::string text;
                for (unsigned i = 0; i < of(data)->n; ++i) {
                    text += i ? " " : "";
                    qdl_strescape(text, of(data)->str[i]);
                }
                return text;
            };
            klass->from_str = [](OvData *data, const char *text) {
                std::vector<std::string> read;
                while (*text) {
                    read.emplace_back();
                    // Each text has to open with a quote. The call fills the element just added
                    // and returns where to go on, or null for a text that it cannot read, which
                    // refuses the whole.
                    text = *text == '"' ? qdl_strunescape(read.back(), text) : nullptr;
                    if (!text)
                        return false;
                    // Skips the spaces behind a text, so that, unlike with numbers, some may stand
                    // at the end.
                    text += strspn(text, " ");
                }
                hold_texts(static_cast<OvDataVectorStr *>(data), std::move(read));
                // As for numbers, drops the caches without a signal.
                class_of(data)->emit_changed(data);
                return true;
            };
            klass->load_len = [](OvDataVector *vec) {
                vec->len = int(of(vec)->n);
                vec->flags |= OV_DATA_VECTOR_LEN_CACHED;
            };
            // The flag stays unset, so asking for the values gives null, and a single value comes
            // from get_value, as NaN.
            klass->load_values = [](OvDataVector *) {}; // there are none
            klass->get_value = [](OvDataVector *, unsigned) { return ov_nan; };
            klass->get_str = [](OvDataVector *vec, unsigned i) -> std::optional<std::string> {
                g_return_val_if_fail(i < of(vec)->n, std::nullopt);
                const char *text = of(vec)->str[i];
                return of(vec)->translate ? of(vec)->translate(text) : text;
            };
        });
    return type;
}

OvData *ov_data_vector_str_new(const char *const *str, unsigned n)
{
    auto *data = static_cast<OvDataVectorStr *>(g_object_new(ov_data_vector_str_get_type(), nullptr));
    data->str = str;
    data->n = n;
    return data;
}

void ov_data_vector_str_set_translate_func(OvData *vec, std::function<std::string(const char *)> func)
{
    g_return_if_fail(object_is_a(vec, ov_data_vector_str_get_type()));
    // Emits no change, so whatever has read the texts before keeps the old ones until it asks
    // again.
    static_cast<OvDataVectorStr *>(vec)->translate = std::move(func);
}

void ov_data_vector_str_set_translation_domain(OvData *vec, const char *domain)
{
    ov_data_vector_str_set_translate_func(vec,
                                          [domain = domain ? std::string(domain) : GETTEXT_PACKAGE](const char *text) {
                                              // An empty text is not looked up, as gettext answers
                                              // it with the header of the catalogue.
                                              return std::string(*text ? g_dgettext(domain.c_str(), text) : "");
                                          });
}
