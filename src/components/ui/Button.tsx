/*
 * Two buttons that share the press style and pass everything else on to the native element.
 */
import type { ComponentProps } from 'react'
import { classes } from './classes.ts'

type ButtonProps = ComponentProps<'button'> & { variant?: 'default' | 'primary' | 'ghost' | 'danger' }

export function Button({ variant = 'default', className, ...others }: ButtonProps) {
  const look = variant !== 'default' && `btn-${variant}`
  // The rest comes last, so a caller's `type="submit"` replaces "button". `className` is taken out
  // before, and therefore adds to the classes instead of replacing them.
  return <button type="button" className={classes('btn', look, 'press', className)} {...others} />
}

/** A button that shows an icon alone. It needs an `aria-label`. */
export function IconButton({
  active,
  className,
  ...others
}: ComponentProps<'button'> & { active?: boolean }) {
  return (
    <button type="button" className={classes('ibtn', 'press', active && 'is-on', className)} {...others} />
  )
}
