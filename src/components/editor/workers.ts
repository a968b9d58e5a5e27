import EditorWorker from 'monaco-editor/editor/editor.worker?worker'
import CssWorker from 'monaco-editor/languages/features/css/css.worker?worker'
import HtmlWorker from 'monaco-editor/languages/features/html/html.worker?worker'
import JsonWorker from 'monaco-editor/languages/features/json/json.worker?worker'
import TypeScriptWorker from 'monaco-editor/languages/features/typescript/ts.worker?worker'

type WorkerClass = new (options?: { name?: string }) => Worker

/** By the label that the editor asks with. */
const WORKERS = new Map<string, WorkerClass>([
  ['json', JsonWorker],
  ['css', CssWorker],
  ['scss', CssWorker],
  ['less', CssWorker],
  ['html', HtmlWorker],
  ['handlebars', HtmlWorker],
  ['razor', HtmlWorker],
  ['typescript', TypeScriptWorker],
  ['javascript', TypeScriptWorker],
])

/** Any language without a worker of its own gets the general one. */
export const startWorker = (label: string): Worker =>
  new (WORKERS.get(label) ?? EditorWorker)({ name: label })
