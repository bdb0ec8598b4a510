/*
 * Checks in a real browser how dialogs, questions, menus and lists of choices share the focus,
 * Escape, presses and the Back button. An open dialog has a history entry of its own, marked by
 * `__modal`; Back takes the newest layer first and reaches the page router only when none is left.
 * Each test starts on a fresh `customers` entry, and `routed` collects the steps that came through
 * to the router. History moves asynchronously, so its results are polled for.
 */
import { useState } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Button } from '../controls/Button'
import { Select } from '../controls/Select'
import { TextField } from '../form/TextField'
import { show } from '../testing'
import { confirmDialog } from './confirmDialog'
import { Dialog } from './Dialog'
import { Menu } from './Menu'
import '../ui.css'
import { usePageModalHistory } from './usePageModalHistory'

/**
 * Exact, as a name would otherwise also match inside a longer one.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Finds no question: those have the role `alertdialog` and are looked up by it.
 */
const dialog = (name: string) => page.getByRole('dialog', { name })
const field = page.getByRole('textbox', { name: 'Name' })
const isModalEntry = () => Boolean(history.state?.__modal)

/** What the page router hears: every step that no layer took. */
let routed: unknown[] = []
const hear = (event: PopStateEvent) => routed.push(event.state?.page)

// The fresh entry gives Back a known page to land on. Vitest runs the returned function after the
// test; without it old listeners would count a step several times.
beforeEach(() => {
  history.pushState({ page: 'customers' }, '')
  routed = []
  window.addEventListener('popstate', hear)
  return () => window.removeEventListener('popstate', hear)
})

/**
 * Gives up to three layers: the dialog, its list of choices, and the question behind Save. `busy`
 * comes from outside, so that a test can change it while the dialog is open.
 */
function CustomerPage({ busy = false }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>Edit</Button>
      <Dialog
        open={open}
        busy={busy}
        title="Edit customer"
        onClose={() => setOpen(false)}
        footer={<Button onClick={() => confirmDialog({ title: 'Overwrite?', danger: true })}>Save</Button>}
      >
        <TextField label="Name" value="Nimali" onChange={() => {}} />
        <Select label="Type" options={[{ value: 1, label: 'Regular' }]} value={1} onChange={() => {}} />
      </Dialog>
    </>
  )
}

test('the focus enters a dialog, stays in it, and returns to the button that opened it', async () => {
  show(<CustomerPage />)
  await button('Edit').click()
  await expect.element(field).toHaveFocus()
  // The cross stands last in the dialog, so going back from the first field has to wrap round to
  // it, and Tab wraps forward again.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  await expect.element(button('Close')).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Edit')).toHaveFocus()
  // No lock on scrolling is left behind on the page.
  expect(document.documentElement.style.overflow).toBe('')
})

