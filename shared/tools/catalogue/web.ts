import { bool, int, obj, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

const fileUrl = str('Absolute http(s) URL of the file')
const anyDest = str('Destination file: absolute, under the home folder (~/…), or workspace-relative')

export const WEB_TOOLS = {
  web_search: {
    kind: 'meta',
    profile: 'web',
    description:
      'Use to search the web (DuckDuckGo) for CURRENT facts: returns ranked URLs with snippets; read a result with web_fetch. Do NOT use it for local code or files (code_search, search_grep) or for raw API calls (http_request). Example: {query:"Node.js 22 release date"}.',
    parameters: obj({ query: str('The search query') }, ['query']),
  },
  web_fetch: {
    kind: 'meta',
    profile: 'web',
    description:
      'Use to read a web page: fetches the URL and returns the page\'s TEXT with the HTML stripped; meant for documentation, articles and references. Do NOT use it for JSON interfaces that need the exact bytes (http_request) or to save a file (web_download). Example: {url:"https://nodejs.org/api/fs.html"}.',
    parameters: obj({ url: str('Absolute http(s) URL') }, ['url']),
  },
  http_request: {
    kind: 'exec',
    profile: 'web',
    description:
      'Use for a RAW HTTP or HTTPS call with any method, headers and body, when the exact status and the first 8 KB of the response matter, as with REST interfaces. Private and loopback hosts are reached with full access only. Do NOT use it for readable page text (web_fetch) or to save files (web_download). Example: {url:"https://api.example.com/v1/items", method:"GET"}.',
    parameters: obj(
      {
        url: str('Absolute http(s) URL'),
        method: str('GET (default), HEAD, POST, PUT, PATCH or DELETE'),
        headers: {
          type: 'object',
          additionalProperties: { type: 'string' },
          description: 'Request headers as name and value; host, content-length and connection are ignored',
        },
        body: str('Request body; ignored for GET and HEAD'),
      },
      ['url'],
    ),
  },
  search_web: {
    kind: 'meta',
    profile: 'web',
    description:
      'Alias of web_search with a knob for the number of results; both use the same DuckDuckGo backend. Do NOT use it for local code or files (code_search); read a result in depth with web_fetch or http_request. Example: {query:"vite build options", max_results:5}.',
    parameters: obj(
      { query: str('The search query'), max_results: int('Most results (default 6, max 12)') },
      ['query'],
    ),
  },
  download_file: {
    kind: 'fs',
    profile: 'web',
    description:
      'Use to download a file to disk, up to 100 MB: assets, binaries, data sets and release artifacts. Do NOT use it for readable page text (web_fetch) or for a download that must be verified with its sha256 (web_download). Example: {url:"https://example.com/icons.zip", dest:"assets/icons.zip"}.',
    parameters: obj({ url: fileUrl, dest: anyDest }, ['url', 'dest']),
  },
  browser_download: {
    kind: 'fs',
    profile: 'web',
    description:
      'Fetch a URL into the workspace, up to 25 MB, with a strict list of allowed content types (documents, images, fonts, media, data); executables and scripts are refused with a plain explanation. For assets that the user asked to take from a page; take arbitrary binaries with download_file.',
    parameters: obj(
      { url: str('http or https URL to fetch'), dest: str('Destination path inside the workspace') },
      ['url', 'dest'],
    ),
  },
  image_search: {
    kind: 'meta',
    profile: 'advanced',
    description:
      'Search royalty-free images through the Openverse API, which needs no key: returns the top results with title, direct URL, licence and thumbnail. Then pick a result, fetch its URL into the workspace with browser_download or download_file, and use it in the interface or code. Being offline is reported as a network error.',
    parameters: obj(
      {
        query: str('What to search for, such as "mountain lake at dawn"'),
        max_results: int('Most results, 1 to 8 (default 8)'),
      },
      ['query'],
    ),
  },
  web_download: {
    kind: 'fs',
    profile: 'web',
    description:
      'Use to download a file from the internet to REAL disk and get the verified path, byte count, content type and sha256 (100 MB cap, 60-second time limit). By default it refuses anything but http(s), private hosts, and executable or script types. Do NOT use it for readable page text (web_fetch). http_download is an alias. Example: {url:"https://example.com/report.pdf", dest:"downloads/report.pdf"}.',
    parameters: obj(
      {
        url: fileUrl,
        dest: anyDest,
        accept: str(
          'Comma-separated list of allowed content types, such as application/pdf,image/png; anything else is refused',
        ),
        max_bytes: int('Size cap in bytes (default 104857600, which is 100 MB; never more)'),
        timeout_ms: int('Time limit in milliseconds (default 60000, max 120000)'),
        allow_unsafe_content: bool(
          "Allow executable and script content types; true only with the user's explicit approval (default false)",
        ),
      },
      ['url', 'dest'],
    ),
  },
} satisfies Record<string, ToolRow>
