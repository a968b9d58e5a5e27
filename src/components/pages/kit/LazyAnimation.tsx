import type { AnimationItem } from 'lottie-web/build/player/lottie_light'
import { useEffect, useRef } from 'react'
import { useReducedMotion } from '../../../hooks/useReducedMotion.ts'
import { classes } from '../../ui/classes.ts'

interface LazyAnimationProps {
  /** A document that the player reads. */
  data: object
  /** Of the square that it is drawn in, in pixels. */
  size?: number
  className?: string
  ariaLabel?: string
}

/** A small drawing that moves. Its player is fetched when the first one is shown; without it the square stays empty. */
export function LazyAnimation({ data, size = 88, className, ariaLabel = 'animation' }: LazyAnimationProps) {
  const box = useRef<HTMLDivElement>(null)
  const isStill = useReducedMotion()
  useEffect(() => {
    let isOver = false
    let animation: AnimationItem | undefined
    async function start() {
      const { default: player } = await import('lottie-web/build/player/lottie_light')
      if (isOver || !box.current) return
      animation = player.loadAnimation({
        container: box.current,
        renderer: 'svg',
        loop: true,
        autoplay: !isStill,
        // The player writes into what it is given.
        animationData: structuredClone(data),
      })
      if (isStill) animation.pause()
    }
    start().catch(() => {})
    return () => {
      isOver = true
      animation?.destroy()
    }
  }, [data, isStill])
  return (
    <div
      ref={box}
      role="img"
      aria-label={ariaLabel}
      className={classes('animation', className)}
      style={{ inlineSize: size, blockSize: size }}
    />
  )
}
