/*
 * Corrects a stored timecard: its times, notes, completed pieces and work day settings, with a
 * preview of the pay. The form starts from the card, and each render works the preview out again
 * from the current values. Times pass through `shiftOf` before they are checked or priced, so that
 * a field nobody touched still stands for the exact stored moment. Saving hands the changes to
 * `updateTimecard`, with the pieces as an argument of their own.
 */
import { formatDisplayDate, formatHoursMinutes, formatPay } from '../../../../common/payroll/display'
import { getEmployeePayRates, resolveTimecardWorkDaySettings } from '../../../../common/payroll/payRates'
import { parseTimecardProductItems } from '../../../../common/payroll/productItems'
import { normalizeWorkDaySettings, validateWorkDaySettings } from '../../../../common/payroll/workDay'
import type { ProductItem } from '../../../../common/records/fields/payroll'
import { formatBusinessDateYmd, formatBusinessMinute } from '../../../../common/time/time'
import type { Employee } from '../../../data/employees/employees'
import type { Timecard } from '../../../data/timecards/timecards'
import { updateTimecard } from '../../../data/timecards/timecardWrites'
import { Button } from '../../../ui/controls/Button'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FormSection } from '../../../ui/form/FormSection'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { Facts } from '../../../ui/lists/Facts'
import { type TypedWorkDay, WorkDayFieldset } from '../../staff/WorkDayFieldset'
import { CompletedProducts } from './CompletedProducts'
import { endsAfterStart, OUT_BEFORE_IN, payFacts, previewPay } from './payPreview'

interface Edit {
  from: string
  to: string
  notes: string
  day: TypedWorkDay
  pieces: ProductItem[]
}

interface Props {
  card: Timecard
  employee: Employee
  onClose: () => void
}

/** Older cards may name a product twice, or without a count. */
function piecesOf(card: Timecard): ProductItem[] {
  // Keyed by the id as text, so that 7 and '7' are the same product.
  const pieces = new Map<string, ProductItem>()
  for (const item of parseTimecardProductItems(card.product_items)) {
    // Some stored items carry their id under `id`; the result has it in `item_id`, which
    // CompletedProducts uses as the key of its cards.
    const item_id = item.item_id ?? item.id
    // An entry without a count stands for one piece: the same product with 2 and then with no
    // count gives 3.
    const quantity = (pieces.get(String(item_id))?.quantity ?? 0) + Number(item.quantity ?? 1)
    // The later entry's other fields, such as its rate, replace the earlier ones, while the
    // product keeps its first place in the list.
    pieces.set(String(item_id), { ...item, item_id, quantity })
  }
  return [...pieces.values()]
}

/** The fields know minutes only: one that was left alone keeps its seconds. */
const momentOf = (typed: string, stored?: string | null) =>
  (typed === formatBusinessMinute(stored) ? stored : typed) || undefined

/**
 * Compares only the date, as text, which sorts properly in year-month-day order. On 2026-03-05 a
 * moment of '2026-03-06T00:10' is to come, while a later hour of the same day is not.
 */
const isToCome = (moment: string) => moment.slice(0, 10) > formatBusinessDateYmd()

export function EditAttendanceDialog({ card, employee, onClose }: Props) {
  // Serves the check and the preview. A card clocked in at 08:00:10 and out at 08:00:50 shows
  // 08:00 twice, and only the stored seconds keep the two in order.
  const shiftOf = ({ from, to }: Edit) => ({
    clock_in: momentOf(from, card.clock_in),
    clock_out: momentOf(to, card.clock_out),
  })
  const form = useForm<Edit>({
    initial: {
      from: formatBusinessMinute(card.clock_in),
      to: formatBusinessMinute(card.clock_out),
      notes: card.notes ?? '',
      day: resolveTimecardWorkDaySettings(card, employee),
      pieces: piecesOf(card),
    },
    // An open card may be saved without a clock out, but a completed one may not lose its own. The
    // order of the two times is tested only when both are filled in, and a day to come is reported
    // before a wrong order.
    check: edit => ({
      from: edit.from
        ? isToCome(edit.from) && 'Clock in cannot be on a day to come'
        : 'Clock in time is required',
      to: edit.to
        ? (isToCome(edit.to) && 'Clock out cannot be on a day to come') ||
          (edit.from && !endsAfterStart(shiftOf(edit)) && OUT_BEFORE_IN)
        : card.clock_out && 'Clock out is required for a completed attendance record',
      day: validateWorkDaySettings(edit.day),
    }),
    // Works from the second argument and not from the full entry, so that what was left alone does
    // not overwrite a correction made elsewhere in the meantime. Settings may therefore be missing
    // here and are normalized only if present. An emptied clock out is passed as undefined, not as
    // an empty text.
    save: (_, { from, to, notes, day, pieces }) =>
      updateTimecard(
        card,
        {
          ...{ clock_in: from, clock_out: to || undefined, notes },
          payroll_settings: day && normalizeWorkDaySettings(day),
        },
        pieces,
      ),
    failure: 'Failed to update',
  })
  const { day, pieces } = form.values
  // The rates come from the employee as saved now and not from the card, as the section's text
  // tells the user.
  const { rate, otRate } = getEmployeePayRates(employee)
  // The advance cannot be edited here. It is taken from the card, and a missing or unreadable one
  // counts as 0.
  const advance = Number(card.advance) || 0
  // Uses the values as typed, before anything is saved. Without a result the text below names the
  // reason: a fault in the work day settings first, otherwise the times.
  const pay = previewPay({ ...shiftOf(form.values), advance }, day, employee, pieces)
  // A setting that is switched off reads "Disabled" whatever number it still holds; an emptied
  // field counts as 0 hours.
  const hours = (value: number | '', isOn = true) => (isOn ? formatHoursMinutes(Number(value)) : 'Disabled')

  return (
    <FormDialog
      title="Edit attendance"
      about={formatDisplayDate(card.work_date)}
      size="lg"
      saveLabel="Save changes"
      form={form}
      onClose={onClose}
    >
      <FormSection title="Time">
        <TextField label="Clock in" type="datetime-local" {...form.field('from')} />
        <div className="flex items-start gap-2">
          <TextField
            label="Clock out"
            type="datetime-local"
            className="min-w-0 flex-1"
            {...form.field('to')}
          />
          <Button
            variant="quiet"
            className="mt-6 shrink-0"
            onClick={() => form.set({ to: formatBusinessMinute(new Date()) })}
          >
            Set now
          </Button>
        </div>
        <TextArea
          label="Notes"
          rows={2}
          placeholder="Optional notes"
          className="col-span-full"
          {...form.field('notes')}
        />
      </FormSection>
      <CompletedProducts {...form.field('pieces')} />
      <FormSection
        title="Pay calculation"
        about="Uses the employee’s current saved rates. Break and OT choices apply to this attendance record."
      >
        <WorkDayFieldset {...form.field('day')} />
        <Facts
          facts={[
            ['Hourly rate', formatPay(rate)],
            ['OT rate / hour', formatPay(otRate)],
            ['Regular hours setting', hours(day.regular_work_hours)],
            ['Daily break setting', hours(day.break_hours, day.break_enabled)],
            ['OT after total hours', hours(day.calculate_ot_after, day.ot_enabled)],
          ]}
        />
        {pay ? (
          <Facts facts={payFacts(pay, 'Total hours', advance)} />
        ) : (
          <p className="text-sm text-muted">
            {validateWorkDaySettings(day)
              ? 'Correct the work day settings to preview pay.'
              : 'Enter a clock out after clock in to calculate pay.'}
          </p>
        )}
      </FormSection>
    </FormDialog>
  )
}
