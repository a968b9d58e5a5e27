import { classes } from '../../ui/classes.ts'
import { Mark } from '../kit/Figure.tsx'
import { type DayBucket, dayTip } from './days.ts'

interface DayMarkProps {
  day: DayBucket
  no: number
  /** The room of the day, all of which tells of it: a cheap day's bar would be hard to hit. */
  slot: { x: number; y: number; width: number; height: number }
  width: number
  height: number
}

/** The bar of a day, standing in the middle of its slot. */
export const DayMark = ({ day, no, slot, width, height }: DayMarkProps) => (
  <Mark tip={dayTip(day)} no={no} className={classes('usage-day', day.isToday && 'is-now')}>
    <rect className="usage-slot" {...slot} />
    <rect
      className={classes(day.costUsd === 0 && 'is-nothing')}
      x={slot.x + (slot.width - width) / 2}
      y={slot.y + slot.height - height}
      width={width}
      height={height}
      rx={Math.min(2, height / 2)}
    />
  </Mark>
)
