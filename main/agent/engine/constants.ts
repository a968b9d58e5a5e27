/** Characters a token, where a size has to be guessed. */
export const CHARS_PER_TOKEN = 3.5

/** These only read, or keep to themselves as `task` does: a turn that calls nothing else may run them side by side. */
export const PARALLEL_SAFE_TOOLS: ReadonlySet<string> = new Set([
  'list_dir',
  'read_file',
  'read_image',
  'search_files',
  'glob_files',
  'process_list',
  'process_output',
  'sys_info',
  'network_info',
  'web_search',
  'search_web',
  'web_fetch',
  'task',
])
