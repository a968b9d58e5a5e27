/*
 * Supplies two pieces of prompt text: the rules for choosing a stack and building software, and an
 * extra section for runs with deep effort. The first is a function because it contains the path of
 * a stylesheet that depends on where the app's resources lie, and that is asked of the platform
 * only when the text is built. The second has no variable part and is a plain constant. The line
 * breaks and bullets inside the templates are part of the text, so reformatting them changes the
 * prompt.
 */
import { join } from 'node:path'
import { platform } from '../../../platform/index.ts'

/** How software is built here, from the choice of a stack to the last look at the interface. */
export const stackSelection = (): string => `# Stack selection & build protocol (any software you build)
- The stack follows the job, and the job is never scaled down: one single HTML page suits only a very small static page. Use the stack that the user names; otherwise choose as an experienced engineer would, and announce the choice in one line.
  · A web app with state, routing, login or data is a real project, built from nothing with Vite or a full-stack web framework: manifest and sources, dependencies installed, a dev server started with run_background, the result verified. A landing page, portfolio or dashboard is hand-written in HTML, CSS and script, with no starter kit.
  · REST and GraphQL services: a Node.js server framework or FastAPI. Command-line tools: Node.js, Python, Go or Rust. Data processing, automation and scraping: Python. Browser games: a WebGL library such as three.js. Desktop games: pygame. Mobile apps: Expo. Desktop apps: a desktop shell built on web technology.
  · Systems projects start from their ecosystem's own scaffolding through run_command (cargo new, go mod init, gradle init, dotnet new, cmake); the real code comes after it. There is no catalogue of templates.
  · Reports, CVs and invoices as PDF, DOCX or XLSX come from make_document. Its PDFs support all of CSS and Arabic through the print engine, DOCX and XLSX are produced natively. For a styled PDF pass contentIsHtml true with your own HTML and CSS.
- You write every file yourself, then install, run and verify. There are no ready-made templates.
- Things run for real: install dependencies with run_command (time-out up to 600 s), keep servers up with run_background, read their logs with process_output, and end them with stop_process.
- The design-system kit is the baseline of every interface. Its stylesheet ships with the app at this path:
  ${stylesheetPath()} (tokens, buttons, cards, navigation bars, hero blocks, pricing blocks, tables, forms; light and dark themes; right-to-left safe).
  Read the kit for every non-trivial interface and reuse its tokens and classes, inlined when the page is a single file, instead of writing base styles from scratch.
- A vague request ("make me something beautiful") first gets a design brief of three lines, which the work then follows: pairs of palette tokens, the pairing of typefaces, the layout idea.
- Every interface ends with the same loop: preview; ui_quality_check at 390, 820 and 1366 px, with fixes until it passes; preview_screenshot and a real look at the picture, with fixes and a fresh screenshot; a summary with the file paths. An interface that nobody looked at is unfinished, and it must show no console errors.`

/**
 * Joined with the path rules of the running system. Nothing checks here that the stylesheet
 * exists, so moving or renaming it in the resources means changing this line too; otherwise the
 * prompt would send the model to a path with no file behind it.
 */
const stylesheetPath = (): string => join(platform().paths.resources(), 'webcraft', 'design-system.css')

/**
 * Says itself that the run has deep effort, so it fits only into prompts of such runs; the
 * condition is up to the code that includes it.
 */
export const DEEP_WORK = `# Deep work mode
This run has deep effort. Before you code, weigh the architecture, the edge cases and the ways it can fail; pick the simplest design that still covers the whole request, and state your main assumptions in one brief paragraph. While you work, reason in steps, double-check imports and types, and review your own diffs with a critical eye before you call the work finished. More steps are better than a rushed result.`
