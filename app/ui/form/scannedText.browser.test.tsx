/*
 * Plays scanners and hands on the fields, buttons and lists of a form, to check that a scan leaves
 * the form as it was and that its Enter confirms nothing, except in a search field. The times
 * given to the keys tell the two apart. Some tests use press; others dispatch keydown themselves,
 * to see whether a key was stopped or to watch a list after it. Where a test installs guardTexts,
 * onTestFinished removes it again.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { Select } from '../controls/Select'
import { ToggleRow } from '../controls/ToggleRow'
import { press, show } from '../testing'
import { FormDialog } from './FormDialog'
import { ScannedField } from './ScannedField'
import { guardTexts } from './scannedText'

/**
 * The tests share it, so those that count its calls clear it first.
 */
const submit = vi.fn(async () => false)

test.each([
  ['a name', 'Sena', '4791111111111', 5, 'Sena', 0],
  ['an empty name', '', '4791111111111', 30, '', 0],
  ['letters before a late Enter', 'Sena', 'GV-8YP8-YRWR', 15, 'Sena', 0, 120],
  ['a name that a hand types', 'Sena', ' Perera', 90, 'Sena Perera', 1],
  ['a name with a year, in two quick bursts', '', 'Galle2024', 30, 'Galle2024', 1, 120, 5],
])(
  'the Enter of a scanner confirms no form: %s',
  async (_, former, typed, gap, value, times, late = 0, pauseAt = 99) => {
    submit.mockClear()
    const form = { submit, fault: '', isBusy: false, isChanged: false }
    show(
      <FormDialog title="Add customer" form={form} onClose={() => {}}>
        <input aria-label="Name" defaultValue={former} />
      </FormDialog>,
    )
    const field = page.getByLabelText('Name').element() as HTMLInputElement
    // A pauseAt of 99 lies beyond the end of each text and means no pause. With 5, the 2 of
    // Galle2024 comes at 5230, 110 ms after the e, which splits the name into two bursts.
    for (const [position, key] of [...typed].entries())
      press(field, key, 5000 + position * gap + (position < pauseAt ? 0 : 80))
    // late is added to the usual gap: the last letter of GV-8YP8-YRWR falls at 5165 and its Enter
    // at 5300.
    const end = 5000 + typed.length * gap + late
    press(field, 'Enter', end)
    // Some send it twice.
    if (times === 0) press(field, 'Enter', end + gap)
    expect(field.value).toBe(value)
    expect(submit).toHaveBeenCalledTimes(times)
  },
)

test.each([
  ['soon after it', 200, []],
  ['held up near its beginning', 200, [2]],
  ['held up twice', 200, [5, 12]],
  ['held up before its Enter', 800, [13]],
])('a scan into the midst of typing takes away nothing that a hand has typed: %s', (_, begin, pauses) => {
  const form = { submit, fault: '', isBusy: false, isChanged: false }
  show(
    <FormDialog title="Add customer" form={form} onClose={() => {}}>
      <input aria-label="Name" />
    </FormDialog>,
  )
  const field = page.getByLabelText('Name').element() as HTMLInputElement
  // The name ends in a digit, right where the digits of the code begin. A lone digit in the midst
  // of the keys is not counted as a scanner's, so the 5 has to stay.
  for (const [position, key] of [...'Kamala 5'].entries()) press(field, key, 5000 + position * 120)
  // The 5 was typed at 5000 + 7 * 120 = 5840.
  let at = 5840 + begin
  for (const [position, key] of [...'4791111111111', 'Enter'].entries()) {
    // A position in pauses comes after 300 ms instead of 30. The digits are 0 to 12, so 13 is the
    // Enter.
    at += pauses.some(one => one === position) ? 300 : 30
    press(field, key, at)
  }
  expect(field.value).toBe('Kamala 5')
})

