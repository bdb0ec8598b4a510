/*
 * Shows small forms in a browser and works them with clicks and keys, to pin down when a form
 * saves, refuses, keeps what was typed or asks before it is left. Keys go to whatever has the
 * focus, so a step often relies on where the one before it left the focus. Mocks stand in for
 * storing and closing, and promises that the tests settle themselves decide how long a save lasts.
 */
import '../ui.css'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { Refusal } from '../../../common/refusal'
import { Choice } from '../controls/Choice'
import { Dialog } from '../layers/Dialog'
import { leaveDialog } from '../layers/unsavedWork'
import { show } from '../testing'
import { DateField } from './DateField'
import { DateRangeField } from './DateRangeField'
import { FormDialog } from './FormDialog'
import { Message } from './Message'
import { TextField } from './TextField'
import { useForm } from './useForm'
import { useOnLeave } from './useOnLeave'

/**
 * The day is filled in from the start and the name is empty, so a bare Enter meets the check, and
 * a name is enough to pass it.
 */
function Bill({ save, onClose }: { save: (values: object) => unknown; onClose: () => void }) {
  const form = useForm({
    initial: { day: '2026-03-05', name: '' },
    // A field without a fault gets false instead of a message: with the name 'Tea', !values.name
    // is false and so is the whole entry.
    check: values => ({ name: !values.name && 'Enter a name.' }),
    save,
  })
  return (
    <FormDialog title="Bill" form={form} onClose={onClose}>
      <DateField label="Day" max="2026-12-31" {...form.field('day')} />
      <TextField label="Name" {...form.field('name')} />
    </FormDialog>
  )
}

/**
 * A locator looks for its element at each use, so these can be made before anything is shown, and
 * name also finds the field in Row.
 */
const [day, name] = [page.getByRole('textbox', { name: 'Day' }), page.getByRole('textbox', { name: 'Name' })]

