/*
 * Checks the undo history by plain calls, and the drag hook by pointer events sent to a drawn box
 * in a real browser.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { show } from '../testing'
import { createHistory } from './createHistory'
import { useDrag } from './useDrag'

test('a history keeps its last steps, a gesture as one, and a new change ends what could be redone', () => {
  const history = createHistory<number>(2)
  history.remember(0)
  history.remember(1)
  for (const before of [2, 3, 4]) history.remember(before, 'drag')
  // Past was [0, 1]; the gesture adds only 2, which pushes out 0. The third undo finds nothing and
  // returns what it was given.
  expect([history.undo(5), history.undo(2), history.undo(1), history.canUndo()]).toEqual([2, 1, 1, false])
  expect(history.redo(1)).toBe(2)
  // An undo or redo ends the gesture, so the same name is recorded again.
  history.remember(2, 'drag')
  expect([history.canRedo(), history.undo(9)]).toEqual([false, 2])
})

test.each([
  ['on Escape', () => userEvent.keyboard('{Escape}')],
  ['when the window is left', () => window.dispatchEvent(new Event('blur'))],
])('a drag follows one finger, becomes a pinch with two, and ends once %s', async (_, leave) => {
  const handlers = { onMove: vi.fn(), onEnd: vi.fn() }
  const Box = () => <div id="box" {...useDrag(handlers)} />
  show(<Box />)
  const box = document.getElementById('box') as HTMLElement // just drawn
  // Only a real pointer can be captured.
  box.setPointerCapture = () => {}
  // React listens at the root, so the events must bubble.
  const finger = (type: string, pointerId: number, clientX: number) =>
    box.dispatchEvent(new PointerEvent(type, { pointerId, clientX, bubbles: true }))

  finger('pointerdown', 1, 100)
  // Two pixels are within the slack of 3: no call.
  finger('pointermove', 1, 102)
  finger('pointermove', 1, 120)
  finger('pointerdown', 2, 140)
  // The second finger restarts the measure at 120 and 140; the spread grows from 20 to 40.
  finger('pointermove', 2, 160)
  await leave()
  finger('pointermove', 2, 300)
  finger('lostpointercapture', 2, 300)
  expect(handlers.onMove.mock.calls.flat()).toMatchObject([
    { dx: 20, isPinch: false },
    { scale: 2, isPinch: true },
  ])
  expect(handlers.onEnd.mock.calls).toEqual([[{ hasMoved: true }]])
})
