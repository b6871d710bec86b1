// The small dialogs of the builder, and the rule for names that a person types. All of them are modal.

#pragma once

#include "builder/ui.h"

void message_box(const char *text, const char *title);
void report_box(const char *text, const std::string &report); // of several lines

// Runs one of the three and closes. None runs when the window is closed in another way. Enter means the usual one.
enum Answer { ANSWER_YES, ANSWER_NO, ANSWER_CANCEL };
void question_box(const char *text, const char *title, std::function<void()> yes, std::function<void()> no,
                  std::function<void()> cancel, Answer usual = ANSWER_YES);

// Asks for one line of text. `use` runs for Ok alone. The dialog closes with the window that `parent` is in.
GtkWidget *entry_dialog(GtkWidget *parent, const char *title, const char *prompt, const char *text,
                        std::function<void(const std::string &)> use);

// The same for a text with its locale code.
GtkWidget *locale_dialog(GtkWidget *parent, const char *title, const char *prompt, const TextPair &pair,
                         std::function<void(const TextPair &)> use);

// 0 when the description file can hold the name, else a negative code, and the reason was shown.
enum NameMode { NORMAL_NAME, ALIAS_NAME }; // an alias may be empty
int check_name(const std::string &name, NameMode mode = NORMAL_NAME);

// Asks for a name. `use` runs with the name, trimmed, when it can be used.
GtkWidget *name_dialog(GtkWidget *parent, const char *title, const char *prompt, const std::string &name,
                       std::function<void(const std::string &)> use, NameMode mode = NORMAL_NAME);
