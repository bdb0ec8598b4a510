/*
 * Shows the pay part of an employee's form and works out salary and rates anew from the form's
 * values on each render. Typed rates and derived rates stay apart: the derived ones appear as
 * placeholders, so an empty rate field goes on following the salary. What is stored is settled
 * later, by payOf in employeeValues.
 */
import { formatRupees } from '../../../../../common/money'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { FormSection } from '../../../../ui/form/FormSection'
import { NumberField } from '../../../../ui/form/NumberField'
import { TextField } from '../../../../ui/form/TextField'
import { WorkDayFieldset } from '../../WorkDayFieldset'
import { deriveFormPayRates, sumOfAmounts } from './employeeValues'
import { AllowancesEditor, IncrementsEditor } from './PayLists'
import type { SectionProps } from './PersonFields'

export function PayFields({ form }: SectionProps) {
  const { increments, initialPay, allowances, epf_etf_enabled } = form.values
  // The OT placeholder follows a typed hourly rate: at a salary of 24,000 it reads 150.00, but
  // 135.00 once 90 is typed as the rate.
  const { salary, rate, otRate } = deriveFormPayRates(form.values)
  // Once there is an increment, basic pay is a sum (24,000 + 1,200 = 25,200) and can't be typed;
  // removing the last increment brings the editable initial pay back. An EPF number is stored as
  // null while its toggle is off.
  return (
    <>
      <FormSection title="Work day">
        <WorkDayFieldset {...form.field('workDay')} />
        <NumberField label="Hourly rate" placeholder={rate.toFixed(2)} {...form.field('rate')} />
        <NumberField label="OT rate" placeholder={otRate.toFixed(2)} {...form.field('ot_rate')} />
      </FormSection>
      <FormSection title="Monthly salary">
        {increments.length > 0 ? (
          <NumberField
            label="Basic pay (total)"
            help={initialPay ? `Initial ${formatRupees(initialPay)}` : undefined}
            readOnly
            value={salary}
            onChange={() => {}}
          />
        ) : (
          <NumberField label="Basic pay" placeholder="0.00" {...form.field('initialPay')} />
        )}
        <NumberField
          label="Leave / month"
          kind="quantity"
          placeholder="1.5"
          {...form.field('leave_per_month')}
        />
        <IncrementsEditor {...form.field('increments')} />
        <AllowancesEditor {...form.field('allowances')} />
        <p className="col-span-full flex items-center justify-between gap-3 rounded-control bg-raised px-3 py-2.5">
          Total package
          <b className="text-lg font-semibold tabular-nums">
            {formatRupees(salary + sumOfAmounts(allowances))}
          </b>
        </p>
        <ToggleRow label="EPF / ETF enabled" {...form.toggle('epf_etf_enabled')} />
        {epf_etf_enabled && (
          <TextField label="EPF number" placeholder="Enter EPF number" {...form.field('epf_number')} />
        )}
      </FormSection>
    </>
  )
}
