/*
 * Starts programs and works out which command a window belongs to. tvl_launch_program puts the
 * command into the new process's environment and notes a pending start; when a window appears, its
 * command is read back from there, or else from its command line, and matching starts are struck
 * off. That needs tvl_launch_monitor_display to have been called; without it a start ends only by
 * its time limit. Commands are compared word by word, so both sides should have been through
 * tvl_launch_command, which settles the program's path.
 */
#include "panel/tvl/launch.h"

#include "base/own.h"
#include "base/text.h"
#include "panel/tvl/popups.h"

#include <gio/gio.h>
#include <glib/gi18n.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <string_view>
#include <unistd.h>

// In microseconds, the unit of g_get_monotonic_time.
static constexpr gint64 longest_start = 15 * G_USEC_PER_SEC;

namespace
{
struct PendingStart {
    Command program;
    gint64 since;
};
} // namespace

static std::vector<PendingStart> pending_starts;

// "/usr/bin/edit a.txt" is a run of "/usr/bin/edit", but "/usr/bin/edit --new" is not, since a
// further option may make it something else. An empty command matches nothing; otherwise it would
// match whatever runs.
bool tvl_launch_is_run_of(const Command &running, const Command &command)
{
    return !command.empty() && running.size() >= command.size() &&
           std::equal(command.begin(), command.end(), running.begin()) &&
           std::none_of(running.begin() + command.size(), running.end(),
                        [](const std::string &word) { return word.starts_with('-'); });
}

// With its full path a program is recognised whichever way it was called.
Command tvl_launch_command(Command words)
{
    // A program that isn't found keeps the word it was given.
    if (!words.empty())
        if (const OwnedText path{g_find_program_in_path(words[0].c_str())})
            words[0] = path.get();
    return words;
}

// "%f" and its like stand for files, of which there are none here; "%%" is a percent sign.
static std::string without_field_codes(const char *word)
{
    // "--name=%c" becomes "--name=", "100%%" becomes "100%", and "%f" becomes empty. A single "%"
    // at the end has to leave the loop at once, or the next step would run past the end of the
    // word.
    std::string text;
    for (; *word; word++)
        if (*word != '%')
            text += *word;
        else if (*++word == '%')
            text += '%';
        else if (!*word)
            break;
    return text;
}

Command tvl_launch_command(const char *exec)
{
    int count = 0;
    char **words = nullptr;
    // Unbalanced quotes or a text without words give an empty command.
    if (!g_shell_parse_argv(exec, &count, &words, nullptr))
        return {};
    const Owned<char *, g_strfreev> owned(words);
    Command command;
    for (char **word = words; *word; word++) {
        // A word that was nothing but a field code is dropped, while an argument that was written
        // as empty quotes stays.
        std::string text = without_field_codes(*word);
        if (!text.empty() || !**word)
            command.push_back(std::move(text));
    }
    return tvl_launch_command(std::move(command));
}

// What this panel starts carries its command in its environment, behind the id of its process. Its windows are then
// known whatever scripts it went through, and also after the panel has started over. What the program starts in turn
// inherits the text, but has another id.
static constexpr std::string_view mark = "TVL_STARTED=";
// Enough for the largest 32-bit process id, 2147483647.
static constexpr int id_digits = 10;
// A control character, because the words themselves may hold spaces.
static constexpr char between_words = '\x1f';

// The zeros hold the place for the process id, which isn't known until the new process exists.
static std::string marked(const Command &command)
{
    std::string text = std::string(mark) + std::string(id_digits, '0');
    for (const std::string &word : command)
        text += between_words + word;
    return text;
}

// Runs in the new process, just before the program does.
static void write_process_id(void *data)
{
    // Between fork and exec it is not safe to allocate memory, so the digits are written in place.
    // The parent's text keeps its zeros. Process 4321 gives "0000004321".
    char *digits = static_cast<char *>(data);
    int id = getpid();
    for (int i = id_digits - 1; i >= 0; i--, id /= 10)
        digits[i] = '0' + id % 10;
}

static std::vector<std::string> split(std::string_view text, char separator)
{
    std::vector<std::string> parts;
    // A separator at the end starts no further part: "a\0b\0" gives "a" and "b". When none is
    // found, `end` is the largest size_t, and the minimum makes the step take exactly the rest.
    for (size_t end; !text.empty(); text.remove_prefix(std::min(end, text.size() - 1) + 1)) {
        end = text.find(separator);
        parts.emplace_back(text.substr(0, end));
    }
    return parts;
}

// The texts in one of the files that the system keeps about a process.
static std::vector<std::string> process_texts(gulong process, const char *file)
{
    const std::string path = "/proc/" + std::to_string(process) + "/" + file;
    char *text = nullptr;
    gsize length = 0;
    if (!g_file_get_contents(path.c_str(), &text, &length, nullptr))
        return {};
    const OwnedText owned(text);
    // The length is passed along because the text has zero bytes inside.
    return split({text, length}, '\0');
}

