/*
 * Takes the starting count of a drawer and opens a register with it. Owners and admins may also
 * choose whose drawer it is; their choices are read on mount, and for others no cashier is sent.
 * Opening checks that something was counted, locks the dialog, writes, and hands the new session
 * to the parent. A failure leaves the count as typed, with the reason above it.
 */
import { useEffect, useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { formatNumericDate } from '../../../common/time/dateDisplay'
import { openRegister } from '../../data/registers/openRegister'
import { type RegisterSession, readTillCashier } from '../../data/registers/session'
import { isDateWrong } from '../../foundation/deviceClock'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { Button } from '../../ui/controls/Button'
import { Select } from '../../ui/controls/Select'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import { useChangedWork } from '../../ui/layers/unsavedWork'
import { CountForm, CountNotes, TotalCounted } from './CountForm'
import { countedNotes, isCounted, type SavedCount, totalOf } from './cashCount'
import { describeRegisterError } from './describeRegisterError'
import { readDrawerChoice } from './drawerHolders'

interface OpenRegisterDialogProps {
  isOwnerOrAdmin: boolean
  onOpened: (register: RegisterSession) => void
  onCancel: () => void
}

/**
 * Taken from the reader itself, so the state below follows when its result changes.
 */
type Drawers = Awaited<ReturnType<typeof readDrawerChoice>>

export function OpenRegisterDialog({ isOwnerOrAdmin, onOpened, onCancel }: OpenRegisterDialogProps) {
  // Lives only as long as the dialog. Unlike the count at closing, it is not saved on the device;
  // it is only handed on as changed work.
  const [form, setForm] = useState<SavedCount>({ count: {}, notes: '' })
  useChangedWork(form)
  // No options and no preset until the read answers. The select needs at least two options, so it
  // stays hidden until then.
  const [drawers, setDrawers] = useState<Drawers>({ options: [], preset: null })
  const [chosen, setChosen] = useState<number | null>(null)
  const [fault, setFault] = useState('')
  const [isBusy, setBusy] = useState(false)
  const cashier = readTillCashier()?.name
  // Derived and not stored: a preset that arrives late fills in without overwriting a choice. With
  // preset 4 and nothing chosen it is 4; after choosing 7 it stays 7.
  const cashierId = chosen ?? drawers.preset

  useEffect(() => {
    // The read is skipped for everybody else, whose drawers therefore keep their empty start.
    if (!isOwnerOrAdmin) return
    // A failed read is logged and not shown. The select stays away, the cashier is null, and the
    // register can still be opened.
    readDrawerChoice().then(setDrawers, error =>
      logCaughtError('Error loading session', error, { level: 'error' }),
    )
  }, [isOwnerOrAdmin])

  async function open() {
    // A drawer that starts empty needs a typed 0; leaving all fields untouched is refused.
    if (!isCounted(form.count)) {
      setFault('Please count drawer cash using the denomination fields')
      return
    }
    setFault('')
    setBusy(true)
    try {
      const { notes, count } = form
      // 5 × 100 and 1 × 50 give openingCash 550 and count { 50: 1, 100: 5 }.
      const opening = { openingCash: totalOf(count), notes, count: countedNotes(count), isNew: true }
      // The role is checked again here, so a cashier id goes along only for an owner or admin.
      onOpened(await openRegister({ ...opening, cashierId: isOwnerOrAdmin ? cashierId : null }))
    } catch (error) {
      // A Refusal carries a sentence meant for the user and is shown as it is; other errors are
      // put into words first.
      setFault(
        error instanceof Refusal ? error.message : describeRegisterError(error, 'open the cash register'),
      )
    }
    // Reached after success and failure alike, because the catch does not throw on.
    setBusy(false)
  }

  return (
    <Dialog
      title="Open Cash Register"
      size="lg"
      busy={isBusy}
      keepOpen
      onClose={onCancel}
      footer={
        <>
          <TotalCounted count={form.count} />
          <Button variant="quiet" size="lg" disabled={isBusy} onClick={onCancel}>
            Cancel
          </Button>
          <Button size="lg" busy={isBusy} onClick={open}>
            {isBusy ? 'Opening...' : 'Open Register'}
          </Button>
        </>
      }
    >
      {isDateWrong() && (
        <p role="status" className="rounded-control bg-warn-soft px-3 py-2.5 text-sm text-warn">
          The date of this device is {formatNumericDate(new Date())}. Please set it right first: what you sell
          is booked on the day that it shows.
        </p>
      )}
      <p className="text-muted">{cashier ? `${cashier}, count` : 'Count'} the starting cash in your drawer</p>
      <Message isFault comesIntoSight>
        {fault}
      </Message>
      {drawers.options.length > 1 && (
        <Select
          label="Select Cashier Drawer"
          help="Select the drawer first, then count notes and coins below."
          options={drawers.options}
          value={cashierId}
          disabled={isBusy}
          onChange={id => {
            setChosen(id)
            // A message from the last attempt may have been about the former drawer.
            setFault('')
          }}
        />
      )}
      <CountForm count={form.count} disabled={isBusy} onChange={count => setForm({ ...form, count })} />
      <CountNotes notes={form.notes} disabled={isBusy} onChange={notes => setForm({ ...form, notes })} />
    </Dialog>
  )
}
