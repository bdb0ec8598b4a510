import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../testing'
import { NumberField } from './NumberField'

function Amount({ heard }: { heard: (number | null)[] }) {
  const [value, setValue] = useState<number | null>(1250.5)
  return (
    <NumberField
      label="Amount"
      value={value}
      onChange={next => {
        heard.push(next)
        setValue(next)
      }}
    />
  )
}

test('an amount is typed over, takes two decimals and nothing else, and is grouped when left', async () => {
  const heard: (number | null)[] = []
  show(<Amount heard={heard} />)
  const field = page.getByRole('textbox', { name: 'Amount' })
  await expect.element(field).toHaveValue('1,250.50')
  await userEvent.keyboard('{Tab}2x0-00.755')
  await expect.element(field).toHaveValue('2000.75')
  await userEvent.keyboard('{Tab}')
  await expect.element(field).toHaveValue('2,000.75')
  await field.fill('')
  expect(heard.at(-1)).toBeNull()
})
