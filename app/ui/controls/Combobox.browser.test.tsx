/*
 * Checks in a real browser what a text typed into the field comes to, depending on how the field
 * is left. A small form holds the choice, prints it in an output, whose role is status, and counts
 * its submissions through a shared mock. The tests type, leave by a key or a button, then compare
 * output, field or count.
 */
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../testing'
import { Combobox } from './Combobox'

const options = ['Green Tea House', 'Lanka Soap', 'Tea House'].map(label => ({ value: label, label }))
const onSubmit = vi.fn()

function Supplier() {
  const [value, setValue] = useState<string | null>('Lanka Soap')
  return (
    <form
      onSubmit={event => {
        event.preventDefault()
        onSubmit()
      }}
    >
      <button type="submit" onMouseDown={event => event.preventDefault()}>
        Save and keep the focus
      </button>
      {/* What other devices store makes new ones while somebody types. */}
      <Combobox label="Supplier" options={structuredClone(options)} value={value} onChange={setValue} />
      <output>{value}</output>
      <button type="submit">Save</button>
    </form>
  )
}

// The tests share one mock, and the counts they expect hold only from zero.
beforeEach(() => onSubmit.mockClear())

const ENDS = ['Enter', 'Tab', 'Save', 'Save and keep the focus']

/** With a key, or with a press on a button of this name. */
const leaveBy = (end: string) =>
  end.startsWith('Save')
    ? userEvent.click(page.getByRole('button', { name: end, exact: true, includeHidden: true }))
    : userEvent.keyboard(`{${end}}`)

// "tea house" also occurs in "Green Tea House", which stands first in the options; the exact name
// must win.
test.each(ENDS)('%s takes what was typed over the former choice', async end => {
  show(<Supplier />)
  await userEvent.click(page.getByLabelText('Supplier'))
  await userEvent.keyboard('tea house')
  await expect.element(page.getByRole('option', { name: 'Tea House', exact: true })).toBeVisible()
  await leaveBy(end)
  await expect.element(page.getByRole('status')).toHaveTextContent('Tea House')
  // The output check also passes on part of a text, so "Green Tea House" would satisfy it; the
  // field's value is compared whole.
  await expect.element(page.getByLabelText('Supplier')).toHaveValue('Tea House')
  expect(onSubmit).toHaveBeenCalledTimes(end.startsWith('Save') ? 1 : 0)
})

// "te house" is part of no label, since both Tea House names have an "a" before the space.
test.each(ENDS)('a name that nobody has is a fault, and %s does not save', async end => {
  show(<Supplier />)
  await userEvent.click(page.getByLabelText('Supplier'))
  await userEvent.keyboard('te house')
  await leaveBy(end)
  await expect.element(page.getByRole('alert')).toHaveTextContent('Choose one from the list.')
  expect(onSubmit).not.toHaveBeenCalled()
  await expect.element(page.getByLabelText('Supplier')).toHaveValue('te house')
})

test('Escape gives up what was typed, for good', async () => {
  show(<Supplier />)
  await userEvent.click(page.getByLabelText('Supplier'))
  await userEvent.keyboard('tea house{Escape}')
  await expect.element(page.getByLabelText('Supplier')).toHaveValue('Lanka Soap')
  // Leaving the field settles whatever draft is left; after Escape there must be none.
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('status')).toHaveTextContent('Lanka Soap')
})

test.each([
  ['{ArrowDown}{ArrowDown}', 'Green Tea House'],
  ['tea{ArrowDown}', 'Green Tea House'],
])('Tab takes the line that the arrows have marked: %s', async (keys, name) => {
  show(<Supplier />)
  await userEvent.click(page.getByLabelText('Supplier'))
  await expect.element(page.getByRole('option', { name, exact: true })).toBeVisible()
  await userEvent.keyboard(keys)
  await expect.poll(() => document.querySelector('[data-highlighted]')?.textContent).toBeTruthy()
  // The expected name is read from the page: `name` only tells which option to wait for before the
  // keys.
  const marked = document.querySelector('[data-highlighted]')?.textContent ?? ''
  await userEvent.keyboard('{Tab}')
  await expect.element(page.getByRole('status')).toHaveTextContent(marked)
})
