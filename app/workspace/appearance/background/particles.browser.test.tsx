/*
 * Checks on real pixels that the moving backgrounds leave the area of a form free. Particles are
 * drawn by hand for a single frame, while flow and network run through the real starter.
 */
import { expect, onTestFinished, test } from 'vitest'
import { show } from '../../../ui/testing'
import { createParticles } from './particles'
import { startBackgroundAnimation } from './startBackgroundAnimation'

/**
 * The canvas measures 400 by 400, and the form covers 100 to 300 in both directions.
 */
function showPage() {
  show(
    <div className="appearance-surface" style={{ position: 'relative' }}>
      <canvas width={400} height={400} style={{ display: 'block', width: 400, height: 400 }} />
      <main style={{ position: 'absolute', left: 100, top: 100 }}>
        <form style={{ width: 200, height: 200 }} />
      </main>
    </div>,
  )
  const canvas = document.querySelector('canvas')
  const context = canvas?.getContext('2d')
  if (!canvas || !context) throw new Error('No canvas')
  return { canvas, context }
}

test('specks float beside the words of a page and never behind them', () => {
  const { canvas, context } = showPage()
  const stage = { context, width: 400, height: 400, isNarrow: true, isLight: false }
  const specks = createParticles(canvas, ['#ff0000', '#ff0000'], 1)
  specks.layOut(stage)
  specks.draw(stage, performance.now(), 16)
  specks.stop()
  // An untouched canvas holds nothing but zeros, so one other byte proves that something was
  // drawn.
  const isDrawnIn = (from: number, size: number) =>
    context.getImageData(from, from, size, size).data.some(Boolean)
  expect([isDrawnIn(0, 400), isDrawnIn(100, 200)]).toEqual([true, false])
})

test.each(['flow', 'network'] as const)('so do the lines of %s', async background => {
  const { canvas, context } = showPage()
  onTestFinished(startBackgroundAnimation(canvas, background, ['#ff0000', '#ff0000'], 1))
  // Takes shares of the width instead of pixels, so the test holds if the starter changes the
  // resolution of the canvas.
  const isDrawnIn = (from: number, share: number) => {
    const [start, size] = [canvas.width * from, canvas.width * share]
    return context.getImageData(start, start, size, size).data.some(Boolean)
  }
  await expect.poll(() => isDrawnIn(0, 1), { timeout: 10_000 }).toBe(true)
  // The form spans 0.25 to 0.75; the test looks from 0.26 to 0.74 and so leaves a narrow edge out.
  expect(isDrawnIn(0.26, 0.48)).toBe(false)
})
