/*
 * Catches errors thrown while its children are drawn and shows a message with a reload button
 * instead. React hands the error to getDerivedStateFromError, whose result becomes the state that
 * render reads.
 */
import { Component, type ReactNode } from 'react'
import { pickLang } from '../../i18n/translator.ts'
import { errorTextOf } from '../../lib/errors.ts'
import { useAppStore } from '../../store/appStore.ts'

/** Stands in for the interface when drawing it has failed. Only a reload leads back. */
export class AppErrorBoundary extends Component<{ children: ReactNode }, { error: unknown }> {
  override state = { error: null }

  static getDerivedStateFromError(error: unknown) {
    // In the state, null means that nothing has failed. A thrown null is therefore turned into a
    // text, or render would draw the failing children again.
    return { error: error ?? 'unknown' }
  }

  override render() {
    const { error } = this.state
    if (error === null) return this.props.children
    // A class can't use hooks, so the language is read once per render, without a subscription.
    const { language } = useAppStore.getState().settings
    return (
      <div className="app-error" role="alert">
        <div className="app-error-mark" aria-hidden>
          V
        </div>
        <h1>
          {pickLang(language, {
            en: 'The interface hit an unexpected error',
            ar: 'حدث خطأ غير متوقع في الواجهة',
          })}
        </h1>
        <p dir="auto">{errorTextOf(error)}</p>
        <button type="button" className="btn" onClick={() => location.reload()}>
          {pickLang(language, { en: 'Reload', ar: 'إعادة التحميل' })}
        </button>
      </div>
    )
  }
}
