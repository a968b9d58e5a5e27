import { bool, int, list, obj, oneOf, str } from '../schema.ts'
import type { JsonSchema, ToolRow } from '../types.ts'

/**
 * Models guess the names of a builder's arguments, so each has several. Nothing is required here: the
 * builder asks for what is missing once it has looked under all the names.
 */
function aliases(main: string, names: readonly string[], schema: JsonSchema = { type: 'string' }) {
  return Object.fromEntries(names.map((name) => [name, { ...schema, description: `Alias of ${main}` }]))
}

const anyObjects: JsonSchema = { type: 'array', items: { type: 'object', additionalProperties: true } }
const row: JsonSchema = { type: 'array', items: { anyOf: [{ type: 'string' }, { type: 'number' }] } }
const uriMode = oneOf(['component', 'uri'], 'What the text is (default component)')

export const DOCUMENT_TOOLS = {
  make_document: {
    kind: 'fs',
    profile: 'workflow',
    description:
      "Create a REAL document file: pdf (print quality, full CSS, Arabic and right-to-left text), docx, xlsx, html, md, csv or txt. Always use it for reports, CVs, invoices, letters and data sheets; never fake a document with write_file. Parent folders are created. The destination may be workspace-relative or an explicit path of the user's; a write outside the workspace needs full access or one approval. Argument aliases are accepted on the first call.",
    parameters: obj({
      path: str(
        'Destination file, such as reports/summary.pdf; parent folders are created (aliases: dest, destination, file, filePath, output, savePath, target)',
      ),
      content: str(
        'Document body: Markdown by default, raw HTML with contentIsHtml, CSV or JSON for spreadsheets (aliases: body, text, markdown)',
      ),
      format: oneOf(
        ['pdf', 'docx', 'xlsx', 'html', 'md', 'csv', 'txt'],
        "Format (default: taken from the path's extension) (aliases: fmt, type)",
      ),
      title: str("Title, used in the PDF's metadata and headers (aliases: name, heading)"),
      contentIsHtml: bool('The content is raw HTML; pdf and html only (aliases: isHtml, html)'),
      ...aliases('path', ['dest', 'destination', 'file', 'filePath', 'output', 'savePath']),
      ...aliases('content', ['body', 'text', 'markdown']),
      ...aliases('format', ['fmt']),
      ...aliases('title', ['name']),
      ...aliases('contentIsHtml', ['isHtml'], { type: 'boolean' }),
    }),
  },
  pdf_make: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Build a REAL PDF from Markdown: headings, nested bullets, numbered lists, tables, quotes and fenced code blocks, typeset over A4 pages. Arabic and right-to-left text come out right, also without a desktop. Parent folders are created; an explicit path outside the workspace needs full access or one approval. Argument aliases are accepted on the first call. Never fake a PDF with write_file.',
    parameters: obj({
      path: str(
        "Destination .pdf, workspace-relative or an explicit path of the user's; parent folders are created (aliases: dest, file, output, savePath)",
      ),
      content: str('Markdown: headings, bullets, tables, fenced code (aliases: text, body, markdown)'),
      title: str('Document title, set as the header of page 1 (alias: name)'),
      format: str("Accepted and ignored: the path's extension decides"),
      ...aliases('path', ['dest', 'file', 'output', 'savePath']),
      ...aliases('content', ['text', 'body', 'markdown']),
      ...aliases('title', ['name']),
    }),
  },
  pptx_make: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Build a REAL PowerPoint file: a title slide, then one slide each with a title and a bullet list, notes are optional. For presentations, pitch decks and training decks. Nothing has to be installed; each paragraph runs from its own side, Arabic from the right. Argument aliases are accepted on the first call.',
    parameters: obj({
      path: str('Destination .pptx; parent folders are created (aliases: dest, file, output)'),
      title: str("Text of the title slide (default: the first slide's title) (alias: name)"),
      slides: list(
        obj({
          title: str('Slide title'),
          bullets: list({ type: 'string' }, 'Bullet points, at most 12 (alias: points)'),
          notes: str('Speaker notes (alias: note)'),
        }),
        'The slides in order, 1 to 40 (aliases: deck, pages)',
      ),
      ...aliases('slides', ['deck', 'pages'], anyObjects),
      ...aliases('path', ['dest', 'output']),
      ...aliases('title', ['name']),
    }),
  },
  docx_make: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Build a REAL Word document: Markdown headings, lists, pipe tables, quotes and paragraphs become styled Word content. For reports, letters and CVs. Nothing has to be installed. Argument aliases are accepted on the first call.',
    parameters: obj({
      path: str('Destination .docx; parent folders are created (aliases: dest, file, output)'),
      content: str(
        'Markdown-like text: headings, bullets, tables, paragraphs; Arabic text is set right to left (aliases: text, body, markdown)',
      ),
      title: str('Document title, set above the text (alias: name)'),
      ...aliases('path', ['dest', 'output']),
      ...aliases('content', ['text', 'body', 'markdown']),
      ...aliases('title', ['name']),
    }),
  },
  xlsx_make: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Build a REAL Excel workbook: one sheet per entry with rows of strings and numbers, or CSV text as a single sheet. For data sheets, invoices and trackers. Nothing has to be installed. Cells hold values, no formulas: a text that begins with "=" stays text. Argument aliases are accepted on the first call.',
    parameters: obj({
      path: str('Destination .xlsx; parent folders are created (aliases: dest, savePath, output)'),
      sheets: list(
        obj({
          name: str('Sheet name'),
          rows: list(row, 'Rows of cells, strings or numbers (alias: data)'),
        }),
        'The sheets in order (aliases: worksheets, tables)',
      ),
      csv: str('Or CSV text that becomes a single sheet named "Sheet1" (aliases: text, content)'),
      ...aliases('sheets', ['worksheets', 'tables'], anyObjects),
      ...aliases('path', ['dest', 'savePath']),
      ...aliases('csv', ['text']),
    }),
  },
  csv_read: {
    kind: 'fs',
    profile: 'workflow',
    description:
      'Parse a CSV file by the rules of RFC 4180 (quoted fields, doubled quotes, CRLF line ends) into JSON rows; with header true the rows are objects keyed by the first row.',
    parameters: obj(
      {
        path: str('The CSV file, absolute or workspace-relative'),
        header: bool('Treat the first row as a header (default false)'),
        delimiter: str('Field separator, such as a semicolon or a tab (default: a comma)'),
        limit: int('Most rows returned (default 200, max 2000)'),
      },
      ['path'],
    ),
  },
  csv_write: {
    kind: 'fs',
    profile: 'workflow',
    description: 'Write rows to a real CSV file with proper quoting. It asks for approval like write_file.',
    parameters: obj(
      {
        path: str('Destination .csv inside the workspace'),
        rows: list(row, 'Rows as arrays of cells, strings or numbers, such as [["name","age"],["Ada",36]]'),
        delimiter: str('Field separator (default: a comma)'),
      },
      ['path', 'rows'],
    ),
  },
  pdf_read: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Extract the text of a PDF with a built-in reader that needs no other software. Best for text PDFs, such as those pdf_make writes; encrypted, image-only or exotically encoded PDFs give a plain error.',
    parameters: obj(
      {
        path: str('The PDF file, absolute or workspace-relative'),
        max_chars: int('Most text returned (default 8000, max 12000)'),
      },
      ['path'],
    ),
  },
  hash_file: {
    kind: 'fs',
    profile: 'advanced',
    description: 'Compute a cryptographic hash of a file; with compare it verifies a download.',
    parameters: obj(
      {
        path: str('The file to hash, absolute or workspace-relative'),
        algorithm: oneOf(['sha256', 'md5', 'sha1', 'sha512'], 'Algorithm (default sha256)'),
        compare: str('Expected digest in hex; the result then states match or mismatch'),
      },
      ['path'],
    ),
  },
  uuid_gen: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Generate random UUIDs (RFC 4122, version 4), as identifiers for fixtures, seeds and test data.',
    parameters: obj({
      count: int('How many (default 5, max 100)'),
      uppercase: bool('Upper-case output (default false)'),
    }),
  },
  encode_base64: {
    kind: 'fs',
    profile: 'workflow',
    description:
      'Encode a text, or a file of at most 16 MB, as Base64; dest saves the full result to a file when the output is large.',
    parameters: obj({
      text: str('Text to encode (for a file use path)'),
      path: str('File to encode, absolute or workspace-relative'),
      dest: str('Workspace path that receives the whole Base64 text'),
    }),
  },
  decode_base64: {
    kind: 'fs',
    profile: 'workflow',
    description:
      'Decode Base64 text or a file of it into UTF-8 text or bytes; dest writes the bytes to a workspace file, the way to recover binary assets.',
    parameters: obj({
      text: str('Base64 text to decode (for a .b64 file use path)'),
      path: str('File holding Base64'),
      dest: str('Workspace path for the decoded bytes'),
    }),
  },
  regex_test: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Run a regular expression over a text and get every match with its numbered and named groups and positions. Verify a pattern with it before you use it on real files.',
    parameters: obj(
      {
        pattern: str('The regular expression'),
        flags: str('Flags out of d, g, i, m, s, u, v and y (default "g")'),
        input: str('The text to test against'),
      },
      ['pattern', 'input'],
    ),
  },
  text_stats: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Count characters, words, lines, sentences, unique words and bytes of a text or a file, and estimate its reading time.',
    parameters: obj({
      text: str('Text to measure (for a file use path)'),
      path: str('File to measure, absolute or workspace-relative'),
    }),
  },
  diff_files: {
    kind: 'fs',
    profile: 'core',
    description:
      'Unified diff of two text files of the workspace: exactly what changed between two versions.',
    parameters: obj(
      {
        a: str('First file, absolute or workspace-relative'),
        b: str('Second file'),
        context: int('Context lines around each change (default 3, max 10)'),
      },
      ['a', 'b'],
    ),
  },
  color_convert: {
    kind: 'meta',
    profile: 'workflow',
    description: 'Convert a colour between HEX, RGB and HSL in one call.',
    parameters: obj(
      {
        color: str('The colour as "#rrggbb", "#rgb", "rgb(r,g,b)", "rgba(...)" or "hsl(h,s%,l%)"'),
      },
      ['color'],
    ),
  },
  url_encode: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Percent-encode text. component encodes every reserved character and is safe for query parameters; uri leaves the reserved characters of a whole URI as they are.',
    parameters: obj({ text: str('Text to encode'), mode: uriMode }, ['text']),
  },
  url_decode: {
    kind: 'meta',
    profile: 'workflow',
    description:
      'Decode percent-encoded text in the matching mode; a malformed sequence gives a plain error.',
    parameters: obj({ text: str('The encoded text'), mode: uriMode }, ['text']),
  },
  markdown_outline: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Extract the heading tree (levels 1 to 6) of a Markdown file or text with line numbers and counts, to map a document before you read all of it.',
    parameters: obj({
      path: str('Markdown file, absolute or workspace-relative'),
      text: str('Or inline Markdown text'),
    }),
  },
  json_format: {
    kind: 'fs',
    profile: 'advanced',
    description:
      'Validate, pretty-print or minify JSON. Invalid JSON is reported with the line and column of the first error and its approximate path.',
    parameters: obj({
      text: str('JSON text (for a file use path)'),
      path: str('JSON file, absolute or workspace-relative'),
      action: oneOf(['pretty', 'minify', 'validate'], 'What to do (default pretty)'),
      sort: bool('Sort object keys recursively (pretty, minify)'),
      indent: int('Indent width for pretty, 1 to 8 spaces (default 2)'),
    }),
  },
} satisfies Record<string, ToolRow>
