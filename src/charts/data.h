// Where a chart's numbers and texts come from: single values, vectors and matrices, each with a text form, by which files
// hold it, and a "changed" signal. Cells provide them from above; here are constants.
//
// Vectors and matrices load their values once and keep them until "changed". Whoever draws reads the whole array.

#pragma once

#include "base/flags.h"
#include "base/object.h"
#include "charts/number_format.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

enum OvDataFlags : unsigned {
    OV_DATA_CACHE_IS_VALID = 1, // values, minimum and maximum
    OV_DATA_VECTOR_LEN_CACHED = 4,
    OV_DATA_MATRIX_SIZE_CACHED = 4
};
FLAG_OPERATORS(OvDataFlags)

struct OvDataFields {
    OvDataFlags flags = {};
};
struct OvData : GObject, OvDataFields {};
struct OvDataClass : GObjectClass {
    OvData *(*dup)(const OvData *data);                         // the base's goes through the text
    bool (*eq)(const OvData *a, const OvData *b);               // of one class
    OvFormat *(*preferred_fmt)(const OvData *data);             // borrowed; null when it has none
    const QdlDateConventions *(*date_conv)(const OvData *data); // how its numbers mean days; null: no matter
    std::string (*as_str)(const OvData *data);
    bool (*from_str)(OvData *data, const char *text); // false: it stays as it was
    void (*emit_changed)(OvData *data);               // drops what is cached
    void (*changed)(OvData *data);                    // of the signal
};

struct OvDataScalar : OvData {};
struct OvDataScalarClass : OvDataClass {
    double (*get_value)(OvDataScalar *data);
    const char *(*get_str)(OvDataScalar *data); // belongs to the data; may be null
};

struct OvDataVectorFields {
    int len = 0;
    const double *values = nullptr; // owned by the derived class
    double minimum = 0, maximum = 0;
    std::optional<std::vector<int>> places; // of its elements at their source, ascending, where others are left out
};
struct OvDataVector : OvData, OvDataVectorFields {};
struct OvDataVectorClass : OvDataClass {
    void (*load_len)(OvDataVector *vec);    // sets `len`, `places` and the flag
    void (*load_values)(OvDataVector *vec); // sets the others and their flag
    double (*get_value)(OvDataVector *vec, unsigned i);
    std::optional<std::string> (*get_str)(OvDataVector *vec, unsigned i);
};

struct OvDataMatrixSize {
    int rows = 0, columns = 0;
};
struct OvDataMatrixFields {
    OvDataMatrixSize size;
    const double *values = nullptr; // row by row, owned by the derived class
    double minimum = 0, maximum = 0;
};
struct OvDataMatrix : OvData, OvDataMatrixFields {};
struct OvDataMatrixClass : OvDataClass {
    void (*load_size)(OvDataMatrix *mat);
    void (*load_values)(OvDataMatrix *mat);
    double (*get_value)(OvDataMatrix *mat, unsigned i, unsigned j);
    std::optional<std::string> (*get_str)(OvDataMatrix *mat, unsigned i, unsigned j);
};

G_BEGIN_DECLS

GType ov_data_get_type(); // these four are abstract
GType ov_data_scalar_get_type();
GType ov_data_vector_get_type();
GType ov_data_matrix_get_type();
inline bool IS_OV_DATA(const void *object)
{
    return object_is_a(object, ov_data_get_type());
}
inline bool IS_OV_DATA_SCALAR(const void *object)
{
    return object_is_a(object, ov_data_scalar_get_type());
}
inline bool IS_OV_DATA_VECTOR(const void *object)
{
    return object_is_a(object, ov_data_vector_get_type());
}
inline bool IS_OV_DATA_MATRIX(const void *object)
{
    return object_is_a(object, ov_data_matrix_get_type());
}

OvData *ov_data_dup(const OvData *data);                         // the caller owns it; null for null
bool ov_data_eq(const OvData *a, const OvData *b);               // the same source
OvFormat *ov_data_preferred_fmt(const OvData *data);             // borrowed, or null
const QdlDateConventions *ov_data_date_conv(const OvData *data); // or null
std::string ov_data_as_str(const OvData *data);
bool ov_data_from_str(OvData *data, const char *text);
void ov_data_emit_changed(OvData *data);

double ov_data_scalar_get_value(OvDataScalar *data);
const char *ov_data_scalar_get_str(OvDataScalar *data); // valid until the data changes; may be null

int ov_data_vector_get_len(OvDataVector *vec);
const double *ov_data_vector_get_values(OvDataVector *vec);     // valid until "changed"; null when there are no numbers
double ov_data_vector_get_value(OvDataVector *vec, unsigned i); // NaN beyond its end
std::string ov_data_vector_get_str(OvDataVector *vec, unsigned i);
int ov_data_vector_get_place(OvDataVector *vec, int i);      // at its source, of which a part may be left out
int ov_data_vector_find_place(OvDataVector *vec, int place); // which element stands there; -1 when it is left out
void ov_data_vector_get_minmax(OvDataVector *vec, double *min, double *max); // each may be null

OvDataMatrixSize ov_data_matrix_get_size(OvDataMatrix *mat);
const double *ov_data_matrix_get_values(OvDataMatrix *mat);
double ov_data_matrix_get_value(OvDataMatrix *mat, unsigned i, unsigned j); // row, column
std::string ov_data_matrix_get_str(OvDataMatrix *mat, unsigned i, unsigned j);
void ov_data_matrix_get_minmax(OvDataMatrix *mat, double *min, double *max);

// ---- Constants. The caller owns them. Arrays are not copied: whoever changes one calls ov_data_emit_changed.

GType ov_data_scalar_val_get_type();
GType ov_data_scalar_str_get_type();
GType ov_data_vector_val_get_type();
GType ov_data_vector_str_get_type();
OvData *ov_data_scalar_val_new(double val);
OvData *ov_data_scalar_str_new(const char *str);
void ov_data_scalar_str_set_str(OvData *data, const char *str);
OvData *ov_data_vector_val_new(const double *val, unsigned n);
OvData *ov_data_vector_str_new(const char *const *str, unsigned n);
// How its texts are shown.
void ov_data_vector_str_set_translate_func(OvData *vec, std::function<std::string(const char *)> func);
void ov_data_vector_str_set_translation_domain(OvData *vec, const char *domain);

G_END_DECLS
