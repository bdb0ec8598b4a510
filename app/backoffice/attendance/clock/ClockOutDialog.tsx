/*
 * Asks how many pieces an employee has finished before clocking him out, and shows what they earn
 * while the counts are changed. The counts live in the form, and saving passes them to the caller,
 * which does the clocking out.
 */
import { formatPay } from '../../../../common/payroll/display'
import { mergeEarningsItems } from '../../../../common/payroll/productItems'
import { productEarningsOf } from '../../../../common/payroll/timecardPay'
import type { ProductItem } from '../../../../common/records/fields/payroll'
import type { EarningItem } from '../../../data/employees/earningItems'
import { FormDialog } from '../../../ui/form/FormDialog'
import { useForm } from '../../../ui/form/useForm'
import { Facts } from '../../../ui/lists/Facts'
import { ProductCounts } from './ProductCounts'

interface ClockOutDialogProps {
  name: string
  items: readonly EarningItem[]
  onClockOut: (done: ProductItem[]) => Promise<void>
  onClose: () => void
}

/** For those who are paid by the piece. */
export function ClockOutDialog({ name, items, onClockOut, onClose }: ClockOutDialogProps) {
  // Merging an empty list with the earning items gives the starting counts, so no earlier work is
  // carried in.
  const form = useForm({
    initial: { done: mergeEarningsItems([], items) },
    // Returning the promise lets the form wait for the write and report its failure.
    save: ({ done }) => onClockOut(done),
    failure: 'Failed to clock out',
  })
  // Worked out anew at each render from the form's present values, so it follows each change of a
  // count. Both facts below show this one figure.
  const earned = formatPay(productEarningsOf(form.values.done))
  return (
    <FormDialog title="Clock Out Employee" about={name} saveLabel="Clock Out" form={form} onClose={onClose}>
      <ProductCounts {...form.field('done')} />
      <Facts
        facts={[
          ['Product Earnings:', earned],
          ['Total Earnings:', earned],
        ]}
      />
    </FormDialog>
  )
}
