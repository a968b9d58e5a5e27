import type { ToolName } from './catalogue/index.ts'
import type { ToolDef } from './types.ts'

/** Enough for everyday work; what a small profile offers. */
export const ESSENTIAL_TOOL_NAMES: ReadonlySet<string> = new Set<ToolName>([
  // files
  'list_dir',
  'read_file',
  'read_image',
  'write_file',
  'edit_file',
  'multi_edit',
  'multi_file_edit',
  'move_path',
  'delete_path',
  'glob_files',
  'search_files',
  'fs_browse',
  'workspace_map',
  // commands and preview
  'run_command',
  'run_background',
  'process_output',
  'stop_process',
  'preview',
  'preview_screenshot',
  // finding one's way in code
  'code_search',
  'find_refs',
  'symbol_outline',
  'repo_map',
  // planning and delegation
  'todo_write',
  'propose_plan',
  'task',
  'remember',
  'use_skill',
  // checkpoints and verification
  'checkpoint_save',
  'checkpoint_list',
  'checkpoint_restore',
  'test_run',
  'review_diff',
  // web
  'web_search',
  'web_fetch',
  'web_download',
  // finding tools
  'tool_help',
  'lsp_languages',
  // documents and images
  'make_document',
  'image_generate',
])

/** Specialists that only the full profile offers. */
export const ADVANCED_TOOL_NAMES: ReadonlySet<string> = new Set<ToolName>([
  'debug_start',
  'debug_state',
  'debug_eval',
  'debug_step',
  'debug_stop',
  'notebook_read',
  'notebook_edit_cell',
  'notebook_run',
  'media_ffmpeg',
  'pdf_make',
  'pptx_make',
  'docx_make',
  'xlsx_make',
  'export_project',
  'diagnose_preview',
  'browser_download',
  'browser_console',
  'browser_console_eval',
  'browser_pdf',
  'pdf_read',
  'hash_file',
  'text_stats',
  'markdown_outline',
  'json_format',
  'image_search',
])

/**
 * The definitions that a profile shows. Beside "full", "balanced" and "essential" every definition profile
 * is one, such as "core" for small models. The tools of connected servers are in all of them.
 */
export function defsForProfile(defs: readonly ToolDef[], profile: string): ToolDef[] {
  return defs.filter((def) => def.kind === 'mcp' || shows(profile, def))
}

function shows(profile: string, def: ToolDef): boolean {
  if (profile === 'full') return true
  if (profile === 'essential') return ESSENTIAL_TOOL_NAMES.has(def.name)
  if (profile === 'balanced') return !ADVANCED_TOOL_NAMES.has(def.name)
  return def.profile === profile
}
