import { Component, type ReactNode } from 'react'

interface Props {
  text: string
  children: ReactNode
}

/** Shows the text as it was typed where drawing it fails: thousands of quotes in quotes are too deep for the parser. */
export class OrAsTyped extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    const { text, children } = this.props
    if (!this.state.hasFailed) return children
    return (
      <div className="undrawn" dir="auto">
        {text}
      </div>
    )
  }
}
