import type { Stage } from './stage'

const FORGOTTEN_AFTER_MS = 2500

/** What a background moves around: the pointer, or a wandering point while there is none. */
export function followPointer(canvas: HTMLCanvasElement) {
  let x = 0
  let y = 0
  let movedAt = Number.NEGATIVE_INFINITY
  const onMove = (event: PointerEvent) => {
    const box = canvas.getBoundingClientRect()
    x = event.clientX - box.left
    y = event.clientY - box.top
    movedAt = performance.now()
  }
  const forget = () => {
    movedAt = Number.NEGATIVE_INFINITY
  }
  const root = document.documentElement
  addEventListener('pointermove', onMove, { passive: true })
  addEventListener('pointerdown', onMove, { passive: true })
  addEventListener('blur', forget)
  root.addEventListener('pointerleave', forget)

  return {
    /** `time` is that of the drawing, which runs slower or faster than the clock. */
    at({ width, height }: Stage, now: number, time: number) {
      if (now - movedAt <= FORGOTTEN_AFTER_MS) return { x, y, pull: 1 }
      return { ...wander(width, height, time), pull: 0.6 }
    },
    stop() {
      removeEventListener('pointermove', onMove)
      removeEventListener('pointerdown', onMove)
      removeEventListener('blur', forget)
      root.removeEventListener('pointerleave', forget)
    },
  }
}

export const wander = (width: number, height: number, time: number) => ({
  x: width / 2 + Math.sin(time * 0.0006) * width * 0.35,
  y: height / 2 + Math.cos(time * 0.0009) * height * 0.3,
})
