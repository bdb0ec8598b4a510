/*
 * Types figures and scanned codes into number fields at made-up times, to check that guardFigures
 * takes a code out again and leaves a hand's figure alone. The times decide the outcome, since
 * fieldScans tells a scanner from a hand by the gaps between keys. guardFigures returns its own
 * removal, which goes to onTestFinished so that no guard outlives its test.
 */
import { useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { press, show } from '../testing'
import { undoIfScanned, writeInto } from './fieldScans'
import { guardFigures } from './guardFigures'
import { NumberField } from './NumberField'

/**
 * One mock serves the whole file, so the first table, which expects no call, stands before the
 * tests that submit.
 */
const submit = vi.fn()

function Amount({ given = null }: { given?: number | null }) {
  const [amount, setAmount] = useState(given)
  return (
    <form onSubmit={submit}>
      <NumberField label="Amount" value={amount} onChange={setAmount} />
    </form>
  )
}

test.each([
  ['fast, without Enter', 5, [], 0],
  ['slow, with Enter', 60, ['Enter'], 0],
  ['held up near its beginning', 5, ['Enter'], 2],
  ['held up in its middle', 5, ['Enter'], 6],
  ['held up near its end', 5, ['Enter'], 11],
  ['right after the figure', 5, ['Enter'], 0, 1250],
  ['with letters', 5, ['Enter'], 0, 5000, 'AB12CD34'],
])('no bar code becomes an amount: %s', (_, gap, last, pauseAt, begin = 5000, code = '4791234567897') => {
  const tell = vi.fn()
  onTestFinished(guardFigures(tell))
  show(<Amount />)
  const field = page.getByLabelText('Amount').element() as HTMLInputElement
  for (const [position, key] of [...'12500000'].entries()) press(field, key, position * 150)
  // The key at pauseAt and those after it come 200 ms later. With a gap of 5 and a pauseAt of 2
  // they fall at 5000, 5005, 5210 and so on; a pauseAt of 0 shifts the whole code and leaves no
  // pause inside it.
  for (const [position, key] of [...code, ...last].entries())
    press(field, key, begin + position * gap + (position < pauseAt ? 0 : 200))
  expect(field.value).toBe('12500000')
  expect(tell).toHaveBeenCalledOnce()
  expect(submit).not.toHaveBeenCalled()
})

test.each([
  ['at once', false],
  ['after another click', true],
])(
  'a figure that is typed after a scan was refused takes the place of the marked one: %s',
  async (_, isClicked) => {
    onTestFinished(guardFigures(vi.fn()))
    show(<Amount given={250} />)
    const field = page.getByLabelText('Amount')
    await field.click()
    const input = field.element() as HTMLInputElement
    for (const [position, key] of [...'4791234567897', 'Enter'].entries())
      press(input, key, 5000 + position * 5)
    expect(input.value).toBe('250.00')
    if (isClicked) await field.click()
    // putBack restores the mark along with the text, so 180 replaces 250.00 instead of joining it.
    // Three keys are fewer than SHORTEST_RUN, so they are no scan at any pace.
    for (const [position, key] of [...'180'].entries()) press(input, key, 9000 + position * 150)
    expect(input.value).toBe('180')
  },
)

test('the code of a very slow scanner is no count of notes', () => {
  const tell = vi.fn()
  onTestFinished(guardFigures(tell))
  // guardFigures looks for this class. It judges by the keys and not by the field's value, which
  // here stops at six characters, long before the code is complete.
  show(
    <div className="ui-input--number">
      <input aria-label="Rs. 5,000" maxLength={6} />
    </div>,
  )
  const field = page.getByLabelText('Rs. 5,000').element() as HTMLInputElement
  for (const [position, key] of [...'4791111111111'].entries()) press(field, key, 5000 + position * 130)
  expect(field.value).toBe('')
  expect(tell).toHaveBeenCalledOnce()
})

test('a figure that gets the first digit of a scan from elsewhere in its form is as before', () => {
  const field = () => page.getByLabelText('Quantity').element() as HTMLInputElement
  const takeDigit = () => {
    // The button's key belongs to no field, so putBack first returns the input to 244, which it
    // held when the second digit came. This undo runs after that and makes it 24.
    undoIfScanned(() => writeInto(field(), '24'))
    writeInto(field(), '244')
  }
  onTestFinished(guardFigures(vi.fn()))
  show(
    <div className="ui-input--number">
      <button type="button" onKeyDown={takeDigit}>
        Notes
      </button>
      <input aria-label="Quantity" defaultValue="24" />
    </div>,
  )
  const first = new KeyboardEvent('keydown', { key: '4', bubbles: true })
  Object.defineProperty(first, 'timeStamp', { value: 5000 })
  page.getByRole('button').element().dispatchEvent(first)
  field().setSelectionRange(3, 3)
  for (const [position, key] of [...'791234567897'].entries()) press(field(), key, 5005 + position * 5)
  expect(field().value).toBe('24')
})

test('a quick hand that ends each figure with Enter is no scanner', () => {
  const tell = vi.fn()
  onTestFinished(guardFigures(tell))
  show(<Amount />)
  const field = page.getByLabelText('Amount').element() as HTMLInputElement
  // Keeps the browser from sending the form and leaving the page. The mockClear in the next test
  // drops the calls but not this.
  submit.mockImplementation(event => event.preventDefault())
  for (const [position, digit] of [...'211020001'].entries()) {
    press(field, digit, 5000 + position * 100)
    // Enter ends a run, so each digit stands alone and the nine never add up to a code.
    press(field, 'Enter', 5050 + position * 100)
  }
  expect(field.value).toBe('211020001')
  expect(tell).not.toHaveBeenCalled()
})

test('what was typed into the field before is no part of a code', () => {
  const tell = vi.fn()
  onTestFinished(guardFigures(tell))
  show(
    <>
      <input aria-label="Date" />
      <Amount />
    </>,
  )
  submit.mockClear()
  const [date, amount] = ['Date', 'Amount'].map(label => page.getByLabelText(label).element())
  // The dots keep the date from passing for digits that led on to the next field, so the change of
  // field starts a new run and the Enter ends just 'much'.
  for (const [position, key] of [...'30.06.2090'].entries())
    press(date as HTMLInputElement, key, 5000 + position)
  for (const [position, key] of [...'much', 'Enter'].entries())
    press(amount as HTMLInputElement, key, 5040 + position)
  expect(submit).toHaveBeenCalledOnce()
  expect(tell).not.toHaveBeenCalled()
})
