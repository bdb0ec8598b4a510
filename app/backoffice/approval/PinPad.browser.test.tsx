/*
 * Types into the pad with made-up key times, to check that it tells a scanner from a hand, ignores
 * a digit typed on after a full PIN, and forgets an unfinished one.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { Dialog } from '../../ui/layers/Dialog'
import { show } from '../../ui/testing'
import { PinPad } from './PinPad'

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
const tried = vi.fn()

function SignIn() {
  const [fault, setFault] = useState('')
  async function enter(pin: string) {
    tried(pin)
    setFault(pin === '5678' ? '' : 'Invalid PIN')
  }
  return (
    <Dialog title="Sign in" onClose={() => {}}>
      <PinPad onEnter={enter} isBusy={false} fault={fault} />
    </Dialog>
  )
}

/** `at`: when the key went down, in milliseconds. */
async function press(key: string, at: number) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  // `timeStamp` is read-only on events, so an own property covers it. The pad measures gaps by it,
  // while its timers run in real time.
  Object.defineProperty(event, 'timeStamp', { value: at })
  document.activeElement?.dispatchEvent(event)
  // Lets React render, so that the next key finds the digits so far.
  await pause(0)
}

test('neither goods that are scanned nor one stray digit keep the right PIN out', async () => {
  show(<SignIn />)
  await expect.element(page.getByText('Enter PIN')).toBeVisible()
  // The sticker of some goods has as many digits as a PIN.
  for (const [round, code] of ['4791234567897', '4711'].entries()) {
    for (const [index, key] of [...code, 'Enter'].entries()) await press(key, 700 * round + 10 * index)
    // Longer than the 100 ms for which the pad holds back a full PIN, so an entry that was not
    // called off would show up in `tried`.
    await pause(200)
  }
  expect(tried).not.toHaveBeenCalled()

  for (const [index, key] of [...'9567'].entries()) await press(key, 2000 + 250 * index)
  await expect.element(page.getByText('Invalid PIN')).toBeVisible()
  // Comes 250 ms after the last digit and must be dropped. If it counted, the next try would be
  // 8567.
  await press('8', 3000)
  for (const [index, key] of [...'5678'].entries()) await press(key, 4000 + 250 * index)
  await expect.poll(() => tried.mock.calls).toEqual([['9567'], ['5678']])
  await expect.element(page.getByRole('img', { name: '0 of 4 digits' })).toBeInTheDocument()

  for (const key of '12') await press(key, 6000)
  await expect.element(page.getByRole('img', { name: '2 of 4 digits' })).toBeInTheDocument()
  await expect
    .element(page.getByRole('img', { name: '0 of 4 digits' }), { timeout: 9000 })
    .toBeInTheDocument()
})
