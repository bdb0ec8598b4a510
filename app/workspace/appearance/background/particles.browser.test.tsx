import { expect, test } from 'vitest'
import { show } from '../../../ui/testing'
import { createParticles } from './particles'

test('specks float beside the words of a page and never behind them', () => {
  show(
    <div className="appearance-surface" style={{ position: 'relative' }}>
      <canvas width={400} height={400} style={{ display: 'block' }} />
      <main style={{ position: 'absolute', left: 100, top: 100 }}>
        <form style={{ width: 200, height: 200 }} />
      </main>
    </div>,
  )
  const canvas = document.querySelector('canvas')
  const context = canvas?.getContext('2d')
  if (!canvas || !context) throw new Error('No canvas')
  const stage = { context, width: 400, height: 400, isNarrow: true, isLight: false }
  const specks = createParticles(canvas, ['#ff0000', '#ff0000'], 1)
  specks.layOut(stage)
  specks.draw(stage, performance.now(), 16)
  specks.stop()
  const isDrawnIn = (from: number, size: number) =>
    context.getImageData(from, from, size, size).data.some(Boolean)
  expect([isDrawnIn(0, 400), isDrawnIn(100, 200)]).toEqual([true, false])
})