test('a field for a code takes each scan in place of the one before, and none confirms its form', async () => {
  submit.mockClear()
  function Barcode() {
    const [code, setCode] = useState('4793333333333')
    return <ScannedField label="Barcode" value={code} onChange={setCode} />
  }
  const form = { submit, fault: '', isBusy: false, isChanged: false }
  show(
    <FormDialog title="Stickers" form={form} onClose={() => {}}>
      <Barcode />
    </FormDialog>,
  )
  const field = page.getByLabelText('Barcode')
  await field.click()
  // Round 0 begins at 0, earlier than the keys of the tests above. follow takes a clock that runs
  // back for an endless pause, so no old key joins the first code.
  for (const [round, code] of ['4795555555555', 'AB12CD34', 'CUST7', '4796666666666'].entries()) {
    for (const [place, key] of [...code, 'Enter'].entries())
      press(field.element() as HTMLInputElement, key, 1000 * round + 5 * place)
    await expect.element(field).toHaveValue(code)
  }
  expect(submit).not.toHaveBeenCalled()
})

// An email field has no selection to read or set, so its text must come back without one. A search
// field keeps the code, and its Enter does send the form.
test.each([
  ['text', 'Nimal', 'Nimal', 0],
  ['text', '', '', 0],
  ['email', 'nimal', 'nimal', 0],
  ['search', 'Soap', 'Soap4791111111111', 1],
])('nor does it confirm a form of its own: %s', async (type, former, value, times) => {
  onTestFinished(guardTexts())
  submit.mockClear()
  show(
    <form
      onSubmit={event => {
        event.preventDefault()
        void submit()
      }}
    >
      <input aria-label="Recipient" type={type} defaultValue={former} />
    </form>,
  )
  const field = page.getByLabelText('Recipient').element() as HTMLInputElement
  for (const [position, key] of [...'4791111111111', 'Enter'].entries()) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    Object.defineProperty(event, 'timeStamp', { value: 5000 + position * 20 })
    // An event made by a script types nothing and sends no form, so the loop does both itself,
    // unless the key was stopped and dispatchEvent yields false.
    if (!field.dispatchEvent(event)) continue
    if (key === 'Enter') field.form?.requestSubmit()
    else field.value += key
  }
  expect(field.value).toBe(value)
  expect(submit).toHaveBeenCalledTimes(times)
})

test.each(['Active', 'Create', 'Cancel'])(
  'a scan presses nothing in a form, whatever has the focus: %s',
  name => {
    onTestFinished(guardTexts())
    const form = { submit, fault: '', isBusy: false, isChanged: false }
    show(
      <FormDialog title="Add customer" saveLabel="Create" form={form} onClose={() => {}}>
        <ToggleRow label="Active" checked onChange={() => {}} />
      </FormDialog>,
    )
    const isTaken = [...'AB12CD34', 'Enter'].map((key, position) => {
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
      Object.defineProperty(event, 'timeStamp', { value: 5000 + position * 15 })
      return !page.getByLabelText(name).or(page.getByRole('button', { name })).element().dispatchEvent(event)
    })
    // A code with letters is known at its end, so the Enter is what has to be stopped. On a button
    // it would otherwise count as a click.
    expect(isTaken.at(-1)).toBe(true)
  },
)

test('a scan chooses nobody from a list', () => {
  onTestFinished(guardTexts())
  const options = ['Perera', 'Tea House'].map(label => ({ label, value: label }))
  function Supplier() {
    const [value, setValue] = useState('Perera')
    return <Select label="Supplier" options={options} value={value} onChange={setValue} />
  }
  show(
    <form>
      <Supplier />
    </form>,
  )
  const list = page.getByRole('combobox', { name: 'Supplier' })
  const hear = (keys: string[], at: number) => {
    for (const [position, key] of keys.entries()) {
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
      Object.defineProperty(event, 'timeStamp', { value: at + position * 15 })
      // React has to render the effect of one key before the next arrives, and before the text is
      // read.
      flushSync(() => list.element().dispatchEvent(event))
    }
  }
  hear([...'TE12AB34', 'Enter'], 5000)
  expect(list.element().textContent).toBe('Perera')
  // A lone t does choose Tea House, which shows that the list listens to letters and that Perera
  // stayed above because the scan was undone.
  hear(['t'], 9000)
  expect(list.element().textContent).toBe('Tea House')
})
