/** The mark of reasoning: a small body on its way around a centre. It moves only while `live`. */
export function Orbit({ size, live }: { size: number; live: boolean }) {
  return (
    <svg
      className={live ? 'orbit is-live' : 'orbit'}
      width={size}
      height={size}
      viewBox="0 0 16 16"
      fill="none"
      aria-hidden
    >
      <circle className="orbit-path" cx="8" cy="8" r="6" />
      <circle className="orbit-core" cx="8" cy="8" r="2.2" />
      <g className="orbit-satellite">
        <circle cx="8" cy="2" r="1.6" />
      </g>
    </svg>
  )
}
