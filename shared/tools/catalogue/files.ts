/*
 * Declares the catalogue rows for file, search, notebook and SQLite tools as plain data; no row
 * carries the code that does the work. A row joins a kind, a profile and a description written for
 * the calling model with a parameter schema, which obj builds from a map of fields and a list of
 * required names. The descriptions also state the order of calls between tools: read_file comes
 * before edit_file or multi_edit, notebook_read before notebook_edit_cell, and browser_navigate
 * before browser_pdf. The two batch editing rows share one schema for a single replacement, so
 * both accept the same shape.
 */
import { bool, int, list, obj, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

/**
 * Item schema of the edits lists in multi_edit and multi_file_edit; a change here reaches both.
 * edit_file spells out its own three fields beside path, so it has to be changed separately to
 * stay in step. Order matters because a match is counted when an edit's turn comes, not against
 * the starting text. Take a file holding "a b" with the edits a to b, then b to c: after the first
 * the text is "b b", so the second finds two matches and breaks the exactly-once rule unless it
 * sets replace_all.
 */
const edit = obj(
  {
    old_string: str('Exact existing text; must match exactly once when its turn comes'),
    new_string: str('Replacement text'),
    replace_all: bool('Replace every occurrence instead of one (default false)'),
  },
  ['old_string', 'new_string'],
)

export const FILE_TOOLS = {
  list_dir: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use when you need to see what is inside a directory: it lists immediate children, subdirectories first then files. Do NOT use it to search file contents (search_files) or to map a whole project (workspace_map). Example: {path:"/abs/project/src"}.',
    parameters: obj({ path: str('Absolute directory path') }, ['path']),
  },
  read_file: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use to read a text file with 1-based line numbers. A file must be READ with this tool before edit_file or multi_edit may change it: the harness enforces this and rejects the edit of an unread file. Read huge files in windows with offset and limit. Do NOT use it for binary files; to see an image use its sibling (read_image). Example: {path:"/abs/project/src/app.ts", offset:1, limit:200}.',
    parameters: obj(
      {
        path: str('Absolute file path'),
        offset: int('First line to show, 1-based (default 1)'),
        limit: int('Most lines to show (default 2000)'),
      },
      ['path'],
    ),
  },
  read_image: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use when the user refers to an image (a screenshot, mockup, photo or design) and you need to actually SEE it: the picture comes back as a data URL for your own vision. Do NOT use it for dimensions and metadata alone (image_probe), and never for text files (read_file). Example: {path:"~/Pictures/mockup.png"}.',
    parameters: obj({ path: str('Image path: absolute, starting with ~/, or relative to the workspace') }, [
      'path',
    ]),
  },
  write_file: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use to CREATE a file or to OVERWRITE an existing one with its complete new content. Do NOT use it to change a few lines of an existing file (edit_file, multi_edit), nor to fake a real document such as a PDF (make_document, pdf_make). Example: {path:"/abs/project/src/util.ts", content:"…full file text…"}.',
    parameters: obj({ path: str('Absolute file path'), content: str('The full new content of the file') }, [
      'path',
      'content',
    ]),
  },
  edit_file: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use for a small, targeted replacement in a file that you have read with read_file; unread files and files that changed since the read are rejected. Matching tolerates differences of whitespace and indentation, and a syntax probe runs before the file is saved. Do NOT use it to rewrite a whole file (write_file) or to refactor across files (multi_file_edit). Example: {path:"/abs/project/src/config.ts", old_string:"const PORT = 3000", new_string:"const PORT = 8080"}.',
    parameters: obj(
      {
        path: str('Absolute file path'),
        old_string: str('The exact text to replace; it must be unique in the file'),
        new_string: str('The replacement text'),
        replace_all: bool('Replace every occurrence (default false)'),
      },
      ['path', 'old_string', 'new_string'],
    ),
  },
  search_files: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use to find every line that matches a regular expression in the CONTENT of workspace files; letter case is ignored. Do NOT use it to find files by name (glob_files) or to hunt for where something is implemented (code_search, search_grep). Example: {pattern:"TODO|FIXME", include:"*.ts"}.',
    parameters: obj(
      {
        pattern: str('Regular expression matched against the lines of files'),
        path: str('Folder to search (default: the workspace root)'),
        include: str('Glob filter, such as *.ts or src/**/*.json'),
      },
      ['pattern'],
    ),
  },
  glob_files: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use to find files fast by NAME or pattern; it never reads their contents. Do NOT use it to search inside files (search_files, code_search). Examples: {pattern:"src/**/*.ts"} or {pattern:"**/package.json"}.',
    parameters: obj(
      {
        pattern: str('Glob relative to the workspace, such as src/**/*.ts'),
        path: str('Base folder (default: the workspace root)'),
      },
      ['pattern'],
    ),
  },
  workspace_map: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use it FIRST in a new or unfamiliar project: one call returns the manifests, scripts, key dependencies and a compact tree, in place of many rounds of list_dir and read_file. Do NOT use it for a single known file (read_file) or for deep symbol analysis (repo_map). Example: {path:"/abs/project"}.',
    parameters: obj({ path: str('Project root (default: the workspace)') }),
  },
  notebook_read: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'List the cells of a Jupyter notebook: index, type, execution count, a preview of the source and the number of outputs. Call it before you edit or run a cell.',
    parameters: obj({ path: str('Workspace-relative .ipynb path') }, ['path']),
  },
  notebook_edit_cell: {
    kind: 'fs',
    profile: 'advanced',
    description:
      "Replace the source of ONE cell of a Jupyter notebook, with the user's approval. Every other cell and the notebook's metadata stay byte for byte as they were.",
    parameters: obj(
      {
        path: str('Workspace-relative .ipynb path'),
        index: int('0-based cell index, as notebook_read shows it'),
        source: str('The new source of the cell'),
      },
      ['path', 'index', 'source'],
    ),
  },
  multi_file_edit: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use for refactors that must change SEVERAL files together, such as a symbol renamed across modules, or code, tests and docs in one step. It is one atomic, validated batch: every file is read and every edit matched and syntax-probed before anything is written, and if any edit fails nothing is written. Do NOT use it for a single file (edit_file, multi_edit). Paths are workspace-relative. Example: {files:[{path:"src/a.ts", edits:[{old_string:"foo", new_string:"bar"}]}]}.',
    parameters: obj(
      {
        files: list(
          obj(
            {
              path: str('Workspace-relative file path'),
              edits: list(edit, 'The replacements of this file, applied in order'),
            },
            ['path', 'edits'],
          ),
          'The files to change, each with its edits',
        ),
      },
      ['files'],
    ),
  },
  recall_result: {
    kind: 'fs',
    profile: 'workflow',
    description:
      'Fetch the full original text of an old tool result that was pruned to save context. The stub that stands in its place names the handle. Use it only when you need that data now.',
    parameters: obj({ id: str('Handle from the stub of a pruned result, such as "res_3_a1b2c3d4"') }, ['id']),
  },
  memory_verify: {
    kind: 'fs',
    profile: 'workflow',
    description:
      'Check remembered project facts against the source files that they cite, and report which still hold and which went stale because their sources changed. The facts cite their sources with [src: path] tags in MEMORY.md. Run it at the start of a task in a workspace that already has a MEMORY.md.',
    parameters: obj({ path: str('Memory file to check (default: MEMORY.md at the workspace root)') }),
  },
  multi_edit: {
    kind: 'fs',
    profile: 'core',
    description:
      'Make several exact replacements in ONE file as a single atomic edit: all edits are validated first, and the file is written once, after one approval. Prefer it over several edit_file calls on the same file. The file must have been read with read_file.',
    parameters: obj(
      {
        path: str('The file to edit'),
        edits: list(edit, 'The replacements, applied in order from top to bottom'),
      },
      ['path', 'edits'],
    ),
  },
  diagnose_preview: {
    kind: 'fs',
    profile: 'advanced',
    description:
      "Find the root cause of a broken or stuck dev server, read-only. It reads the live preview's status and the end of its log, looks for a port already in use (EADDRINUSE), missing modules, syntax errors and version errors, checks that package.json is sane, and returns a structured diagnosis. It never restarts anything: the fix and the retry are yours.",
    parameters: obj({}),
  },
  browser_pdf: {
    kind: 'fs',
    profile: 'web',
    description:
      'Print the page that is open in the agent browser to a REAL PDF file in the workspace, with backgrounds and CSS page sizes honoured. Open the page with browser_navigate first. This is the tool for "save this page as PDF".',
    parameters: obj({
      dest: str('Destination .pdf inside the workspace (default: a new file under .varova/prints/)'),
      landscape: bool('Landscape orientation (default: portrait)'),
    }),
  },
  sqlite_query: {
    kind: 'fs',
    profile: 'workflow',
    description:
      "Run SQL against a SQLite database file; read-only by default (SELECT and PRAGMA). It uses the runtime's built-in SQLite module where there is one, else Python's sqlite3 module, and says so plainly when neither exists. Results come back as a capped table. Good for inspecting an application's data.",
    parameters: obj(
      {
        db: str('The .db or .sqlite file, absolute or workspace-relative'),
        sql: str('One SQL statement'),
        write: bool(
          "Allow INSERT, UPDATE, DELETE, CREATE and other writing statements; needs the user's approval (default false)",
        ),
        limit: int('Most rows returned (default 100, cap 200)'),
      },
      ['db', 'sql'],
    ),
  },
  search_grep: {
    kind: 'fs',
    profile: 'core',
    description:
      'Find every occurrence of a text or regular expression, fast: returns file:line:match lines, at most 200 results and 5 matches per file, skipping node_modules and .git. It uses ripgrep (rg) when it is installed (env_probe tells) and a built-in directory walker otherwise; the output says which engine ran. Letter case is ignored unless you ask otherwise.',
    parameters: obj(
      {
        pattern: str('Text or regular expression'),
        glob: str('File-name filter, such as *.ts or *.{md,tsx}'),
        path: str('Folder to search (default: the workspace root)'),
        case_sensitive: bool('Match letter case (default false)'),
        literal: bool('Treat the pattern as fixed text instead of a regular expression'),
      },
      ['pattern'],
    ),
  },
  icon_font_search: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Find icons and fonts offline: scans the icon and font packages installed in the workspace (lucide-react, react-icons, @fortawesome/*, @fontsource/*, bootstrap-icons), maps common keywords to concrete icon names and prints exact import lines. It needs no network, keeps what was found locally apart from general guidance, and says how to install a package when none is present.',
    parameters: obj(
      {
        query: str('One or more keywords, such as "home search user"'),
        path: str('Project subfolder inside the workspace (default: the root)'),
      },
      ['query'],
    ),
  },
} satisfies Record<string, ToolRow>
