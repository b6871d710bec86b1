/*
 * Tries the owners of GObject references, signal handlers and timers, and a property bound to a
 * plain field. A small object type with one width serves as the subject. New brushes come with a
 * floating reference, which the owner sinks, so leaving a block or clearing the owner lets the
 * object go. A counter in dispose shows when that happens.
 */
#include "base/object.h"
#include "base/own.h"
#include "base/property.h"
#include "support/main_loop.h"

#include <gtest/gtest.h>

namespace
{
struct BrushFields {
    float width = 1;
};
// The GObject part has to be the first base, since GObject treats a pointer to the instance as a
// pointer to its parent.
struct Brush : GInitiallyUnowned, BrushFields {};
struct BrushClass : GInitiallyUnownedClass {};
} // namespace

// Shared by all brushes of the program, so a test that reads it sets it to 0 first.
static int disposed;

static Brush *brush_new()
{
    // Static, because a type name can be registered only once; later calls reuse the type.
    static const GType type =
        object_class_register<Brush, BrushFields, BrushClass>("Brush", G_TYPE_INITIALLY_UNOWNED, [](BrushClass *klass) {
            object_class_properties<Brush>(klass,
                                           {Property<Brush>::field<&BrushFields::width>(property_double("width"))});
            G_OBJECT_CLASS(klass)->dispose = [](GObject *object) {
                ++disposed;
                object_parent_class<Brush, GObjectClass>()->dispose(object);
            };
        });
    return static_cast<Brush *>(g_object_new(type, nullptr));
}

static void count(GObject *, GParamSpec *, int *changes)
{
    ++*changes;
}

// Weak pointers add no reference: with one owner and two of them the count is 1. Once the block
// ends, the outer one reads as empty.
TEST(Owners, TakeTheFirstReferenceOfWhatIsNewAndGiveItBack)
{
    disposed = 0;
    Weak<Brush> weak;
    {
        const Ref<Brush> brush = Ref<Brush>::sink(brush_new());
        weak = brush.get();
        const Weak<Brush> copy = weak;
        EXPECT_EQ(brush->ref_count, 1u);
        EXPECT_EQ(copy.get(), brush.get());
    }
    EXPECT_EQ(disposed, 1);
    EXPECT_FALSE(weak);
}

// The first change reaches both handlers, making 2. The short-lived one ends with its block, while
// the moved one lives on in its new record, so the second change makes 3.
TEST(Owners, HandlersEndWithTheirRecordOrWithTheObject)
{
    int changes = 0;
    Ref<Brush> brush = Ref<Brush>::sink(brush_new());
    Connection kept;
    {
        Connection moved(brush.get(), "notify::width", G_CALLBACK(count), &changes);
        const Connection short_lived(brush.get(), "notify::width", G_CALLBACK(count), &changes);
        kept = std::move(moved);
        g_object_set(brush.get(), "width", 7.5, nullptr);
        EXPECT_EQ(changes, 2);
    }
    g_object_set(brush.get(), "width", 2.5, nullptr);
    EXPECT_EQ(changes, 3);
    brush = {};
    kept.disconnect(); // of an object that is gone
}

// The first timer ends before the main loop runs and must not be called, or the count would be 2.
// The second removes itself, and its record notices.
TEST(Owners, TimersAreCalledUntilTheirRecordEnds)
{
    int calls = 0;
    const auto once = [](void *data) -> gboolean { return ++*static_cast<int *>(data), G_SOURCE_REMOVE; };
    {
        Timer forgotten(0, once, &calls);
    }
    Timer timer = Timer::idle(once, &calls);
    EXPECT_TRUE(timer);
    run_pending();
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(timer);
}

TEST(Properties, KeepTheFractionsOfEveryField)
{
    const Ref<Brush> brush = Ref<Brush>::sink(brush_new());
    // The field is a float but the property a double, so a double must be passed here; 7.5 is
    // exact in both.
    double width = 0;
    g_object_set(brush.get(), "width", 7.5, nullptr);
    g_object_get(brush.get(), "width", &width, nullptr);
    EXPECT_EQ(brush->width, 7.5f);
    EXPECT_EQ(width, 7.5);
}
