/*
 * Checks how errors and warnings are gathered into trees, passed through command contexts and
 * shown, and how progress is scaled and thinned out. The error trees are tested by themselves
 * first, then the contexts that receive them. The last tests put an IO context in front of a
 * recording context: errors collect in the first until they are displayed, while progress reaches
 * the second as soon as it is due. What the recording context has stored is then compared with the
 * expected texts and numbers.
 */
#include "core/file/file_format.h"
#include "core/io/io_context.h"
#include "support/recording_context.h"
#include "support/test_book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

// Makes a node that has no message of its own and holds two details. The list takes over both
// errors, so the caller owns just the returned node.
static OwnedError container(const char *first, const char *second)
{
    std::vector<OwnedError> errors;
    errors.push_back(error_info_new_str(first));
    errors.push_back(error_info_new_str(second));
    return error_info_new_from_error_list(std::move(errors));
}

TEST(ErrorInfo, NodeWithoutMessageDissolvesIntoItsDetails)
{
    OwnedError error = error_info_new_str_with_details("top", error_info_new_str("a"));
    // The container is not kept as a level of its own: "b" and "c" become direct details of "top",
    // next to "a". The null added afterwards leaves the tree as it is.
    error_info_add_details(error.get(), container("b", "c"));
    error_info_add_details(error.get(), nullptr);
    std::vector<OwnedError> more;
    more.push_back(error_info_new_str("d"));
    more.push_back(container("e", "f"));
    error_info_add_details_list(error.get(), std::move(more));
    EXPECT_EQ(error_text(error.get()), "top (a, b, c, d, e, f)");
    // An empty list gives no error at all instead of an empty node.
    EXPECT_EQ(error_info_new_from_error_list({}), nullptr);
}

TEST(ErrorInfo, IsPrintedAsATree)
{
    OwnedError error = container("one", "two");
    // The root has no message and prints no line, so its details start at the margin and this one,
    // a level deeper, is indented by two spaces. The letter in front follows the severity of each
    // node.
    error_info_add_details(error->details[0].get(), error_info_new_printf("%d%%", 5));
    error->details[1]->severity = QDL_WARNING;
    testing::internal::CaptureStderr();
    error_info_print(error.get());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "E one\n  E 5%\nW two\n");
}

TEST(CmdContext, SaysWhatKindOfErrorItIs)
{
    const Ref context = recording_context_new();
    QdlCmdContext *cc = QDL_CMD_CONTEXT(context.get());
    qdl_cmd_context_error_invalid(cc, "Sheet name", "");
    EXPECT_EQ(context->last_domain, qdl_error_invalid());
    // Without a range the message names none and the code is 0; with one the code is 1.
    qdl_cmd_context_error_splits_array(cc, nullptr);
    EXPECT_EQ(context->last_domain, qdl_error_array());
    EXPECT_EQ(context->last_code, 0);
    // Positions are column and row counted from 0, so {1, 2} is B3.
    const Range array = {{0, 0}, {1, 2}};
    qdl_cmd_context_error_splits_array(cc, &array);
    EXPECT_EQ(context->last_code, 1);
    // The percent sign has to arrive unchanged, which shows that the text is not used as a format.
    qdl_cmd_context_error_import(cc, "100%s");
    EXPECT_EQ(context->last_domain, qdl_error_import());
    EXPECT_THAT(context->errors,
                ElementsAre("Invalid Sheet name : ''", "Would split an array", "Would split array A1:B3", "100%s"));
    cmd_context_progress_message_set(cc, nullptr);
    EXPECT_THAT(context->messages, ElementsAre(" "));
}