static Command started_here(gulong process)
{
    for (const std::string &variable : process_texts(process, "environ")) {
        if (!variable.starts_with(mark))
            continue;
        Command words = split(variable.substr(mark.size()), between_words);
        // Another id means that the mark was inherited from a program started here, so the caller
        // has to go by the command line. Base 10 is given because the leading zeros would
        // otherwise suggest octal.
        if (words.empty() || g_ascii_strtoull(words[0].c_str(), nullptr, 10) != process)
            return {};
        words.erase(words.begin());
        return words;
    }
    return {};
}

static bool is_script(const std::string &path)
{
    // A relative path would be looked up from this process's folder and not from the program's, so
    // it is not tried.
    char start[2] = {};
    return path.starts_with('/') && std::ifstream(path).read(start, 2) && memcmp(start, "#!", 2) == 0;
}

Command tvl_launch_get_binary_for_window(gulong window)
{
    // The property names the process. Without it, the command that the window itself states is
    // what remains.
    const gulong process = tvl_get_window_property(window, "_NET_WM_PID");
    if (!process)
        return tvl_launch_command(tvl_get_wm_command(window));
    if (Command command = started_here(process); !command.empty())
        return command;

    Command command = process_texts(process, "cmdline");
    // A script runs as its interpreter, with at most one option, and then its own path.
    for (size_t i = 1; i < command.size() && i <= 2; i++)
        if (is_script(command[i])) {
            // "/usr/bin/python3 -u /usr/bin/tool a" has its script at index 2, so two words go and
            // "/usr/bin/tool a" is left.
            command.erase(command.begin(), command.begin() + i);
            break;
        }
    return tvl_launch_command(std::move(command));
}

gulong tvl_launch_get_window_for_binary(const Command &program)
{
    for (gulong window : tvl_get_client_windows())
        if (tvl_launch_is_run_of(tvl_launch_get_binary_for_window(window), program))
            return window;
    return 0;
}

static void window_added(TvlWindowList *, gulong window, void *)
{
    // Saves reading the process files for each new window while no start is awaited.
    if (pending_starts.empty())
        return;
    const Command program = tvl_launch_get_binary_for_window(window);
    std::erase_if(pending_starts,
                  [&](const PendingStart &start) { return tvl_launch_is_run_of(program, start.program); });
}

void tvl_launch_monitor_display(TvlWindowList *windows)
{
    g_signal_connect(windows, "window-added", G_CALLBACK(window_added), nullptr);
}

bool tvl_launch_startup_is_pending(const Command &program)
{
    const gint64 now = g_get_monotonic_time();
    // Expired starts are cleared here, when somebody asks; there is no timer for them.
    std::erase_if(pending_starts, [&](const PendingStart &start) { return now - start.since > longest_start; });
    return std::ranges::any_of(pending_starts, [&](const PendingStart &start) { return start.program == program; });
}

void tvl_launch_program(const Command &program)
{
    // The program must have at least one word. These pointers lead into its strings, and the list
    // ends in null as exec expects.
    std::vector<char *> arguments;
    for (const std::string &word : program)
        arguments.push_back(const_cast<char *>(word.c_str()));
    arguments.push_back(nullptr);

    // A copy, so that this process's own environment stays as it is.
    Owned<char *, g_strfreev> environment(g_get_environ());
    const Ref context(gdk_display_get_app_launch_context(gdk_display_get_default()));
    gdk_app_launch_context_set_timestamp(context.get(), gtk_get_current_event_time());
    // The next call parses a command line, and quoting keeps a path with spaces in one word.
    const OwnedText quoted(g_shell_quote(program[0].c_str()));
    // This description serves to get a start-up id; the start itself is made by g_spawn_async
    // below.
    const Ref info(g_app_info_create_from_commandline(quoted.get(), nullptr,
                                                      G_APP_INFO_CREATE_SUPPORTS_STARTUP_NOTIFICATION, nullptr));
    const OwnedText id(
        info ? g_app_launch_context_get_startup_notify_id(G_APP_LAUNCH_CONTEXT(context.get()), info.get(), nullptr)
             : nullptr);
    // g_environ_setenv takes over the array and may return a different one, hence the release and
    // reset.
    if (id)
        environment.reset(g_environ_setenv(environment.release(), "DESKTOP_STARTUP_ID", id.get(), true));

    // The child writes its id into this text, and the variables point to it, so it has to last
    // until the spawn returns.
    std::string own_mark = marked(program);
    std::vector<char *> variables = {own_mark.data()};
    // A mark that this process inherited is left out, since started_here stops at the first one it
    // finds.
    for (char **variable = environment.get(); *variable; variable++)
        if (!std::string_view(*variable).starts_with(mark))
            variables.push_back(*variable);
    variables.push_back(nullptr);

    // The pointer behind the mark is where the ten digits begin.
    if (g_spawn_async(nullptr, arguments.data(), variables.data(), G_SPAWN_SEARCH_PATH, write_process_id,
                      own_mark.data() + mark.size(), nullptr, nullptr)) {
        pending_starts.push_back({program, g_get_monotonic_time()});
        return;
    }
    // Ends the start-up notification, which would otherwise go on for a program that isn't coming.
    if (id)
        g_app_launch_context_launch_failed(G_APP_LAUNCH_CONTEXT(context.get()), id.get());
    tvl_popup_infoprint(
        text_printf(_("Cannot start %s, please check that it is installed."), program[0].c_str()).c_str());
}
