import type { ToolName } from './catalogue/index.ts'

/**
 * What a call does. `run` is for whatever acts on the machine, or may: what it changes stands in its arguments.
 * `mcp` asks a connected server, and what that does is not known here.
 */
export type Action =
  'read' | 'search' | 'browse' | 'create' | 'edit' | 'move' | 'delete' | 'run' | 'test' | 'plan' | 'mcp'

/** The drawing at the head of a card. */
export type Glyph = 'image' | 'db' | 'test' | 'lsp' | 'command' | 'search' | 'web' | 'file' | 'tool'

export interface Trait {
  does: Action
  glyph: Glyph
  /** Calls of such tools may run at the same time: they only read, or keep to themselves as `task` does. */
  sideBySide?: true
  /** The argument that may name a file for the answer. Without it, the call changes nothing. */
  savesTo?: string
}

/** Every tool has its line. How its card looks, what counts as changed and what may run side by side follow from it. */
const TRAITS: Record<ToolName, Trait> = {
  // files and folders
  list_dir: { does: 'read', glyph: 'file', sideBySide: true },
  read_file: { does: 'read', glyph: 'file', sideBySide: true },
  read_image: { does: 'read', glyph: 'file', sideBySide: true },
  fs_browse: { does: 'read', glyph: 'search' },
  workspace_map: { does: 'read', glyph: 'lsp' },
  glob_files: { does: 'search', glyph: 'search', sideBySide: true },
  search_files: { does: 'search', glyph: 'search', sideBySide: true },
  search_grep: { does: 'search', glyph: 'search' },
  write_file: { does: 'create', glyph: 'file' },
  edit_file: { does: 'edit', glyph: 'file' },
  multi_edit: { does: 'edit', glyph: 'file' },
  multi_file_edit: { does: 'edit', glyph: 'file' },
  move_path: { does: 'move', glyph: 'command' },
  delete_path: { does: 'delete', glyph: 'command' },
  archive_create: { does: 'create', glyph: 'command' },
  archive_extract: { does: 'create', glyph: 'command' },
  diff_files: { does: 'read', glyph: 'file' },
  hash_file: { does: 'read', glyph: 'db' },
  reveal_in_folder: { does: 'read', glyph: 'command' },

  // checkpoints and git
  checkpoint_save: { does: 'create', glyph: 'file' },
  checkpoint_list: { does: 'read', glyph: 'file' },
  checkpoint_restore: { does: 'edit', glyph: 'file' },
  diff_stat: { does: 'read', glyph: 'file' },
  git_local: { does: 'run', glyph: 'command' },
  git_platform: { does: 'run', glyph: 'command' },
  create_pull_request: { does: 'run', glyph: 'command' },
  pr_status: { does: 'read', glyph: 'command' },
  worktree_create: { does: 'create', glyph: 'tool' },
  worktree_remove: { does: 'delete', glyph: 'tool' },
  review_diff: { does: 'read', glyph: 'tool' },

  // code
  code_search: { does: 'search', glyph: 'search' },
  semantic_search: { does: 'search', glyph: 'lsp', sideBySide: true },
  find_refs: { does: 'search', glyph: 'lsp', sideBySide: true },
  symbol_outline: { does: 'read', glyph: 'lsp', sideBySide: true },
  impact_of: { does: 'read', glyph: 'lsp', sideBySide: true },
  repo_map: { does: 'read', glyph: 'lsp', sideBySide: true },
  schema_docs: { does: 'read', glyph: 'file' },
  lsp_definition: { does: 'read', glyph: 'lsp', sideBySide: true },
  lsp_hover: { does: 'read', glyph: 'lsp', sideBySide: true },
  lsp_diagnostics: { does: 'read', glyph: 'lsp', sideBySide: true },
  lsp_references: { does: 'read', glyph: 'lsp', sideBySide: true },
  // It proposes the edits and makes none.
  lsp_rename: { does: 'read', glyph: 'lsp', sideBySide: true },
  lsp_completion: { does: 'read', glyph: 'lsp', sideBySide: true },
  lsp_languages: { does: 'read', glyph: 'tool' },
  debug_start: { does: 'run', glyph: 'lsp' },
  debug_state: { does: 'run', glyph: 'lsp' },
  debug_eval: { does: 'run', glyph: 'lsp' },
  debug_step: { does: 'run', glyph: 'lsp' },
  debug_stop: { does: 'run', glyph: 'lsp' },

  // commands, processes and the machine
  run_command: { does: 'run', glyph: 'command' },
  run_background: { does: 'run', glyph: 'command' },
  process_output: { does: 'run', glyph: 'command', sideBySide: true },
  stop_process: { does: 'run', glyph: 'command' },
  process_list: { does: 'read', glyph: 'command', sideBySide: true },
  process_kill: { does: 'run', glyph: 'command' },
  port_probe: { does: 'read', glyph: 'command' },
  sys_info: { does: 'read', glyph: 'command', sideBySide: true },
  network_info: { does: 'read', glyph: 'command', sideBySide: true },
  env_probe: { does: 'read', glyph: 'command' },
  env_install: { does: 'run', glyph: 'tool' },
  env_manager: { does: 'run', glyph: 'db' },

  // tests and audits
  test_run: { does: 'test', glyph: 'test' },
  lint_check: { does: 'test', glyph: 'test' },
  e2e_run: { does: 'test', glyph: 'test' },
  a11y_audit: { does: 'test', glyph: 'test' },
  lighthouse: { does: 'test', glyph: 'test' },
  ui_quality_check: { does: 'test', glyph: 'test' },

  // the web
  web_search: { does: 'search', glyph: 'search', sideBySide: true },
  search_web: { does: 'search', glyph: 'search', sideBySide: true },
  image_search: { does: 'search', glyph: 'image' },
  web_fetch: { does: 'browse', glyph: 'web', sideBySide: true },
  http_request: { does: 'browse', glyph: 'command' },
  download_file: { does: 'create', glyph: 'web' },
  web_download: { does: 'create', glyph: 'web' },
  browser_download: { does: 'create', glyph: 'web' },
  browser_navigate: { does: 'browse', glyph: 'web' },
  browser_snapshot: { does: 'browse', glyph: 'image' },
  browser_click: { does: 'browse', glyph: 'web' },
  browser_type: { does: 'browse', glyph: 'web' },
  browser_select: { does: 'browse', glyph: 'web' },
  browser_wait_for: { does: 'browse', glyph: 'web' },
  browser_read: { does: 'browse', glyph: 'web' },
  browser_screenshot: { does: 'browse', glyph: 'image' },
  browser_eval: { does: 'browse', glyph: 'command' },
  browser_console: { does: 'browse', glyph: 'web' },
  browser_console_eval: { does: 'browse', glyph: 'command' },
  browser_network: { does: 'browse', glyph: 'web' },
  browser_tabs: { does: 'browse', glyph: 'web' },
  browser_close: { does: 'browse', glyph: 'web' },
  browser_pdf: { does: 'create', glyph: 'web' },

  // preview and desktop
  preview: { does: 'browse', glyph: 'web' },
  preview_screenshot: { does: 'browse', glyph: 'image' },
  diagnose_preview: { does: 'read', glyph: 'web' },
  gen_ui: { does: 'create', glyph: 'image' },
  screenshot: { does: 'browse', glyph: 'image' },
  desktop_control: { does: 'run', glyph: 'command' },
  device_launch_app: { does: 'run', glyph: 'command' },
  open_path: { does: 'run', glyph: 'web' },
  clipboard_read: { does: 'read', glyph: 'web' },
  clipboard_write: { does: 'run', glyph: 'web' },
  notify_user: { does: 'run', glyph: 'file' },

  // documents, pictures and data
  make_document: { does: 'create', glyph: 'db' },
  pdf_make: { does: 'create', glyph: 'image' },
  docx_make: { does: 'create', glyph: 'db' },
  pptx_make: { does: 'create', glyph: 'db' },
  xlsx_make: { does: 'create', glyph: 'db' },
  csv_write: { does: 'create', glyph: 'db' },
  csv_read: { does: 'read', glyph: 'db' },
  pdf_read: { does: 'read', glyph: 'db' },
  notebook_read: { does: 'read', glyph: 'db' },
  notebook_edit_cell: { does: 'edit', glyph: 'db' },
  notebook_run: { does: 'run', glyph: 'command' },
  export_project: { does: 'create', glyph: 'command' },
  image_generate: { does: 'create', glyph: 'image' },
  image_edit: { does: 'edit', glyph: 'image' },
  image_probe: { does: 'read', glyph: 'image' },
  media_ffmpeg: { does: 'run', glyph: 'image' },
  icon_font_search: { does: 'search', glyph: 'search' },
  db_query: { does: 'run', glyph: 'db' },
  db_seed: { does: 'run', glyph: 'db' },
  db_migrate: { does: 'run', glyph: 'db' },
  sqlite_query: { does: 'run', glyph: 'db' },

  // small conversions
  markdown_outline: { does: 'read', glyph: 'file' },
  json_format: { does: 'read', glyph: 'db' },
  text_stats: { does: 'read', glyph: 'file' },
  regex_test: { does: 'read', glyph: 'test' },
  color_convert: { does: 'read', glyph: 'file' },
  uuid_gen: { does: 'read', glyph: 'file' },
  url_encode: { does: 'read', glyph: 'web' },
  url_decode: { does: 'read', glyph: 'web' },
  encode_base64: { does: 'read', glyph: 'file', savesTo: 'dest' },
  decode_base64: { does: 'read', glyph: 'file', savesTo: 'dest' },

  // planning, helpers and memory
  todo_write: { does: 'plan', glyph: 'file' },
  propose_plan: { does: 'plan', glyph: 'file' },
  ask_user: { does: 'plan', glyph: 'file' },
  task: { does: 'plan', glyph: 'file', sideBySide: true },
  use_skill: { does: 'plan', glyph: 'file' },
  create_skill: { does: 'create', glyph: 'file' },
  remember: { does: 'plan', glyph: 'file' },
  dna_note: { does: 'plan', glyph: 'file' },
  pin_context: { does: 'plan', glyph: 'file' },
  recall_memory: { does: 'read', glyph: 'file' },
  recall_result: { does: 'read', glyph: 'file' },
  memory_verify: { does: 'read', glyph: 'test' },
  tool_help: { does: 'read', glyph: 'tool' },
}