TEST(CmdContext, OfStandardErrorRemembersThatThereWasOne)
{
    const Ref context(cmd_context_stderr_new());
    QdlCmdContext *cc = QDL_CMD_CONTEXT(context.get());
    // Neither progress nor the question for a password counts as an error, so the status is still
    // 0 afterwards.
    cmd_context_progress_set(cc, 0.5);
    EXPECT_EQ(qdl_cmd_context_get_password(cc, "x"), nullptr);
    EXPECT_EQ(cmd_context_stderr_get_status(context.get()), 0);
    testing::internal::CaptureStderr();
    qdl_cmd_context_error_system(cc, "no disk");
    EXPECT_EQ(cmd_context_stderr_get_status(context.get()), -1);
    // Back to 0, so that the next -1 can only come from the second error.
    cmd_context_stderr_set_status(context.get(), 0);
    qdl_cmd_context_error_info(cc, error_info_new_str("no file").get());
    EXPECT_EQ(cmd_context_stderr_get_status(context.get()), -1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: no disk\nE no file\n");
}

namespace
{
// The order of the members matters: the IO context is built on the recording one, and the plain
// pointer is taken from the IO context. That pointer is valid only while the reference is held.
struct IOContextTest : testing::Test {
    Ref<RecordingContext> shown = recording_context_new();
    Ref<IOContext> context{quadrel_io_context_new(QDL_CMD_CONTEXT(shown.get()))};
    IOContext *ioc = context.get();
};
} // namespace

TEST_F(IOContextTest, NoErrorIsLostOrTakenForAWarning)
{
    // Each letter is one report, and its text is the letter with its place: "uwe" reports an
    // unknown error, then w2, then e3. The later e3 takes the place of the unknown error and keeps
    // w2 as a detail. A second plain error does not replace the first, but a pushed one goes on
    // top of it.
    struct {
        const char *what; // w: a warning, e: an error, p: an error pushed on top, u: one without a text
        const char *shown;
        bool error, warning;
    } const cases[] = {
        {"", "", false, false},
        {"u", "", true, false},
        {"www", "(w1, w2, w3)", false, true},
        {"wwe", "e3 (w1, w2)", true, true},
        {"ew", "e1 (w2)", true, true},
        {"ee", "e1", true, false},
        {"ep", "p2 (e1)", true, false},
        {"uwe", "e3 (w2)", true, true},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        for (int i = 0; c.what[i]; ++i) {
            const std::string text = c.what[i] + std::to_string(i + 1);
            switch (c.what[i]) {
            case 'w':
                qdl_io_warning(ioc, "%s", text.c_str());
                break;
            case 'e':
                qdl_cmd_context_error_import(QDL_CMD_CONTEXT(ioc), text.c_str());
                break;
            case 'p':
                quadrel_io_error_push(ioc, error_info_new_str(text.c_str()));
                break;
            default:
                quadrel_io_error_unknown(ioc);
            }
        }
        EXPECT_EQ(quadrel_io_error_occurred(ioc), c.error);
        EXPECT_EQ(quadrel_io_warning_occurred(ioc), c.warning);
        // Errors shown for the previous case would otherwise be read as the first one of this
        // case.
        shown->errors.clear();
        quadrel_io_error_display(ioc);
        EXPECT_EQ(shown->errors.empty() ? "" : shown->errors[0], c.shown);
        // All cases share one IO context, so its errors and warnings must be gone before the next
        // case starts.
        quadrel_io_error_clear(ioc);
    }
}

TEST_F(IOContextTest, RangesNestInTheBar)
{
    io_progress_range_push(ioc, 0, 0.5);
    // The inner range is a part of the outer one: the second half of 0 to 0.5 is 0.25 to 0.5, and
    // 0.4 of the way through it is 0.35.
    io_progress_range_push(ioc, 0.5, 1);
    io_progress_update(ioc, 0.4);
    io_progress_range_pop(ioc);
    // Makes the last report look long past, so the next update is not held back. With one range
    // left, 0.9 becomes 0.45.
    ioc->last_time = 0;
    io_progress_update(ioc, 0.9);
    io_progress_range_pop(ioc);
    io_progress_update(ioc, 0.6); // too soon after the last one
    io_progress_update(ioc, 0.99);
    io_progress_update(ioc, 0.995); // near the end it is shown at once
    io_progress_update(ioc, 0.996);
    // Five updates follow the first one, but only two of them are shown: 0.6, 0.99 and 0.996 leave
    // no entry.
    EXPECT_THAT(shown->progress, testing::Pointwise(testing::FloatNear(1e-6), {0.35f, 0.45f, 0.995f}));
    shown->progress.clear();

    ioc->last_time = 0;
    io_progress_update(ioc, 0); // the next file
    io_progress_update(ioc, 0.2);
    EXPECT_THAT(shown->progress, ElementsAre(0.2f));
    // Gives up the reference to the IO context, which empties the bar and its message. The plain
    // pointer must not be used after this.
    context = {};
    EXPECT_EQ(shown->progress.back(), 0);
    EXPECT_EQ(shown->messages.back(), " ");
}

TEST_F(IOContextTest, HelpersReportInSteps)
{
    // How much is done at each report: the bar's last place follows from it.
    const auto reports = [&](auto update) {
        std::vector<int> at;
        for (int done = 1; done <= 100; ++done) {
            // A report is recognised by the change of the helper's last place, so the list holds
            // the amounts done at which the bar was moved.
            const int before = ioc->helper.last;
            update(done);
            if (ioc->helper.last != before)
                at.push_back(done);
        }
        return at;
    };
    // With 100 in all and steps of 20, reports come 20 apart at first, and from 80 on at every
    // unit.
    std::vector<int> expected = {1, 21, 41, 61};
    for (int done = 80; done <= 100; ++done)
        expected.push_back(done);
    // This helper counts by itself and is told how much was added, while the next one is told how
    // much is done in all. Both have to report at the same places.
    count_io_progress_set(ioc, 100, 20);
    EXPECT_EQ(reports([&](int) { count_io_progress_update(ioc, 1); }), expected);
    value_io_progress_set(ioc, 100, 20);
    EXPECT_EQ(reports([&](int done) { value_io_progress_update(ioc, done); }), expected);

    // A hundred lines with one number each make a hundred cells, the total for the workbook's
    // helper.
    std::string cells = "1";
    for (int row = 1; row < 100; ++row)
        cells += "\n1";
    const TestBook book(cells.c_str());
    workbook_io_progress_set(ioc, book.wb, 20);
    EXPECT_THAT(reports([&](int) { workbook_io_progress_update(ioc, 1); }), ElementsAre(1, 21, 41, 61, 81));

    // Even with a total of 0 the bar receives a usable number, here 1.
    value_io_progress_set(ioc, 0, 0);
    value_io_progress_update(ioc, 1);
    EXPECT_EQ(shown->progress.back(), 1);
}
