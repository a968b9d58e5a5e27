import { classes } from '../../ui/classes.ts'

interface Stop<Value> {
  value: Value
  label: string
  title?: string
}

interface RailProps<Value> {
  label: string
  value: Value
  stops: readonly Stop<Value>[]
  onChange: (value: Value) => void
}

/** A few steps from less to more, from left to right in every language: a thumb to draw, or a word to press. */
export function Rail<Value extends string>({ label, value, stops, onChange }: RailProps<Value>) {
  const at = Math.max(
    0,
    stops.findIndex((stop) => stop.value === value),
  )
  const choose = (stop: Stop<Value> | undefined) => stop && stop.value !== value && onChange(stop.value)
  return (
    <div
      className="effort-rail"
      dir="ltr"
      style={{ gridTemplateColumns: `repeat(${stops.length}, minmax(0, 1fr))` }}
    >
      <input
        type="range"
        // From the middle of the first word to that of the last.
        style={{ marginInline: `calc(50% / ${stops.length} - 7px)` }}
        min={0}
        max={stops.length - 1}
        step={1}
        value={at}
        aria-label={label}
        aria-valuetext={stops[at]?.label}
        onChange={(event) => choose(stops[event.target.valueAsNumber])}
      />
      {stops.map((stop, index) => (
        <button
          key={stop.value}
          type="button"
          tabIndex={-1}
          title={stop.title}
          aria-pressed={index === at}
          className={classes(index === at && 'is-on')}
          onClick={() => choose(stop)}
        >
          {stop.label}
        </button>
      ))}
    </div>
  )
}
