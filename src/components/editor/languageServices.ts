import { editor } from 'monaco-editor/editor'
import { css, json, typescript } from 'monaco-editor/languages/features/register.all'

/**
 * The editor sees one file and not the project with its packages. It reports what it can know: that a text breaks the
 * grammar of its language.
 */
export function setUpLanguages(): void {
  for (const defaults of [typescript.typescriptDefaults, typescript.javascriptDefaults]) {
    defaults.setDiagnosticsOptions({ noSemanticValidation: true, noSuggestionDiagnostics: true })
    defaults.setCompilerOptions({
      ...defaults.getCompilerOptions(),
      jsx: typescript.JsxEmit.Preserve,
      allowJs: true,
    })
  }
  // Settings of tools are JSON with comments.
  const { jsonDefaults } = json
  jsonDefaults.setDiagnosticsOptions({
    ...jsonDefaults.diagnosticsOptions,
    allowComments: true,
    comments: 'ignore',
    trailingCommas: 'ignore',
  })
  // Frameworks have rules of their own, such as "@tailwind".
  for (const defaults of [css.cssDefaults, css.scssDefaults, css.lessDefaults]) {
    const lint = { ...defaults.options.lint, unknownAtRules: 'ignore' }
    defaults.setOptions({ ...defaults.options, lint })
  }
  editor.onDidChangeMarkers((changed) => {
    for (const { path } of changed) if (path.endsWith('.prisma')) clearMarkers(path)
  })
}

/** A language that is only borrowed has errors where there are none. */
function clearMarkers(path: string): void {
  for (const model of editor.getModels().filter(({ uri }) => uri.path === path))
    for (const { owner } of editor.getModelMarkers({ resource: model.uri }))
      editor.setModelMarkers(model, owner, [])
}
