/*
 * Checks in a real browser how far `RenderWindow` draws a list while its area is scrolled, and
 * when it falls back to the first 300 items. Growth comes from an observer and is polled for; a
 * reset happens during rendering and is read at once.
 */
import { expect, test } from 'vitest'
import { show } from '../testing'
import { RenderWindow } from './RenderWindow'

/**
 * Makes new objects at each call, so two lists of equal length still hold different items when
 * compared by identity.
 */
const numbers = (count: number) => Array.from({ length: count }, (_, index) => ({ index }))
const drawn = () => document.querySelectorAll('[data-item]').length

function Numbers({ items, resetKey }: { items: { index: number }[]; resetKey?: string }) {
  return (
    <div data-area style={{ height: 400, overflow: 'auto' }}>
      <RenderWindow
        items={items}
        resetKey={resetKey}
        renderItem={item => <div data-item style={{ height: 20 }}>{`Item ${item.index}`}</div>}
        renderMore={(shown, total) => <p>{`${shown} of ${total}`}</p>}
      />
    </div>
  )
}

async function scrollToEnd() {
  const area = document.querySelector('[data-area]')
  const before = drawn()
  area?.scrollTo(0, area.scrollHeight)
  // One step adds up to 200 rows of 20px, which pushes the marker far beyond the 600px margin, so
  // each scroll gives one step.
  await expect.poll(drawn).not.toBe(before)
}

test('a long list grows step by step as it is scrolled, up to its end', async () => {
  show(<Numbers items={numbers(1000)} />)
  const seen = [drawn()]
  while (drawn() < 1000) {
    await scrollToEnd()
    seen.push(drawn())
  }
  // The last step is cut to the length of the list: 900 + 200 would be 1100, but only 1000 items
  // exist.
  expect(seen).toEqual([300, 500, 700, 900, 1000])
  expect(document.querySelector('.ui-marker')).toBeNull()
})

test('a list starts from the top again when it is another list, not when it is the same one read anew', async () => {
  const items = numbers(600)
  const draw = show(<Numbers items={items} />)
  await scrollToEnd()
  expect(drawn()).toBe(500)
  draw(<Numbers items={[...items]} />)
  expect(drawn()).toBe(500)
  draw(<Numbers items={[{ index: -1 }, ...items.slice(1)]} />)
  expect(drawn()).toBe(300)

  draw(<Numbers items={items} resetKey="all" />)
  await scrollToEnd()
  // All objects are new here, yet the unchanged key alone decides, so the 500 stay.
  draw(<Numbers items={numbers(600)} resetKey="all" />)
  expect(drawn()).toBe(500)
  draw(<Numbers items={items} resetKey="soap" />)
  expect(drawn()).toBe(300)
})
