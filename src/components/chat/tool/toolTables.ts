/*
 * Sorts tools by name in three independent ways: by card family, by glyph and by phase of the run.
 * Each table lists its tools as words under their group, and `byTool` turns it round into a map
 * from tool to group once, when the module loads. The exported functions look names up there and
 * fall back to a general group for the rest. They may stand above the tables because they read
 * them only when called; `byTool` may stand below because function declarations are hoisted.
 */
import type { RunPhase } from '../bands/runPhases.ts'

// Three tables that look alike and differ on purpose: `multi_edit` looks like an edit and files under work.

/** What a call does, as its card's verb and colour tell. */
export type CardFamily = 'write' | 'edit' | 'read' | 'bash' | 'browser' | 'think' | 'mcp' | 'other'

export type GlyphCategory = 'image' | 'db' | 'test' | 'lsp' | 'command' | 'search' | 'web' | 'file' | 'tool'

export const isMcpTool = (tool: string): boolean => tool.startsWith('mcp__')

/**
 * The prefix is asked first, as no table lists these tools: `mcp__db__query` is `mcp` here, but
 * gets the general glyph `tool`.
 */
export const cardFamily = (tool: string): CardFamily =>
  isMcpTool(tool) ? 'mcp' : (FAMILIES.get(tool) ?? 'other')

export const glyphOf = (tool: string): GlyphCategory => GLYPHS.get(tool) ?? 'tool'

/**
 * A tool missing from the table is not an error: it files under `work`, as `grep` does.
 */
export const toolPhase = (tool: string): RunPhase => PHASES.get(tool) ?? 'work'

export const isSearchTool = (tool: string): boolean => SEARCH_TOOLS.has(tool)

/**
 * These are the `read` family without `read_file` and `list_dir`. The `search` glyph reaches
 * further: `glob_files` has it, but is no search tool here.
 */
const SEARCH_TOOLS = new Set('search_files code_search search_grep grep web_search search_web'.split(' '))

/**
 * The groups `mcp` and `other` have no list, since `cardFamily` gives them itself. Where a list is
 * joined from several strings, each but the last must end with a space, or two names would fuse
 * into one that matches nothing.
 */
const FAMILIES = byTool({
  write: 'write_file image_generate worktree_create download download_file',
  edit: 'edit_file multi_edit str_replace worktree_remove',
  read: 'read_file list_dir search_files code_search search_grep grep web_search search_web',
  bash:
    'run_command run_background process_output stop_process test_run lint_check debug_start ' +
    'debug_state debug_eval debug_step debug_stop',
  browser:
    'browser_open browser_navigate browser_click browser_type browser_read browser_snapshot ' +
    'browser_screenshot browser_eval browser_close web_fetch preview screenshot preview_screenshot',
  think: 'todo_write task ask_user use_skill',
})

/**
 * This follows what a tool deals with rather than its family: `browser_eval` is `browser` there
 * and `command` here, and `debug_start` is `bash` there and `lsp` here.
 */
const GLYPHS = byTool({
  image:
    'image_generate image_edit image_search image_probe screenshot preview_screenshot ' +
    'browser_screenshot browser_snapshot gen_ui media_ffmpeg pdf_make',
  db:
    'db_query db_seed db_migrate sqlite_query csv_read csv_write pdf_read env_manager hash_file ' +
    'json_format make_document docx_make pptx_make xlsx_make notebook_read notebook_edit_cell',
  test:
    'test_run lint_check e2e_run a11y_audit lighthouse memory_verify regex_test verify audit_run ' +
    'ui_quality_check',
  lsp:
    'lsp_definition lsp_hover lsp_diagnostics lsp_references lsp_rename lsp_completion find_refs ' +
    'symbol_outline impact_of repo_map semantic_search workspace_map debug_start debug_state ' +
    'debug_eval debug_step debug_stop',
  command:
    'run_command run_background process_output stop_process process_list process_kill browser_eval ' +
    'browser_console_eval git_local git_platform env_probe port_probe sys_info network_info ' +
    'device_launch_app desktop_control archive_create archive_extract export_project move_path ' +
    'delete_path reveal_in_folder create_pull_request pr_status http_request notebook_run',
  search:
    'search_files search_grep code_search grep glob_files fs_browse icon_font_search search_web ' +
    'web_search',
  web:
    'browser_navigate browser_click browser_type browser_read browser_close browser_tabs ' +
    'browser_network browser_download browser_console browser_pdf browser_wait_for browser_select ' +
    'open_path web_fetch preview download download_file diagnose_preview url_encode url_decode ' +
    'clipboard_read clipboard_write',
  file:
    'write_file edit_file multi_edit multi_file_edit read_file read_image list_dir todo_write task ' +
    'use_skill create_skill propose_plan plan_propose checkpoint_save checkpoint_list ' +
    'checkpoint_restore pin_context remember recall_memory recall_result dna_note diff_stat ' +
    'diff_files markdown_outline schema_docs notify_user ask_user color_convert text_stats uuid_gen ' +
    'encode_base64 decode_base64',
})

/**
 * The names under `work` get what the fallback would give them anyway. The other three lists are
 * the ones that change an answer, so a new tool needs an entry only if it belongs to one of those.
 */
const PHASES = byTool({
  work:
    'read_file list_dir search_files code_search web_search search_web web_fetch browser_navigate ' +
    'browser_snapshot browser_click browser_type browser_read browser_screenshot browser_eval ' +
    'browser_close',
  build: 'write_file edit_file image_generate worktree_create worktree_remove',
  run:
    'run_command run_background process_output stop_process test_run lint_check debug_start ' +
    'debug_state debug_eval debug_step debug_stop',
  think: 'todo_write task ask_user use_skill',
})

/**
 * `{ edit: 'a b' }` becomes a map of `a` to `edit` and `b` to `edit`. A name listed under two
 * groups would keep the later one. Being a map, it finds nothing for a name like `constructor`,
 * which a plain object would inherit.
 */
function byTool<Group extends string>(groups: Record<Group, string>): ReadonlyMap<string, Group> {
  // `Object.keys` is typed as plain strings, so the cast gives the group names back.
  const names = Object.keys(groups) as Group[]
  return new Map(names.flatMap((group) => groups[group].split(' ').map((tool) => [tool, group])))
}