/** Names that saved conversations hold, and those that are taken without being offered. */
const OTHER_NAMES: Record<string, ToolName> = {
  apply_patch: 'multi_file_edit',
  audit_run: 'test_run',
  browser_open: 'browser_navigate',
  create_file: 'write_file',
  download: 'download_file',
  grep: 'search_grep',
  http_download: 'web_download',
  plan_propose: 'propose_plan',
  preview_open: 'preview',
  str_replace: 'edit_file',
  verify: 'test_run',
}

// A map, because models invent names and a record has some of its own, such as "constructor".
const BY_NAME: ReadonlyMap<string, Trait> = new Map([
  ...Object.entries(TRAITS),
  ...Object.entries(OTHER_NAMES).map(([name, tool]): [string, Trait] => [name, TRAITS[tool]]),
])

const MCP: Trait = { does: 'mcp', glyph: 'tool' }

/** There is no tool of that name, so its call has changed nothing. */
const UNKNOWN: Trait = { does: 'read', glyph: 'tool' }

/** Any name may be asked for: also one of a connected server, and one that a model has made up. */
export const traitOf = (tool: string): Trait =>
  tool.startsWith('mcp__') ? MCP : (BY_NAME.get(tool) ?? UNKNOWN)

/** Whether the call leaves a new or a changed file where its arguments say. */
export const writesFiles = (tool: string): boolean => WRITING.has(traitOf(tool).does)

export const changesFiles = (tool: string): boolean => CHANGING.has(traitOf(tool).does)

/** The same, for whoever doesn't look at the arguments. */
export const mayChangeFiles = (tool: string): boolean =>
  changesFiles(tool) || traitOf(tool).savesTo !== undefined

/** Whether the call leaves all files as they are. Of servers and specialists nobody can say so. */
export const onlyLooks = (tool: string): boolean => LOOKING.has(traitOf(tool).does)

const LOOKING: ReadonlySet<Action> = new Set(['read', 'search', 'browse'])
const WRITING: ReadonlySet<Action> = new Set(['create', 'edit'])
const CHANGING: ReadonlySet<Action> = new Set([...WRITING, 'move', 'delete'])