test('a form points at its fault, saves once for two presses, and keeps what was typed when refused', async () => {
  let refuse = (_: Refusal) => {}
  const answer = new Promise((_, reject) => {
    refuse = reject
  })
  // The first save waits for the answer. The next one returns undefined, which counts as saved and
  // closes the dialog.
  const [save, onClose] = [vi.fn().mockReturnValueOnce(answer), vi.fn()]
  show(<Bill save={save} onClose={onClose} />)
  await userEvent.keyboard('{Enter}')
  await expect.element(name).toHaveAccessibleDescription('Enter a name.')
  await expect.element(name).toHaveFocus()

  // The fault has put the focus into the name, so Tea lands there without a click. Escape and the
  // second submit both come while the first save is pending: they may neither close the dialog nor
  // save again.
  await userEvent.keyboard('Tea{Enter}{Escape}')
  document.querySelector('form')?.requestSubmit()
  refuse(new Refusal('This bill is there already.'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('This bill is there already.')
  await expect.element(name).toHaveFocus()
  expect([save.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 0])

  await userEvent.keyboard('{Enter}')
  await expect.poll(() => onClose).toHaveBeenCalledOnce()
  // The second argument holds what differs from the initial values. The day is as it was, so it is
  // missing there.
  expect(save).toHaveBeenLastCalledWith({ day: '2026-03-05', name: 'Tea' }, { name: 'Tea' })
})

test('a message whose parts are all missing leaves no bar', async () => {
  const parts = (text: string) => (
    <Message>
      {text}
      {text === 'Saved.' && ' Customers see it now.'}
    </Message>
  )
  // The first message gets an empty string and false, which React shows as nothing. A bar left for
  // it would be a second status, and the locator below expects one.
  show(
    <>
      {parts('')}
      {parts('Saved.')}
    </>,
  )
  await expect.element(page.getByRole('status')).toHaveTextContent('Saved. Customers see it now.')
})

function Row({ save }: { save: (name: string) => Promise<unknown> }) {
  const form = useForm({
    initial: { name: '' },
    async save(values) {
      await save(values.name)
      // Runs after the wait, when the next record may already stand in the field, and must then
      // spare it.
      form.reset()
    },
  })
  return (
    <>
      <TextField label="Name" {...form.field('name')} />
      <button type="button" onClick={form.submit}>
        Add
      </button>
    </>
  )
}

test('a form that stays keeps what is typed for the next record while the last one is being saved', async () => {
  const answers: (() => void)[] = []
  const save = vi.fn((_: string) => new Promise<void>(resolve => answers.push(resolve)))
  show(<Row save={save} />)
  await name.fill('Tea')
  await page.getByRole('button', { name: 'Add' }).click()
  await name.fill('S')
  // Tea is stored while S stands in the field. Were the field emptied now, the keys that follow
  // would leave 'oap'.
  answers[0]?.()
  await userEvent.keyboard('oap')
  await expect.element(name).toHaveValue('Soap')
  await page.getByRole('button', { name: 'Add' }).click()
  // Also when it is the same once more.
  await name.fill('')
  // The text equals the one being saved, so comparing the two values could not tell that it is
  // new.
  await userEvent.keyboard('Soap')
  answers[1]?.()
  // A timer fires after the pending promise callbacks, so the reset that follows the second save
  // is over before the third press.
  await new Promise(resolve => setTimeout(resolve))
  await page.getByRole('button', { name: 'Add' }).click()
  answers[2]?.()
  // Nothing was typed since the last press, so this reset does empty the field.
  await expect.element(name).toHaveValue('')
  expect(save.mock.calls).toEqual([['Tea'], ['Soap'], ['Soap']])
})

test('a hidden entry that was refused is replaced by the next keys', async () => {
  const save = vi.fn()
  function Pin() {
    const form = useForm({
      initial: { pin: '' },
      check: ({ pin }) => ({ pin: pin.length !== 4 && 'Enter a 4-digit PIN.' }),
      save,
    })
    return (
      <FormDialog title="Cashier" form={form} onClose={() => {}}>
        <TextField label="PIN" type="password" {...form.field('pin')} />
      </FormDialog>
    )
  }
  show(<Pin />)
  await page.getByLabelText('PIN').click()
  await userEvent.keyboard('47{Enter}')
  await expect.element(page.getByText('Enter a 4-digit PIN.')).toBeVisible()
  // The refused 47 has to give way: added to it, these keys would make 474711, whose six
  // characters fail the check again.
  await userEvent.keyboard('4711{Enter}')
  await expect.poll(() => save).toHaveBeenCalledWith({ pin: '4711' }, { pin: '4711' })
})

test('a choice that is missing is marked, and the focus goes there', async () => {
  function Payment() {
    const form = useForm({
      initial: { note: '', method: '' },
      check: ({ method }) => ({ method: !method && 'Choose how it was paid.' }),
      save: () => {},
    })
    return (
      <FormDialog title="Payment" form={form} onClose={() => {}}>
        <TextField label="Note" {...form.field('note')} />
        <Choice label="Method" options={[{ value: 'card', label: 'Card' }]} {...form.field('method')} />
      </FormDialog>
    )
  }
  show(<Payment />)
  await page.getByLabelText('Note').click()
  await userEvent.keyboard('Paid{Enter}')
  // The message describes the group as a whole, while the focus goes to a radio in it.
  const method = page.getByRole('group', { name: 'Method' })
  await expect.element(method).toHaveAccessibleDescription('Choose how it was paid.')
  await expect.element(page.getByRole('radio', { name: 'Card' })).toHaveFocus()
})

test('Back asks before it throws away what was typed', async () => {
  const onClose = vi.fn()
  show(<Bill save={() => {}} onClose={onClose} />)
  const question = page.getByRole('alertdialog', { name: 'Leave without saving?' })
  // A day counts before its field is left.
  await day.click()
  await userEvent.keyboard('1.4.2026')
  history.back()
  await question.getByRole('button', { name: 'Stay' }).click()
  await name.fill('Tea')
  // Stay comes first, so the next Back shows that the dialog asks again afterwards. onClose is a
  // mock that removes nothing, which is why Tea can be read even after Leave.
  for (const [answer, closings] of [
    ['Stay', 0],
    ['Leave', 1],
  ] as const) {
    history.back()
    await question.getByRole('button', { name: answer }).click()
    await expect.element(question).not.toBeInTheDocument()
    await expect.element(name).toHaveValue('Tea')
    await expect.poll(() => onClose).toHaveBeenCalledTimes(closings)
  }
})

test('a field that is stored on leaving asks before a reload, and not when its dialog closes', async () => {
  const store = vi.fn()
  function Fee() {
    const [fee, setFee] = useState('')
    useOnLeave(() => fee && store(fee), fee)
    return <TextField label="Fee" value={fee} onChange={setFee} />
  }
  function Fees() {
    const [isOpen, setOpen] = useState(true)
    return (
      <Dialog open={isOpen} title="Fees" onClose={() => leaveDialog(() => setOpen(false))}>
        <Fee />
      </Dialog>
    )
  }
  show(<Fees />)
  await page.getByRole('textbox', { name: 'Fee' }).click()
  await userEvent.keyboard('25')
  // dispatchEvent yields false when a listener has called preventDefault on a cancelable event,
  // which is how a page has the browser ask before a reload.
  expect(dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false)
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => store.mock.calls).toEqual([['25']])
})

test('a day that cannot be stops the form, and a typed one is saved by the same Enter', async () => {
  const save = vi.fn()
  show(<Bill save={save} onClose={() => {}} />)
  await name.fill('Tea')
  // February has no 31st. 1.1.27 is a real day, but one past the max of 2026-12-31.
  for (const [typed, fault] of [
    ['31.2.26', 'Enter a day like 31.12.2026.'],
    ['1.1.27', 'Choose 31.12.2026 or earlier.'],
  ] as const) {
    // The second time into a day that has the focus already, and was refused there.
    await day.click()
    await userEvent.keyboard(`${typed}{Enter}`)
    await expect.element(day).toHaveAccessibleDescription(fault)
  }
  // Slashes and a short year are read too, with the day before the month: 1/4/26 is April 1st.
  await day.fill('1/4/26')
  await userEvent.keyboard('{Enter}')
  expect(save).toHaveBeenCalledExactlyOnceWith({ day: '2026-04-01', name: 'Tea' }, expect.anything())
})

function Period() {
  const [range, setRange] = useState({ start: '2026-03-05', end: '2026-03-06' })
  // The help repeats the state, so the accessible description tells which range onChange has
  // received.
  return (
    <DateRangeField label="Period" help={`${range.start} ${range.end}`} value={range} onChange={setRange} />
  )
}

test('a range is picked in either order and never runs backwards', async () => {
  show(<Period />)
  const period = page.getByRole('textbox', { name: 'Period' })
  await page.getByRole('button', { name: 'Open calendar' }).click()
  await page.getByRole('button', { name: /March 20th/ }).click()
  await page.getByRole('button', { name: /March 10th/ }).click()
  await expect.element(period).toHaveAccessibleDescription('2026-03-10 2026-03-20')
  await period.fill('1.4.2026')
  // Leaving the field takes over what was typed, and a single day becomes both ends of the range.
  await userEvent.keyboard('{Tab}')
  await expect.element(period).toHaveAccessibleDescription('2026-04-01 2026-04-01')
})

test('a day of another year is reached through the months', async () => {
  show(<Period />)
  // From March 2026, a year on is March 2027, 11 is November, and one month further is December
  // 2027. Exact names keep 11 from matching a longer name that contains it.
  for (const name of [
    'Open calendar',
    'Choose month',
    'Next year',
    '11',
    'Next month',
    /December 24th/,
    /December 26th/,
  ])
    await page.getByRole('button', { name, exact: true }).click()
  await expect
    .element(page.getByRole('textbox', { name: 'Period' }))
    .toHaveAccessibleDescription('2027-12-24 2027-12-26')
})
