/** Tools are told apart by how their names begin, whatever their letters' case. */
const startsWith =
  (...prefixes: string[]) =>
  (tool: string): boolean =>
    prefixes.some((prefix) => tool.toLowerCase().startsWith(prefix))

export const isWriteTool = startsWith(
  'write_',
  'edit_',
  'multi_edit',
  'multi_file_edit',
  'create_file',
  'apply_patch',
  'notebook_',
  'csv_',
)
export const isCommandTool = startsWith('run_command', 'run_and_show', 'bash', 'shell', 'terminal_')
export const isTestTool = startsWith('test_', 'lint_', 'verify_', 'coverage_')
