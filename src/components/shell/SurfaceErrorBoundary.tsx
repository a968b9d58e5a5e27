/*
 * Catches an error thrown while the children render, logs it under the surface's name and draws a
 * notice in their place. One state value decides what is drawn: null lets the children through,
 * and a value that is not null brings the notice. React first calls getDerivedStateFromError to
 * set that value, then componentDidCatch to log it. The retry button puts null back, so the
 * children are mounted anew and may fail again. Errors in event handlers and promises do not come
 * this way.
 */
import { Component, type ReactNode } from 'react'
import { logPageError } from '../../boot/logPageError.ts'
import { pickLang } from '../../i18n/translator.ts'
import { errorTextOf } from '../../lib/errors.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { Modal } from '../ui/Modal.tsx'

interface Props {
  /** The surface's name. */
  surface: string
  /** For a dialog: what went wrong is told in its place, and can be closed. */
  onClose?: (() => void) | undefined
  children: ReactNode
}

/** Stands in for one surface when drawing it has failed. The rest of the window goes on. */
export class SurfaceErrorBoundary extends Component<Props, { error: unknown }> {
  override state = { error: null }

  static getDerivedStateFromError(error: unknown) {
    // Null means "no error" here, so a thrown null or undefined must become something else, or
    // render would go straight back to the failing children.
    return { error: error ?? 'unknown' }
  }

  override componentDidCatch(error: unknown) {
    logPageError(`surface-crash[${this.props.surface}]`, error)
  }

  override render() {
    const { error } = this.state
    const { surface, onClose, children } = this.props
    if (error === null) return children
    // A class cannot use hooks, so the language is read once per draw; a change of language alone
    // does not redraw the notice.
    const { language } = useAppStore.getState().settings
    const notice = (
      <div className="surface-error" role="alert">
        <strong>
          {pickLang(language, {
            en: `This section could not be shown (${surface}) — the rest of the app works`,
            ar: `تعذّر عرض هذا القسم (${surface}) — بقية التطبيق تعمل`,
          })}
        </strong>
        <code dir="auto">{errorTextOf(error)}</code>
        <Button onClick={() => this.setState({ error: null })}>
          {pickLang(language, { en: 'Try again', ar: 'أعد المحاولة' })}
        </Button>
      </div>
    )
    // Closing is left to the owner: onClose does not reset the error, which stays until a retry or
    // until the boundary is unmounted.
    if (!onClose) return notice
    return (
      <Modal
        open
        onClose={onClose}
        title={pickLang(language, { en: 'Something went wrong', ar: 'حدث خطأ ما' })}
      >
        {notice}
      </Modal>
    )
  }
}
