/*
 * Edits the two lists of pay entries, allowances and increments, through one shared list
 * component. The list belongs to the caller: PayList shows it and hands a new array to onChange
 * for an addition or a removal. The only state kept here is whether the add dialog is open and
 * what is typed in it. An entry reaches the list when the dialog's form saves, and the record
 * itself is not written here.
 */
import { type ReactNode, useState } from 'react'
import { formatRupees } from '../../../../../common/money'
import { formatDisplayDate } from '../../../../../common/payroll/display'
import type { Allowance, Increment } from '../../../../../common/records/fields/employees'
import { formatBusinessDateYmd } from '../../../../../common/time/time'
import { IconButton } from '../../../../ui/controls/IconButton'
import { close, plus } from '../../../../ui/controls/icons'
import { DateField } from '../../../../ui/form/DateField'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { NumberField } from '../../../../ui/form/NumberField'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'

interface EditorProps<Entry> {
  value: Entry[]
  /**
   * Takes the whole new list, not just the entry that changed.
   */
  onChange: (entries: Entry[]) => void
}

interface AddFormProps<Entry> {
  onAdd: (entry: Entry) => void
  onClose: () => void
}

/**
 * The dialog refuses a blank name, so 'Untitled' is for entries that came in another way. It is
 * only shown; groupsOf stores such an entry as 'Allowance'.
 */
export const AllowancesEditor = (props: EditorProps<Allowance>) => (
  <PayList {...props} noun="Allowance" nameOf={({ name }) => name || 'Untitled'} AddForm={AllowanceForm} />
)

export const IncrementsEditor = (props: EditorProps<Increment>) => (
  <PayList
    {...props}
    noun="Increment"
    nameOf={({ date, note }) => `${formatDisplayDate(date)} | ${note || '—'}`}
    AddForm={IncrementForm}
  />
)

interface PayListProps<Entry> extends EditorProps<Entry> {
  noun: string
  nameOf: (entry: Entry) => string
  /**
   * Mounted only while adding, so the dialog starts from its initial values each time it opens.
   */
  AddForm: (props: AddFormProps<Entry>) => ReactNode
}

/**
 * The amount is all that PayList reads of an entry by itself; other text comes from nameOf, which
 * lets one component serve both kinds.
 */
function PayList<Entry extends { amount: number }>({
  noun,
  value,
  onChange,
  nameOf,
  AddForm,
}: PayListProps<Entry>) {
  const [isAdding, setAdding] = useState(false)
  // Entries have no id and two may be alike, so both the key and the removal go by position:
  // removing 1 from [a, b, c] gives [a, c]. toSpliced and the spread make new arrays. Changing the
  // list in place could also change the opened values that changesOf compares with, and the edit
  // would go unnoticed.
  return (
    <section aria-label={`${noun}s`} className="grid grid-cols-1 content-start gap-1.5">
      <div className="flex items-center justify-between">
        <h4>{noun}s</h4>
        <IconButton name={`Add ${noun}`} icon={plus} variant="quiet" onClick={() => setAdding(true)} />
      </div>
      {value.map((entry, at) => (
        <p
          key={at.toString()}
          className="flex items-center justify-between gap-2 rounded-control bg-raised pl-3 text-sm"
        >
          <span className="min-w-0 py-1 [overflow-wrap:anywhere]">
            {nameOf(entry)}: <span className="whitespace-nowrap">{formatRupees(entry.amount)}</span>
          </span>
          <IconButton
            name="Remove"
            icon={close}
            iconSize={16}
            onClick={() => onChange(value.toSpliced(at, 1))}
          />
        </p>
      ))}
      {isAdding && <AddForm onAdd={entry => onChange([...value, entry])} onClose={() => setAdding(false)} />}
    </section>
  )
}

function AllowanceForm({ onAdd, onClose }: AddFormProps<Allowance>) {
  // The amount may be null here, though an Allowance needs a number, so that the field can start
  // empty.
  const form = useForm<{ name: string; amount: number | null }>({
    initial: { name: '', amount: null },
    // Gives false for a good name and the message for one of nothing but spaces.
    check: ({ name }) => ({ name: !name.trim() && 'Enter a name.' }),
    // An amount left empty is added as 0.
    save: ({ name, amount }) => onAdd({ name: name.trim(), amount: amount ?? 0 }),
  })
  return (
    <FormDialog title="Add Allowance" size="sm" saveLabel="Add" form={form} onClose={onClose}>
      <TextField label="Name" {...form.field('name')} />
      <NumberField label="Amount" {...form.field('amount')} />
    </FormDialog>
  )
}

/**
 * Has no check, so a form saved untouched adds an increment of 0 dated today. Even that one makes
 * the list non-empty and turns basic pay into a read-only total.
 */
function IncrementForm({ onAdd, onClose }: AddFormProps<Increment>) {
  const today = formatBusinessDateYmd()
  const form = useForm<{ date: string; note: string; amount: number | null }>({
    initial: { date: today, note: '', amount: null },
    // A cleared date falls back to today, so an increment does not go in without one.
    save: ({ date, note, amount }) => onAdd({ date: date || today, note: note.trim(), amount: amount ?? 0 }),
  })
  return (
    <FormDialog title="Add Increment" size="sm" saveLabel="Add" form={form} onClose={onClose}>
      <DateField label="Date" {...form.field('date')} />
      <TextField label="Note" {...form.field('note')} />
      <NumberField label="Amount" {...form.field('amount')} />
    </FormDialog>
  )
}
