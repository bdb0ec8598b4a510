/*
 * Counts the drawer of an open register and ends its session with that count. The session summary
 * is read once on mount, and its register number decides whether a saved count is taken up again.
 * After that two live reads follow the register: one keeps the figures fresh while other tills
 * sell, the other notices that it was closed elsewhere and locks the button. Edits go to the form
 * state and to the saved count together. Closing checks the count, asks, holds the register prompt
 * and then writes; the saved count is forgotten only once the write has succeeded.
 */
import { useEffect, useState } from 'react'
import { registerKeyOf } from '../../../common/register/registers'
import { useRegisterSummary } from '../../backoffice/registers/useRegisterSummary'
import { type ClosedRegister, closeRegister } from '../../data/registers/closeRegister'
import { getAllOpenRegisters } from '../../data/registers/currentSession'
import type { RegisterSession } from '../../data/registers/session'
import { getSessionSummary, type RegisterSessionSummary } from '../../data/registers/summary'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { useLive } from '../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../sync/status/EarlierRecordsNotice'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Dialog } from '../../ui/layers/Dialog'
import { ClosePostings } from './ClosePostings'
import { CloseSummary } from './CloseSummary'
import { CountForm, CountNotes, TotalCounted } from './CountForm'
import {
  countedNotes,
  forgetSavedCount,
  isCounted,
  readSavedCount,
  type SavedCount,
  saveCount,
  totalOf,
} from './cashCount'
import { describeRegisterError } from './describeRegisterError'
import { holdRegisterPrompt, releaseRegisterPromptHold } from './promptHold'

interface CloseRegisterDialogProps {
  /** Others count blind: nobody tells them what the drawer should hold. */
  seesSummary: boolean
  onClosed: (closed: ClosedRegister) => void
  onCancel: () => void
}

const QUESTION = {
  title: 'Close Cash Register',
  text: 'Are you sure you want to close the cash register? This will end the current session.',
  confirm: 'Close Register',
}

const CLOSED_ELSEWHERE =
  'This register was closed at another till or in the office. There is nothing left to count here.'

/** Nobody counts a drawer to its end that somebody else has closed. */
function useIsStillOpen(register: RegisterSession | undefined): boolean {
  // Undefined until a register has been read. It also goes to useLive, so that the answer belongs
  // to this register.
  const key = register && registerKeyOf(register)
  // Without a key the answer is true: a dialog that is still loading must not claim that its
  // register was closed elsewhere.
  const read = async () => !key || (await getAllOpenRegisters()).some(open => registerKeyOf(open) === key)
  // A read that has not answered yet counts as open, for the same reason.
  return useLive(['cash_registers'], read, key).data ?? true
}

export function CloseRegisterDialog({ seesSummary, onClosed, onCancel }: CloseRegisterDialogProps) {
  /** Undefined while it is being read, null without an open register. */
  const [opened, setOpened] = useState<RegisterSessionSummary | null>()
  const [form, setForm] = useState<SavedCount>({ count: {}, notes: '' })
  const [fault, setFault] = useState('')
  const [isBusy, setBusy] = useState(false)
  // One flag for two places: holding the total in the footer or the one in the summary flips the
  // same view.
  const [isFull, setFull] = useState(false)
  const switchView = () => setFull(!isFull)
  const register = opened?.session
  // Our own close also takes the register out of the open ones. Without the check for isBusy the
  // dialog would report that as a close by somebody else while it is still saving.
  const isGone = !useIsStillOpen(register) && !isBusy
  // Another till may sell into the drawer while it is counted.
  const summary = useRegisterSummary(register ?? null) ?? opened

  // Runs once per mount. The flag keeps a late answer from setting state after the dialog has
  // gone, while a failed read is logged even then.
  useEffect(() => {
    let isShown = true
    getSessionSummary().then(
      read => {
        if (!isShown) return
        setOpened(read)
        // The saved count can be looked up only now, because it is tied to a register number. One
        // saved for another register comes back as an empty form.
        if (read) setForm(readSavedCount(read.session.register_number))
        else setFault('No open register session to close.')
      },
      error => {
        logCaughtError('Error loading session summary', error, { level: 'error' })
        if (isShown) setFault('Failed to load session summary')
      },
    )
    return () => {
      isShown = false
    }
  }, [])

  function change(next: SavedCount) {
    setForm(next)
    // Saved on every edit and not on cancel, so that a reload in the middle of counting loses
    // nothing either.
    saveCount(register?.register_number, next)
  }

  async function close() {
    if (!register) return
    // A typed 0 passes, because only null and missing entries count as untouched. An empty drawer
    // is closed by entering 0 for at least one note.
    if (!isCounted(form.count)) {
      setFault('Please count and enter actual cash in drawer')
      return
    }
    setFault('')
    // Asked before anything is locked or held, so a "no" has nothing to undo.
    if (!(await confirmDialog(QUESTION))) return
    setBusy(true)
    // Held before the write starts. Only the failure branch releases it here; after a successful
    // close the hold is still in place when onClosed runs.
    holdRegisterPrompt()
    try {
      const { count, notes } = form
      // With 2 × 500, 3 × 20 and 0 × 10 typed, countedCash is 1060 and count is { 20: 3, 500: 2 }:
      // the zero is left out.
      const counted = { countedCash: totalOf(count), notes, count: countedNotes(count) }
      const closed = await closeRegister({ register, ...counted })
      // Must come after the write. If closeRegister throws, the saved count is still there for the
      // next attempt.
      forgetSavedCount()
      onClosed(closed)
    } catch (error) {
      releaseRegisterPromptHold()
      setFault(describeRegisterError(error, 'close the cash register'))
      // Only a failure unlocks the dialog. After a success it stays busy, so a second click cannot
      // close again before the parent takes it away.
      setBusy(false)
    }
  }

  return (
    <Dialog
      title="Close Cash Register"
      size="lg"
      busy={isBusy}
      keepOpen
      onClose={onCancel}
      footer={
        <>
          <TotalCounted count={form.count} onHold={seesSummary ? switchView : undefined} />
          <Button variant="quiet" size="lg" disabled={isBusy} onClick={onCancel}>
            Cancel
          </Button>
          <Button size="lg" busy={isBusy} disabled={!register || isGone} onClick={close}>
            {isBusy ? 'Saving…' : 'Close Register'}
          </Button>
        </>
      }
    >
      <Message isFault comesIntoSight>
        {isGone ? CLOSED_ELSEWHERE : fault}
      </Message>
      {summary === undefined && !fault && <LoadingArea />}
      {summary && (
        <div className={classes('grid gap-x-8 gap-y-4', seesSummary && 'sm:grid-cols-2')}>
          <CountForm
            count={form.count}
            isNarrow={seesSummary}
            disabled={isBusy}
            onChange={count => change({ ...form, count })}
          />
          <div className="flex flex-col gap-5">
            {seesSummary && <EarlierRecordsNotice of="books" />}
            {seesSummary && (
              <CloseSummary
                summary={summary}
                isFull={isFull}
                onSwitchView={switchView}
                counted={isCounted(form.count) ? totalOf(form.count) : null}
              />
            )}
            <CountNotes notes={form.notes} disabled={isBusy} onChange={notes => change({ ...form, notes })} />
          </div>
          {seesSummary && <ClosePostings summary={summary} counted={totalOf(form.count)} />}
        </div>
      )}
    </Dialog>
  )
}
