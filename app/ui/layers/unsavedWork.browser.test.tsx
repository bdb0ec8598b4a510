/*
 * Types into real forms in a browser, then tries to get away by Back, another page, a reload or
 * closing the dialog, and checks whether the question comes up. The tests watch three things: the
 * question on screen, a spy that stands for the leaving, and the history steps that get past the
 * layers. Held work and the browser history are shared by the whole window, so each test starts by
 * pushing two entries of its own.
 */
import '../ui.css'
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Button } from '../controls/Button'
import { TextField } from '../form/TextField'
import { useForm } from '../form/useForm'
import { show } from '../testing'
import { Dialog } from './Dialog'
import { hasUnsavedWork, leaveDialog, leavePage, leaveWork } from './unsavedWork'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = page.getByRole('textbox', { name: 'Address' })
const question = page.getByRole('alertdialog', { name: 'Leave without saving?' })

/** What the page router hears: every step that no layer took. */
let routed: unknown[] = []
/**
 * Layers hear popstate first, in the capture phase, and stop the steps they take. What arrives
 * here carries the state of the entry that was reached.
 */
const hear = (event: PopStateEvent) => routed.push(event.state?.page)

beforeEach(() => {
  history.pushState({ page: 'customers', depth: 0 }, '')
  // Depth 1 matters: at depth 0, Back with work on the page itself is blocked without a question.
  history.pushState({ page: 'addresses', depth: 1 }, '')
  routed = []
  window.addEventListener('popstate', hear)
  return () => window.removeEventListener('popstate', hear)
})

/**
 * A cancelled event makes dispatchEvent return false, so true means that some listener would hold
 * the reload up.
 */
const isReloadAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

/** A page with a form in it, and a dialog that has nothing to do with what is typed there. */
function AddressPage({ save = () => {} }: { save?: () => unknown }) {
  const form = useForm({ initial: { address: '' }, save })
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <TextField label="Address" {...form.field('address')} />
      <Button onClick={form.submit}>Save</Button>
      <Button onClick={() => setOpen(true)}>Help</Button>
      <Dialog open={isOpen} title="Help" onClose={() => setOpen(false)} />
    </>
  )
}

test('a page with typed work asks once, on every way out, and is left after "Leave"', async () => {
  const leave = vi.fn()
  show(<AddressPage />)
  leavePage(leave)
  expect([leave.mock.calls.length, hasUnsavedWork(), isReloadAsked()]).toEqual([1, false, false])

  await field.click()
  await userEvent.keyboard('12 Galle Road')
  expect([hasUnsavedWork(), isReloadAsked()]).toEqual([true, true])
  for (const go of [() => history.back(), () => leavePage(leave), () => leaveWork(leave)]) {
    // Not awaited: the promise of leaveWork settles after the answer, which the next line gives.
    void go()
    await question.getByRole('button', { name: 'Stay' }).click()
    await expect.element(question).not.toBeInTheDocument()
  }
  // The one call is from the empty page above; three times "Stay" added none.
  expect([leave.mock.calls.length, routed]).toEqual([1, []])

  void leaveWork(leave)
  await question.getByRole('button', { name: 'Leave' }).click()
  await expect.poll(() => leave).toHaveBeenCalledTimes(2)
  // Must run within the second (LEAVING_MS) in which the work is let go; after it the work is held
  // again, which the next poll waits for.
  expect(isReloadAsked()).toBe(false)
  // The change of branch has failed, say.
  await expect.poll(isReloadAsked, { timeout: 3000 }).toBe(true)

  history.back()
  await question.getByRole('button', { name: 'Leave' }).click()
  // One entry, although closing layers step back too: those steps are swallowed.
  await expect.poll(() => routed).toEqual(['customers'])
})

test('a dialog of settings asks only for what is typed in it, whichever way it is closed', async () => {
  function Settings() {
    const [isOpen, setOpen] = useState(false)
    return (
      <>
        <Button onClick={() => setOpen(true)}>Settings</Button>
        <Dialog open={isOpen} title="Settings" onClose={() => leaveDialog(() => setOpen(false))}>
          <AddressPage />
        </Dialog>
      </>
    )
  }
  show(<Settings />)
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  await button('Settings').click()
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()

  await button('Settings').click()
  await field.click()
  await userEvent.keyboard('Kandy{Escape}')
  await question.getByRole('button', { name: 'Stay' }).click()
  await expect.element(field).toHaveValue('Kandy')
  // Back is taken twice here: the typed work blocks it and asks, then "Leave" steps back again and
  // the dialog closes, with nothing held any more.
  for (const close of [() => button('Close').click(), () => history.back()]) {
    await close()
    await question.getByRole('button', { name: 'Leave' }).click()
    await expect.element(dialog).not.toBeInTheDocument()
    await button('Settings').click()
    await field.click()
    // Gives the next round something to lose.
    await userEvent.keyboard('Galle')
  }
})

test('nobody is asked when nothing is lost: a dialog over the page, a form just saved', async () => {
  show(<AddressPage />)
  await field.click()
  await userEvent.keyboard('Kandy')
  await button('Help').click()
  // The dialog lies above the page's work, so it takes this step and the work stays held.
  history.back()
  await expect.element(page.getByRole('dialog', { name: 'Help' })).not.toBeInTheDocument()
  await expect.element(question).not.toBeInTheDocument()

  const leave = vi.fn()
  await button('Save').click()
  await expect.poll(hasUnsavedWork).toBe(false)
  leavePage(leave)
  expect(leave).toHaveBeenCalledOnce()

  await field.click()
  // Work that has ended cannot be held again; a changed value creates a new one.
  await userEvent.keyboard('!')
  expect(hasUnsavedWork()).toBe(true)
})

test('"Cancel" in a dialog that leaves its page with it asks nothing', async () => {
  const leave = vi.fn()
  function CountPage() {
    const [isOpen, setOpen] = useState(true)
    function cancel() {
      setOpen(false)
      // The work is still held at this moment, so leavePage waits for the layers to settle and
      // looks again. By then the form has unmounted and its work has ended.
      leavePage(leave)
    }
    return isOpen && <CountDialog onCancel={cancel} />
  }
  function CountDialog({ onCancel }: { onCancel: () => void }) {
    const form = useForm({ initial: { address: '' }, save: () => {} })
    return (
      <Dialog open title="Count" onClose={onCancel} footer={<Button onClick={onCancel}>Cancel</Button>}>
        <TextField label="Address" {...form.field('address')} />
      </Dialog>
    )
  }
  show(<CountPage />)
  await field.click()
  await userEvent.keyboard('12')
  await button('Cancel').click()
  // Polled, since that wait takes at least 20 ms.
  await expect.poll(() => leave).toHaveBeenCalledOnce()
  await expect.element(question).not.toBeInTheDocument()
})