test('Escape closes the newest layer only: list of choices, question, dialog', async () => {
  show(<CustomerPage />)
  await button('Edit').click()
  await page.getByRole('combobox', { name: 'Type' }).click()
  await expect.element(page.getByRole('option', { name: 'Regular' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('option', { name: 'Regular' })).not.toBeInTheDocument()

  await button('Save').click()
  // Enter from a scanner must not say yes.
  await expect.element(button('Cancel')).toHaveFocus()
  // Escape answers the question with "no", and the focus goes one layer down, to Save and not to
  // Edit.
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  await expect.element(button('Save')).toHaveFocus()
  await expect.element(dialog('Edit customer')).toBeVisible()

  await userEvent.keyboard('{Escape}')
  await expect.element(dialog('Edit customer')).not.toBeInTheDocument()
})

test('Back closes the newest layer only, then belongs to the page router', async () => {
  show(<CustomerPage />)
  await button('Edit').click()
  await button('Save').click()
  history.back()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  await expect.element(dialog('Edit customer')).toBeVisible()
  // The question took only its own entry along; the dialog's is the present one again.
  expect(isModalEntry()).toBe(true)
  history.back()
  await expect.element(dialog('Edit customer')).not.toBeInTheDocument()
  // Both steps were used up by layers, and the page's own entry is back unchanged.
  expect(routed).toEqual([])
  expect(history.state).toEqual({ page: 'customers' })
  history.back()
  await expect.poll(() => routed).toHaveLength(1)
})

test('a dialog closed by its own button takes its history entry along', async () => {
  show(<CustomerPage />)
  const before = history.length
  for (let round = 0; round < 3; round++) {
    await button('Edit').click()
    expect(isModalEntry()).toBe(true)
    await button('Close').click()
    await expect.poll(isModalEntry).toBe(false)
  }
  // Each round adds an entry and steps back over it, and the next one overwrites what lies ahead.
  // So three rounds leave one entry more, not three.
  expect(history.length).toBe(before + 1)
  expect(routed).toEqual([])
})

test('a dialog that is saving stays open on Back, and the next Back asks again', async () => {
  const draw = show(<CustomerPage />)
  await button('Edit').click()
  // From here on the dialog's `onClose` answers `blocked` instead of closing.
  draw(<CustomerPage busy />)
  history.back()
  // Back has already left the dialog's entry, so a marked one must stand in its place for the next
  // Back to meet.
  await expect.poll(() => history.state?.__modal).toMatch(/-blocked$/)
  await expect.element(dialog('Edit customer')).toBeVisible()
  draw(<CustomerPage />)
  history.back()
  await expect.element(dialog('Edit customer')).not.toBeInTheDocument()
})

test('a page that opens over a dialog keeps its history entry, and Back leads to the page before', async () => {
  show(<CustomerPage />)
  await button('Edit').click()
  // Now the dialog's entry is no longer the present one: a step back on closing would leave
  // `bills`.
  history.pushState({ page: 'bills' }, '')
  await button('Close').click()
  // Nothing is expected to happen, so there is nothing to poll for; the pause gives an unwanted
  // step time to show.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(history.state).toEqual({ page: 'bills' })
  history.back()
  // The closed dialog's entry lay between the two pages, and a single Back must not end on it.
  await expect.poll(() => routed).toEqual(['customers'])
  expect(isModalEntry()).toBe(false)
})

test('a question that stands open is not asked a second time', async () => {
  // Both calls come before anything is drawn. The second finds the same words in `asked` and gets
  // false at once, so a single OK settles both.
  const answers = [1, 2].map(() => confirmDialog({ title: 'Clock out?' }))
  await button('OK').click()
  expect(await Promise.all(answers)).toEqual([true, false])
  await expect.poll(isModalEntry).toBe(false)
})

test('a page opened right after a confirmed question stays open', async () => {
  // The new page is pushed as soon as the answer arrives, while the question's own entry is still
  // being cleared away. That clearing must not take the new page with it.
  const leaving = confirmDialog({ title: 'Leave without saving?' }).then(() =>
    history.pushState({ page: 'bills' }, ''),
  )
  await button('OK').click()
  await leaving
  await expect.poll(() => history.state).toEqual({ page: 'bills' })
  expect(routed).toEqual([])
  history.back()
  await expect.poll(() => routed).toEqual(['customers'])
})

test('a press beside a dialog closes the list of choices first, then the dialog', async () => {
  show(<CustomerPage />)
  await button('Edit').click()
  await page.getByRole('combobox', { name: 'Type' }).click()
  const option = page.getByRole('option', { name: 'Regular' })
  await expect.element(option).toBeVisible()
  const beside = page.elementLocator(document.querySelector('.ui-overlay') as Element)
  // The corner of the overlay, clear of the centred dialog. While the list is open the dialog is
  // not the newest layer, so this press does not count as one beside it.
  await beside.click({ position: { x: 5, y: 5 } })
  await expect.element(option).not.toBeInTheDocument()
  await expect.element(dialog('Edit customer')).toBeVisible()
  await beside.click({ position: { x: 5, y: 5 } })
  await expect.element(dialog('Edit customer')).not.toBeInTheDocument()
})

/**
 * Has no dialogs, only a number of open panels, to test the history hook by itself. Each dismissal
 * lowers the number by one.
 */
function Panels() {
  const [depth, setDepth] = useState(0)
  usePageModalHistory({
    page: 'customers',
    modalPrefix: 'customers-ovl-',
    overlayDepth: depth,
    tryDismiss: () => {
      setDepth(depth - 1)
      return true
    },
  })
  return (
    <Button data-depth={depth} onClick={() => setDepth(depth + 2)}>
      Open two
    </Button>
  )
}

test('two panels opened at once are closed by Back one by one', async () => {
  show(<Panels />)
  const before = history.length
  await button('Open two').click()
  // Two levels in one step still need two entries, or the first Back would use up both. Their
  // marks end in the level, counted from 0.
  expect(history.length).toBe(before + 2)
  expect(history.state).toEqual({
    page: 'customers',
    __modal: expect.stringMatching(/^customers-ovl-\d+-1$/),
  })
  history.back()
  // From 2 to 1: the upper panel is gone, and the entry of the lower one is the present one.
  await expect.element(button('Open two')).toHaveAttribute('data-depth', '1')
  expect(history.state.__modal).toMatch(/-0$/)
  expect(routed).toEqual([])
})

test('a menu is worked by keys, and a dialog opened from it gives the focus back to its button', async () => {
  // The first entry is disabled, so both opening the menu and Home have to pass over it to Delete.
  const items = [
    { label: 'Closed', disabled: true, onSelect: () => {} },
    { label: 'Delete', onSelect: () => void confirmDialog({ title: 'Delete?' }) },
    { label: 'Export', onSelect: () => {} },
  ]
  show(<Menu label="Page actions" trigger={<Button>Actions</Button>} items={items} />)
  await button('Actions').click()
  await expect.element(page.getByRole('menuitem', { name: 'Delete' })).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(page.getByRole('menuitem', { name: 'Export' })).toHaveFocus()
  await userEvent.keyboard('{Home}{Enter}')
  // This question has no `danger`, so the focus begins at OK and not at Cancel.
  await expect.element(button('OK')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  // The menu gave the focus back to its button before the action ran, so the question returns it
  // there and not to an entry that is gone.
  await expect.element(button('Actions')).toHaveFocus()
  await expect.poll(isModalEntry).toBe(false)
})

test('a held Enter neither answers the question that it opens nor opens it again', async () => {
  await show(<CustomerPage />)
  await button('Edit').click()
  const question = page.getByRole('alertdialog')
  button('Save').element().focus()
  // Four key presses without a release between them. The first opens the question with the focus
  // on Cancel, where the repeats would answer it at once.
  await userEvent.keyboard('{Enter>4/}')
  await expect.element(question).toBeVisible()
  // A new press does answer, with "no". The focus is then back on Save, where the repeats would
  // ask again.
  await userEvent.keyboard('{Enter>4/}')
  await expect.element(question).not.toBeInTheDocument()
  await expect.element(button('Save')).toHaveFocus()
})

test('a dialog that a double click opened keeps the focus in its first field', async () => {
  await show(<CustomerPage />)
  // The second press lands on the overlay that the first has opened. Unless dropped, it would take
  // the focus out of the field.
  await button('Edit').dblClick()
  await expect.element(field).toHaveFocus()
})

test('the second half of a double tap that closed a dialog presses nothing in the one below', async () => {
  await show(<CustomerPage />)
  await button('Edit').click()
  await button('Save').click()
  await button('Cancel').click()
  // Made by hand, to put the second half exactly on the cross. `detail: 2` marks it as such, and
  // `cancelable` lets `defaultPrevented` show that it was dropped.
  const tap = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 2 })
  // The last click was in the question's overlay, not in this one, which is how `dropStrayClick`
  // knows that it was not aimed here.
  button('Close').element().dispatchEvent(tap)
  expect(tap.defaultPrevented).toBe(true)
  await expect.element(dialog('Edit customer')).toBeVisible()
})
