/*
 * Lets a clock in and a clock out be entered together for one employee and stores them as a
 * finished timecard. All fields live in one form object: `check` turns its values into faults per
 * field, and `save` writes the card and then shows a toast. The chosen employee decides whether
 * the place and the product parts appear. The same two tests are asked again when saving, so a
 * part that is hidden is not stored either.
 */
import { mergeEarningsItems } from '../../../../common/payroll/productItems'
import type { ProductItem } from '../../../../common/records/fields/payroll'
import { isYes } from '../../../../common/staff/employees'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import type { EarningItem } from '../../../data/employees/earningItems'
import type { Employee } from '../../../data/employees/employees'
import { createManualTimecard } from '../../../data/timecards/timecardWrites'
import { showToast } from '../../../foundation/events'
import { DateField } from '../../../ui/form/DateField'
import { FormDialog } from '../../../ui/form/FormDialog'
import { Message } from '../../../ui/form/Message'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { EmployeePicker } from '../../staff/EmployeePicker'
import { OUT_BEFORE_IN } from '../entry/payPreview'
import { LONGEST_PLACE, PlaceCards, useRecentPlaces } from './PlaceCards'
import { ProductCounts } from './ProductCounts'

interface Entry {
  employee: Employee | null
  day: string
  from: string
  to: string
  /** Null: the one that is typed. */
  place?: string | null
  /**
   * Kept apart from `place`, so the text is still there after a card was chosen and "Add New" is
   * pressed again.
   */
  typedPlace: string
  advance: number | null
  done: ProductItem[]
}

const asksPlace = ({ employee }: Entry) => isYes(employee?.enable_working_place)
/**
 * The length counts the products on offer, not the pieces: the cards must show while all counts
 * are still 0, or nothing could be counted.
 */
const asksProducts = ({ employee, done }: Entry) => isYes(employee?.pay_for_products) && done.length > 0
/**
 * Undefined while no card is chosen and '' when the typed text is blank, and both fail the check.
 * With `place` null and ' Depot ' typed it gives 'Depot'.
 */
const placeOf = ({ place, typedPlace }: Entry) => (place === null ? typedPlace.trim() : place)

async function save(entry: Entry) {
  const { employee, day, from, to, advance, done } = entry
  // `check` reports a missing employee; this also narrows the type for the calls below.
  if (!employee) return
  // What was entered for somebody who was chosen before is not this one's.
  const working_place = asksPlace(entry) ? placeOf(entry) : null
  // One date serves both times: '2026-03-05' with '08:00' and '17:00' gives '2026-03-05 08:00' and
  // '2026-03-05 17:00'. A shift that runs past midnight therefore does not fit this dialog.
  const times = { work_date: day, clock_in: `${day} ${from}`, clock_out: `${day} ${to}` }
  await createManualTimecard(
    employee,
    { ...times, working_place, advance: advance ?? 0 },
    asksProducts(entry) ? done : [],
  )
  showToast('Manual entry saved. Balance calculated.', { type: 'success' })
}

interface ManualEntryDialogProps {
  employees: readonly Employee[]
  items: readonly EarningItem[]
  onClose: () => void
}

/** A finished day of somebody who did not clock. */
export function ManualEntryDialog({ employees, items, onClose }: ManualEntryDialogProps) {
  // While the places are being read the list is empty, so "Add New" is the one card that shows and
  // a place can already be typed.
  const places = useRecentPlaces() ?? []
  const form = useForm<Entry>({
    initial: {
      employee: null,
      day: formatBusinessDateYmd(),
      from: '08:00',
      to: '17:00',
      typedPlace: '',
      advance: null,
      done: mergeEarningsItems([], items),
    },
    // A text is a fault and a false value is none. Time inputs give 24-hour 'HH:mm' with leading
    // zeros, so comparing them as text puts them in order: '07:30' < '08:00' is a fault, while
    // '08:00' twice passes.
    check: entry => ({
      employee: !entry.employee && 'Select an employee',
      day: !entry.day && 'Enter the date',
      from: !entry.from && 'Enter the time',
      // It would be stored as no hours and no pay. Piece work alone has two equal times.
      to: entry.to ? entry.to < entry.from && OUT_BEFORE_IN : 'Enter the time',
      place: asksPlace(entry) && !placeOf(entry) && 'Please select or enter a working place',
    }),
    save,
    failure: 'Failed to create timecard',
  })
  // The current values, not the initial ones: the place and product parts come and go as soon as
  // another employee is picked.
  const { values } = form
  return (
    <FormDialog title="Manual Time Entry" saveLabel="Save Manual Entry" form={form} onClose={onClose}>
      <EmployeePicker employees={employees} placeholder="Select Employee" {...form.field('employee')} />
      <div className="grid grid-cols-2 gap-3.5">
        <DateField label="Date" className="col-span-2" max={formatBusinessDateYmd()} {...form.field('day')} />
        <TextField label="Clock In Time" type="time" {...form.field('from')} />
        <TextField label="Clock Out Time" type="time" {...form.field('to')} />
      </div>
      {asksPlace(values) && (
        <section className="grid gap-2">
          <h3 className="font-semibold text-ink text-sm">Working Place</h3>
          <PlaceCards places={places} chosen={values.place} onChoose={place => form.set({ place })} />
          {values.place === null && (
            <TextField
              autoFocus
              label="Enter New Working Location:"
              placeholder="E.g., Client Office, Colombo Branch..."
              maxLength={LONGEST_PLACE}
              {...form.field('typedPlace')}
            />
          )}
          <Message isFault>{form.faults.place}</Message>
        </section>
      )}
      <NumberField label="Advance Payment (Rs.)" placeholder="0.00" {...form.field('advance')} />
      {asksProducts(values) && <ProductCounts {...form.field('done')} />}
    </FormDialog>
  )
}
