const SIDES: Readonly<Record<string, string>> = { '-': 'was', '+': 'is' }

/** The new definition of a tool: a paragraph of our own, and below it what has changed, with a sign at every line. */
export function Review({ detail }: { detail: string }) {
  const end = detail.indexOf('\n\n')
  const lines = detail.slice(end + 2).split('\n')
  return (
    <>
      <p className="approval-text">{detail.slice(0, end)}</p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll it */}
      <pre className="approval-detail" dir="ltr" tabIndex={0}>
        {lines.map((line, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a request never change
          <span key={at} data-side={SIDES[line[0] ?? '']}>
            {`${line}\n`}
          </span>
        ))}
      </pre>
    </>
  )
}
