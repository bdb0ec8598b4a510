import { useEffect, useState } from 'react'
import { prefersReducedMotion } from '../../foundation/performance'

const easeOutExpo = (progress: number) => (progress >= 1 ? 1 : 1 - 2 ** (-10 * progress))

export const amountMs = (change: number) =>
  Math.min(2400, Math.max(800, 550 + 32 * Math.sqrt(Math.abs(change))))
export const billsMs = (change: number) => Math.min(1600, 480 + 140 * Math.abs(change))

/** A whole number that runs from one figure to the next. `animKey` starts it again. */
export function useCount(
  from: number,
  to: number,
  animKey: number,
  toMs: (change: number) => number,
): number {
  const [value, setValue] = useState(from)

  useEffect(() => {
    const change = to - from
    if (!change || prefersReducedMotion() || document.querySelector('.pos-reduce-motion')) return setValue(to)
    let startedAt = 0
    let frame = requestAnimationFrame(function step(now) {
      startedAt ||= now
      const progress = (now - startedAt) / toMs(change)
      setValue(progress >= 1 ? to : from + change * easeOutExpo(progress))
      if (progress < 1) frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
    // `animKey` is no value that is read here, but a reason to count again.
  }, [from, to, animKey, toMs])

  return Math.round(value)
}
