/**
 * Fills the elements marked `data-text` in the language from `?lang=`, or else in English.
 */
const TEXTS = {
  en: { title: 'Backups', saved: 'Your files were saved to', again: 'Save again' },
}

const lang = new URLSearchParams(location.search).get('lang') ?? 'en'
for (const element of document.querySelectorAll('[data-text]'))
  element.textContent = TEXTS[lang][element.dataset.text]
