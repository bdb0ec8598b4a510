/** Where a page has its words. Whole blocks, so that a list of any length costs one look. */
const BLOCKS = 'main > *, header, nav, .version-badge'
const LOOK_EVERY_MS = 200

/** Tells a background how far a point of its canvas is from the nearest words. */
export function watchWords(canvas: HTMLCanvasElement) {
  const surface = canvas.closest('.appearance-surface')
  let boxes: DOMRect[] = []
  let origin = { left: 0, top: 0 }
  let lookedAt = Number.NEGATIVE_INFINITY
  return {
    look(now: number): void {
      if (now - lookedAt < LOOK_EVERY_MS) return
      lookedAt = now
      origin = canvas.getBoundingClientRect()
      const blocks = [...(surface?.querySelectorAll(BLOCKS) ?? [])]
      boxes = blocks.map(block => block.getBoundingClientRect()).filter(({ width }) => width > 0)
    },
    /** Takes away what was drawn behind them. */
    wipe(context: CanvasRenderingContext2D): void {
      for (const { left, top, width, height } of boxes)
        context.clearRect(left - origin.left, top - origin.top, width, height)
    },
    /** In pixels; 0 and less behind them. */
    distanceAt(canvasX: number, canvasY: number): number {
      const x = canvasX + origin.left
      const y = canvasY + origin.top
      let nearest = Number.POSITIVE_INFINITY
      for (const { left, right, top, bottom } of boxes)
        nearest = Math.min(nearest, Math.max(left - x, x - right, top - y, y - bottom))
      return nearest
    },
  }
}
