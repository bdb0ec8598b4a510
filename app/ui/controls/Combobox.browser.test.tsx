import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../testing'
import { Combobox } from './Combobox'

const options = ['Green Tea House', 'Lanka Soap', 'Tea House'].map(label => ({ value: label, label }))
const onSubmit = vi.fn()

function Supplier() {
  const [value, setValue] = useState<string | null>('Lanka Soap')
  return (
    <form onSubmit={onSubmit}>
      <Combobox label="Supplier" options={options} value={value} onChange={setValue} />
      <output>{value}</output>
    </form>
  )
}

test.each(['Enter', 'Tab'])(
  '%s takes what was typed, and does not go on with the former choice',
  async key => {
    show(<Supplier />)
    await userEvent.tripleClick(page.getByLabelText('Supplier'))
    await userEvent.keyboard('tea house')
    await expect.element(page.getByRole('option', { name: 'Tea House', exact: true })).toBeVisible()
    await userEvent.keyboard(`{${key}}`)
    await expect.element(page.getByRole('status')).toHaveTextContent('Tea House')
    expect(onSubmit).not.toHaveBeenCalled()
  },
)
