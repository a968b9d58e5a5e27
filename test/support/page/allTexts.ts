import { addTexts } from '../../../src/i18n/dictionary.ts'

// A component is tested without the surface that brings its texts.
addTexts(
  ...Object.values(
    import.meta.glob<Record<string, string[]>>('../../../src/i18n/tables/**/*.json', {
      eager: true,
      import: 'default',
    }),
  ),
)
