/*
 * Checks the wheel handler on two strips 100 px wide with 150 px of content, where
 * `defaultPrevented` tells whether a strip took the turn.
 */
import { expect, test } from 'vitest'
import { installHorizontalWheelScroll } from './pageScroll'

test('the wheel moves a strip sideways and, at its end, the page again', () => {
  installHorizontalWheelScroll()
  document.body.innerHTML = `
    <div data-hscroll style="width:100px;overflow-x:auto"><p style="width:150px;margin:0">Drinks</p></div>
    <div id="bar" style="width:100px;overflow-x:auto"><p style="width:150px;margin:0">Table</p></div>`
  const [drinks, table] = document.querySelectorAll('p')
  const turn = (target: Element | undefined, options: WheelEventInit = {}) => {
    const event = new WheelEvent('wheel', { deltaY: 60, bubbles: true, cancelable: true, ...options })
    target?.dispatchEvent(event)
    return event.defaultPrevented
  }
  expect(turn(drinks, { shiftKey: true })).toBe(false)
  expect(turn(drinks)).toBe(true)
  // Only 50 of the 60 px are there to scroll, so the next turn moves nothing and goes to the page.
  expect(drinks?.parentElement?.scrollLeft).toBe(50)
  expect(turn(drinks)).toBe(false)
  // A strip that shows its scrollbar needs no help.
  expect(turn(table)).toBe(false)
})
