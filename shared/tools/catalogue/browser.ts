/*
 * Holds the rows that tell a model which tools drive the hidden browser, plus two for building and
 * checking interfaces. It is plain data: the key is the tool's name, the description says when to
 * call it, and the parameters are built by the schema helpers. The rows lean on one another
 * through their texts: browser_snapshot hands out numbered refs, and browser_click and
 * browser_type take such a ref as an argument. Which page a call acts on follows from tab_id or,
 * without it, from the active tab that browser_tabs sets.
 */
import { bool, int, obj, oneOf, openObj, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

/**
 * Spread into the rows that act on one page, from browser_navigate to browser_eval, and passed as
 * it is where a tool takes nothing else. It is the same object in each of them, so treat it as
 * read-only. No row lists tab_id as required, which is why the text names the default.
 * browser_close words its own tab_id: left out there, it means the whole browser and not the
 * active tab, so this text would mislead. browser_tabs and browser_network also word their own.
 */
const tab = { tab_id: str('Tab to act on (default: the active tab)') }

/**
 * With satisfies, the compiler checks each row against ToolRow and still keeps the exact keys,
 * which a type annotation would widen to string. Limits such as 300 requests or 30000 milliseconds
 * are passed to int() as part of a text, so the code that runs the tool has to apply them.
 * Likewise browser_wait_for lists no required argument, because any one of selector, text and ms
 * will do; that rule stands in its description. In the same row ms has two roles: a plain wait by
 * itself, a time budget beside selector or text.
 */
export const BROWSER_TOOLS = {
  browser_navigate: {
    kind: 'exec',
    profile: 'web',
    description:
      'Use to open a URL in your own HIDDEN browser: returns the page title and its readable text. The page is untrusted content and taints the run: dangerous shell commands afterwards need approval. Do NOT use it to open the user\'s own browser (open_path) or to fetch raw text (web_fetch). Example: {url:"https://example.com"}.',
    parameters: openObj({ url: str('http or https URL to open'), ...tab }, ['url']),
  },
  browser_snapshot: {
    kind: 'exec',
    profile: 'web',
    description:
      'Use after browser_navigate to list the page\'s interactive elements as numbered refs ([0], [1], …) with tag, type, label and link target; browser_click and browser_type take these refs. Do NOT use it for the plain page text (browser_read) or for the user\'s desktop (screenshot). Example: {} or {tab_id:"…"}.',
    parameters: openObj(tab),
  },
  browser_click: {
    kind: 'exec',
    profile: 'web',
    description:
      "Use to click the element with a ref from browser_snapshot: reports the new URL and title. Do NOT use it to click by CSS selector (browser_eval, browser_select) or on the user's desktop (desktop_control). Example: {ref:3}.",
    parameters: openObj({ ref: int("The element's index from browser_snapshot"), ...tab }, ['ref']),
  },
  browser_type: {
    kind: 'exec',
    profile: 'web',
    description:
      'Use to type text into a form field found by its ref from browser_snapshot, and optionally submit the form. Do NOT use it to type into other programs (desktop_control) or to set the clipboard (clipboard_write). Example: {ref:2, text:"ada@example.com", submit:true}.',
    parameters: openObj(
      {
        ref: int('Index of the input from browser_snapshot'),
        text: str('Text to type into the field'),
        submit: bool('Press Enter after typing, which submits the form (default false)'),
        ...tab,
      },
      ['ref', 'text'],
    ),
  },
  browser_read: {
    kind: 'exec',
    profile: 'web',
    description: "The current page's text, capped. Like every other web source it marks the run as tainted.",
    parameters: openObj(tab),
  },
  browser_screenshot: {
    kind: 'exec',
    profile: 'web',
    description:
      'Take a screenshot of the current page and attach it to the result, so that a model with vision sees the layout.',
    parameters: openObj(tab),
  },
  browser_eval: {
    kind: 'exec',
    profile: 'web',
    description:
      'Use to run JavaScript in the open page, for example to inspect the state of the DOM. It always asks for explicit approval, since it runs arbitrary code in the page. Do NOT use it for network fetches (http_request) or for commands of the operating system (run_command). Example: {expression:"document.title"}.',
    parameters: openObj(
      { expression: str('JavaScript expression to evaluate in the page, such as document.title'), ...tab },
      ['expression'],
    ),
  },
  browser_close: {
    kind: 'exec',
    profile: 'web',
    description:
      "Close the session's hidden browser and free its resources; with tab_id it closes only that tab.",
    parameters: openObj({ tab_id: str('Close only this tab') }),
  },
  browser_tabs: {
    kind: 'exec',
    profile: 'web',
    description:
      'Manage the tabs of your hidden browser: list, new (optionally with a URL), close or select. new and select set the active tab, which every other browser tool uses when it gets no tab_id. For comparing sites or keeping several pages open.',
    parameters: obj(
      {
        action: oneOf(['list', 'new', 'close', 'select'], 'What to do'),
        tab_id: str('Tab to close or select (default: the active tab)'),
        url: str('URL that a new tab opens; asks for approval'),
      },
      ['action'],
    ),
  },
  browser_network: {
    kind: 'exec',
    profile: 'web',
    description:
      'Read the network log of the open tab: method, status, type, duration, bytes and URL. Capture starts by itself on navigation. Useful for debugging the interface calls that a page makes.',
    parameters: obj({
      tab_id: str('The tab (default: the active tab)'),
      url_contains: str('Show only requests whose URL contains this text'),
      limit: int('The last N requests (default 80, max 300)'),
      clear: bool('Empty the log instead of reading it'),
    }),
  },
  browser_wait_for: {
    kind: 'exec',
    profile: 'web',
    description:
      'Wait in the open page until a selector exists, a text shows up or the milliseconds pass, never longer than 30 seconds. Use it after browser_click or browser_type on slow or single-page applications, instead of taking snapshots blindly. Give at least one of selector, text and ms.',
    parameters: openObj({
      selector: str('CSS selector that must exist in the page'),
      text: str('Text that must appear in the page body'),
      ms: int('Plain wait in milliseconds, and the time budget for selector and text (max 30000)'),
    }),
  },
  browser_select: {
    kind: 'exec',
    profile: 'web',
    description:
      'Select an option of a drop-down (select element) in the open page by value, visible label or both. Prefer it over click tricks. It reports plainly when the element does not exist or is no select element.',
    parameters: openObj(
      {
        selector: str('CSS selector of the select element'),
        value: str('Value attribute of the option'),
        label: str('Visible label of the option'),
      },
      ['selector'],
    ),
  },
  browser_console: {
    kind: 'exec',
    profile: 'web',
    description:
      'Read the recent console messages of the open page (logs, warnings, errors, and entries about the network). Use it on a broken page after browser_navigate or browser_click, before you guess.',
    parameters: obj({}),
  },
  browser_console_eval: {
    kind: 'exec',
    profile: 'web',
    description:
      'Evaluate JavaScript in the open page and get its value together with the console lines it produced. It asks for approval like browser_eval, since it runs arbitrary code in the page.',
    parameters: obj(
      {
        expression: str('JavaScript expression to evaluate, such as document.title or window.loadData()'),
      },
      ['expression'],
    ),
  },
  gen_ui: {
    kind: 'exec',
    profile: 'core',
    description:
      "Answer the user's question VISUALLY with an interactive single-file HTML widget: a small live visualisation, form, chart, comparison table or mini-application. Use it when that beats prose. Rules: one self-contained file with styles and scripts inline; no outside scripts, style sheets, fonts or images (draw charts with SVG or canvas); at most 500 pixels high; theme-aware through the CSS variables --bg, --fg and --acc, with fallbacks for light mode. Data are a snapshot: say that the user can ask for a refresh. The widget opens in the Live Preview panel and is saved under .varova/widgets/, to be reopened and edited later.",
    parameters: obj(
      {
        title: str('Short widget title, used as the page title and in the file name'),
        html: str('Full HTML document, from <!doctype html> to </html>, with no outside resources'),
      },
      ['title', 'html'],
    ),
  },
  ui_quality_check: {
    kind: 'exec',
    profile: 'core',
    description:
      'Use after you build or noticeably edit any user interface: it flags horizontal overflow, low-contrast or tiny text, a missing viewport, language or title, unlabelled controls and console errors, at phone, tablet and desktop widths. Fix every reported issue and run it again until it PASSES before you claim the work done. Do NOT use it for the user\'s desktop (desktop_control). Example: {path:"/abs/project/index.html"}.',
    parameters: obj({ path: str('An .html file, a folder holding index.html, or an http(s) URL') }, ['path']),
  },
} satisfies Record<string, ToolRow>
