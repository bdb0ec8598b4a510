/*
 * Types and clicks into a real NumberField in the browser and checks both the text it shows and
 * the figures it reports. The small form below holds the value and feeds it back after each
 * change, so a draft has to survive the round trip. Every reported figure goes into `heard`, whose
 * last entry is what a test compares.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../testing'
import { NumberField } from './NumberField'

interface AmountProps {
  heard: (number | null)[]
  hasNoZero?: boolean
  kind?: 'whole'
}

function Amount({ heard, hasNoZero, kind }: AmountProps) {
  const [value, setValue] = useState<number | null>(1250.5)
  return (
    <>
      <NumberField
        label="Amount"
        kind={kind}
        value={value}
        onChange={next => {
          // Noted before the 0 is dropped below, so `heard` has what the field said and not what
          // the form kept.
          heard.push(next)
          // With `hasNoZero`, a 0 is kept as null, as some forms do.
          setValue(hasNoZero ? next || null : next)
        }}
      />
      <button type="button" onMouseDown={event => event.preventDefault()} onClick={() => setValue(1250.5)}>
        Refuse
      </button>
    </>
  )
}

test('an amount is typed over, takes two decimals and nothing else, and is grouped when left', async () => {
  const heard: (number | null)[] = []
  show(<Amount heard={heard} />)
  const field = page.getByRole('textbox', { name: 'Amount' })
  await expect.element(field).toHaveValue('1,250.50')
  await userEvent.keyboard('{Tab}x2x0-00.755')
  await expect.element(field).toHaveValue('2000.75')
  await userEvent.keyboard('{Tab}')
  await expect.element(field).toHaveValue('2,000.75')
  await field.fill('')
  expect(heard.at(-1)).toBeNull()
})

// Tab marks the whole figure, so plain keys replace it. The last two rows edit the grouped text
// instead: deleting the 2 of 1,250.50 leaves 1,50.50, whose comma must still count as grouping,
// which gives 150.5.
test.each([
  ['12,50', 12.5],
  [',5', 0.5],
  ['1,000', 1000],
  ['1,250,000.5', 1_250_000.5],
  ['1,00,000', 100_000],
  ['{End}{Backspace}{Backspace}{Backspace}{Backspace}', 125],
  ['{Home}{ArrowRight}{ArrowRight}{Delete}', 150.5],
])('the keys %s give %d: a comma groups thousands or is the point', async (keys, amount) => {
  const heard: (number | null)[] = []
  show(<Amount heard={heard} />)
  await expect.element(page.getByRole('textbox', { name: 'Amount' })).toHaveValue('1,250.50')
  await userEvent.keyboard(`{Tab}${keys}`)
  expect(heard.at(-1)).toBe(amount)
})

test('a click into a figure that has the focus already does not mix the old one with the new; later ones place the caret', async () => {
  const heard: (number | null)[] = []
  show(<Amount heard={heard} />)
  const field = page.getByRole('textbox', { name: 'Amount' })
  await userEvent.keyboard('{Tab}')
  const { width, height } = field.element().getBoundingClientRect()
  const clickAt = (x: number) => field.click({ position: { x, y: height / 2 } })
  // Before the digits, and on them.
  await clickAt(4)
  // The second click must leave the figure marked, or 2400 would be typed into the old digits.
  await clickAt(width - 30)
  await userEvent.keyboard('2400')
  await clickAt(width - 30)
  await userEvent.keyboard('{Home}1')
  expect(heard.at(-1)).toBe(12_400)
  // Whoever has seen his mistake may click twice.
  await clickAt(4)
  await clickAt(4)
  await userEvent.keyboard('42')
  expect(heard.at(-1)).toBe(42)
  // A refusal has put the old figure back.
  await page.getByRole('button', { name: 'Refuse' }).click()
  // The button's mouse-down is prevented, so the field kept the focus and was never left. The
  // figure put back must be typed over all the same.
  await clickAt(4)
  await userEvent.keyboard('3')
  expect(heard.at(-1)).toBe(3)
})

// On the way to 0.05 the form holds null for "0", "0." and "0.0". The draft stays only because
// null and 0 count as equal there.
test('cents are typed also where the form takes a 0 for nothing', async () => {
  const heard: (number | null)[] = []
  show(<Amount heard={heard} hasNoZero />)
  await page.getByRole('textbox', { name: 'Amount' }).click()
  await userEvent.keyboard('0.05')
  expect(heard.at(-1)).toBe(0.05)
})

test('a weight is typed as the scale shows it', async () => {
  const heard = vi.fn()
  show(<NumberField label="Weight" kind="weight" value={null} onChange={heard} />)
  await page.getByRole('textbox', { name: 'Weight' }).fill('1,250')
  expect(heard).toHaveBeenLastCalledWith(1.25)
})

// "2." is accepted and stays in the text, so the 5 after it is a decimal too many and is refused.
test('half a piece does not become five: a whole figure ends with its point', async () => {
  const heard: (number | null)[] = []
  show(<Amount heard={heard} kind="whole" />)
  await page.getByRole('textbox', { name: 'Amount' }).click()
  await userEvent.keyboard('2.5')
  expect(heard.at(-1)).toBe(2)
})
