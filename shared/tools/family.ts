import type { ToolDef } from './types.ts'

/** The families in the order they are shown. */
export const TOOL_FAMILY_LABELS = {
  web: 'INTERNET / DOWNLOAD',
  lsp: 'LSP & CODE INTELLIGENCE',
  fs: 'FILESYSTEM & SEARCH',
  exec: 'COMMANDS / PREVIEW / DEVICE',
  documents: 'DOCUMENTS & DATA',
  device: 'DEVICE / MEDIA / DESKTOP',
  meta: 'META / PLANNING / MEMORY',
  mcp: 'MCP TOOLS',
} as const

export type ToolFamily = keyof typeof TOOL_FAMILY_LABELS

/** The name decides first: `web_search` is of the web although it only reads, `move_path` of the device. */
export function toolFamily({ name, kind }: Pick<ToolDef, 'name' | 'kind'>): ToolFamily {
  return FAMILY_NAMES.find(([, names]) => names.test(name))?.[0] ?? kind
}

const FAMILY_NAMES: readonly (readonly [ToolFamily, RegExp])[] = [
  ['web', /^(?:web_.*|http_.*|search_web|download_file|browser_download|image_search)$/],
  ['lsp', /^(?:lsp_.*|find_refs|symbol_outline|impact_of|repo_map|code_search|semantic_search)$/],
  [
    'documents',
    /^(?:make_document.*|(?:pdf|docx|xlsx|pptx|csv)_.*|markdown_outline|json_format|hash_file|(?:en|de)code_base64|regex_test|text_stats|diff_files|color_convert|url_(?:en|de)code|uuid_gen)$/,
  ],
  [
    'device',
    /^(?:fs_browse|open_path|device_launch_app|desktop_control|screenshot|clipboard_read|clipboard_write|notify_user|reveal_in_folder|move_path|delete_path|media_ffmpeg|image_(?:generate|probe|edit)|preview|preview_screenshot)$/,
  ],
]
