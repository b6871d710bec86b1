// How the engine starts and stops: the one table of its modules, with both orders.

#pragma once

void qdl_pre_parse_init(const char *program_name);
void qdl_common_init(bool fast); // fast: preferences that no window needs at once are read later
void qdl_shutdown();
int qdl_dump_func_defs(const char *filename, int dump_type); // the exit status

// Modules of the floors above the engine start after it and stop before it. They are entered before qdl_common_init.
enum CoreStage { CORE_STAGE_PRINTING, CORE_STAGE_SHEET_OBJECTS, CORE_STAGE_DIALOGS, CORE_STAGE_COUNT };
void qdl_core_stage_set(CoreStage stage, void (*init)(), void (*shutdown)());
