/*
 * Checks in a real browser which option counts after letters or arrows are typed, on the open list
 * and on the closed one. A small page holds the choice and prints it in an output; its notes field
 * gives the tests a place outside the list to press.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../testing'
import { Select } from './Select'

const options = ['Perera', 'Tea House', 'Tea Garden', 'Old Mill'].map(label => ({ value: label, label }))

function Supplier() {
  const [value, setValue] = useState('Perera')
  return (
    <>
      <input aria-label="Notes" />
      <Select label="Supplier" options={options} value={value} onChange={setValue} />
      <output>{value}</output>
    </>
  )
}

// "tt" marks Tea House, then goes on to Tea Garden. In "Sunil Traders" the later T must not start
// a new name and choose Tea House.
test.each([
  ['tea', 'Tab', 'Tea House'],
  ['tea', 'Escape', 'Perera'],
  ['tea', 'Notes', 'Tea House'],
  ['{ArrowDown}', 'Tab', 'Tea House'],
  ['xyz', 'Tab', 'Perera'],
  ['Amit', 'Tab', 'Perera'],
  ['Sunil Traders', 'Notes', 'Perera'],
  ['Tea Garden', 'Tab', 'Tea Garden'],
  ['tt', 'Tab', 'Tea Garden'],
  ['old', 'Enter', 'Old Mill'],
])('%s is typed into the open list, then %s', async (typed, end, value) => {
  show(<Supplier />)
  await userEvent.click(page.getByLabelText('Supplier'))
  await userEvent.keyboard(typed)
  // On its way out of the list the pointer marks another line.
  if (end !== 'Enter') await userEvent.hover(page.getByRole('option', { name: 'Old Mill' }))
  if (end === 'Notes') await userEvent.click(page.getByLabelText('Notes'))
  else await userEvent.keyboard(`{${end}}`)
  await expect.element(page.getByRole('status')).toHaveTextContent(value)
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
})

test('a text with which no name begins chooses nobody on the closed list either', async () => {
  show(<Supplier />)
  // The first Tab reaches the notes, the second the closed list.
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.keyboard('Amit')
  await expect.element(page.getByRole('status')).toHaveTextContent('Perera')
  // Longer than the 1,000 ms after which `Select` begins a new text; sooner, "tea g" would be
  // added to "Amit" and match nothing.
  await new Promise(resolve => setTimeout(resolve, 1_100))
  await userEvent.keyboard('tea g')
  await expect.element(page.getByRole('status')).toHaveTextContent('Tea Garden')
})
