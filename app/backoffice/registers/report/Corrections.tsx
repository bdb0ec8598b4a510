/*
 * Offers the changes that can be made to the cash count of a register after the fact: correcting a
 * closed one, recalling it to the till, or correcting the count made at recall. modesOf decides by
 * status which modes fit, Corrections narrows them by permission, and the chosen mode opens one
 * CountDialog. All modes share that dialog and the same save call; MODES supplies the differing
 * texts and the right needed.
 */
import { useState } from 'react'
import { TOO_LARGE_RUPEES } from '../../../../common/money'
import { Refusal } from '../../../../common/refusal'
import { storedCashOf } from '../../../../common/register/registerReport'
import { firstText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { usePermissions } from '../../../auth/permissions'
import type { RegisterSession } from '../../../data/registers/session'
import { showToast } from '../../../foundation/events'
import {
  type CountMode,
  INVALID_COUNT,
  saveHistoricalRegisterCount,
} from '../../../sync/service/registerCounts'
import { Button } from '../../../ui/controls/Button'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { useForm } from '../../../ui/form/useForm'
import { usePage } from '../../../ui/page/usePage'
import { SavedBreakdown } from '../forms/SavedBreakdown'

/**
 * The keys must match CountMode, as they are looked up by it. "right" is the permission asked for
 * under cash_registry: adjust has none of its own and shares that of edit.
 */
const MODES = {
  edit: {
    right: 'edit',
    button: 'Edit cash count',
    title: 'Edit closed register',
    about: 'Correct the counted cash on this closed report. The original values are kept in an audit record.',
    count: 'Counted cash (Rs.)',
    note: 'Closing note',
    save: 'Save report',
  },
  recall: {
    right: 'recall',
    button: 'Recall to POS',
    title: 'Recall register',
    about:
      'Count the cash currently in this drawer. The original opening balance and linked sales stay with this register. Leave out payments that you have yet to enter: they would count twice.',
    count: 'Counted cash (Rs.)',
    note: 'Reason for recall',
    save: 'Recall & open POS',
  },
  adjust: {
    right: 'edit',
    button: 'Edit recalled cash count',
    title: 'Edit recalled cash',
    about:
      'Correct the cash count entered when this register was recalled. Sales and movements after recall stay unchanged.',
    count: 'Cash counted at recall (Rs.)',
    note: 'Reason for correction',
    save: 'Save cash count',
  },
} as const

/**
 * A closed register can be edited or recalled. One that is not closed offers a correction if it
 * was recalled before, and otherwise nothing, because it has no past count to correct.
 */
function modesOf({ status, recalled_at }: RegisterSession): CountMode[] {
  if (status === 'closed') return ['edit', 'recall']
  return recalled_at ? ['adjust'] : []
}

/** The buttons that change the past, for those who may. */
export function Corrections({ register }: { register: RegisterSession }) {
  const { hasPermission } = usePermissions()
  // Null means that no dialog is open. The dialog is mounted when a mode is chosen and unmounted
  // on close, so each opening starts from the register's current values.
  const [mode, setMode] = useState<CountMode | null>(null)
  return (
    <>
      {modesOf(register)
        .filter(offered => hasPermission('cash_registry', MODES[offered].right))
        .map(offered => (
          <Button key={offered} variant="quiet" onClick={() => setMode(offered)}>
            {MODES[offered].button}
          </Button>
        ))}
      {mode && <CountDialog register={register} mode={mode} onClose={() => setMode(null)} />}
    </>
  )
}

interface CountDialogProps {
  register: RegisterSession
  mode: CountMode
  onClose: () => void
}

function CountDialog({ register, mode, onClose }: CountDialogProps) {
  const { hasPermission } = usePermissions()
  const { openPage } = usePage()
  const texts = MODES[mode]
  const { counted, expected } = storedCashOf(register)
  // The starting count. When adjusting it is the cash counted at recall; otherwise it is the
  // stored count, or the expected balance if none was stored. With no count and 5000 expected the
  // field starts at 5000, but a stored count of 0 stays 0, since ?? passes over null and undefined
  // alone.
  const before = mode === 'adjust' ? readNumber(register.recall_counted_cash) : (counted ?? expected)
  // The closing note is filled in for an edit, as that is the text being corrected. The other two
  // modes ask for a new reason and start blank.
  const form = useForm<{ count: number | null; note: string }>({
    initial: { count: before ?? 0, note: mode === 'edit' ? firstText(register.closing_notes) : '' },
    check: ({ count }) => ({ count: (count === null || count >= TOO_LARGE_RUPEES) && INVALID_COUNT }),
    failure: 'Could not save register',
    async save({ count, note }) {
      // Asked again although the button was already filtered by the same right: the permission may
      // have changed while the dialog was open. The throw comes before the write, so nothing is
      // stored.
      if (!hasPermission('cash_registry', texts.right)) {
        throw new Refusal('You do not have permission for this action')
      }
      await saveHistoricalRegisterCount(register, { mode, cashCount: Number(count), note })
      // A recall announces nothing here, because submit then leads to the till.
      if (mode === 'recall') return
      const news = mode === 'edit' ? 'Closed register report updated' : 'Recalled cash count updated'
      showToast(news, { type: 'success' })
    },
  })

  // Replaces the form's own submit in the dialog below, so that a successful recall can change the
  // page. The result is passed back unchanged, and a failed save leaves the user on this page.
  async function submit() {
    const isSaved = await form.submit()
    // Not before the form holds nothing unsaved: the till would open after a question only.
    if (isSaved && mode === 'recall') openPage('pos')
    return isSaved
  }

  return (
    <FormDialog
      title={texts.title}
      about={register.register_number}
      closeName="Close register form"
      saveLabel={texts.save}
      form={{ ...form, submit }}
      onClose={onClose}
    >
      <p>{texts.about}</p>
      {mode === 'recall' && <SavedBreakdown register={register} />}
      <NumberField label={texts.count} autoFocus {...form.field('count')} />
      <TextArea label={texts.note} rows={3} maxLength={1000} {...form.field('note')} />
    </FormDialog>
  )
}
