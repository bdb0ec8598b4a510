/*
 * Holds the optional fields of the supplier form in a section that can be folded away. What the
 * form contains decides how the section presents itself: filled details open it at the start, and
 * a mark tells that something in it differs from the usual. The values stay in the form that is
 * passed in, so folding loses nothing.
 */
import { DEFAULT_BUSINESS_COUNTRY } from '../../../../common/time/countries'
import { State } from '../../../ui/controls/State'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FoldedSection } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import type { Form } from '../../../ui/form/useForm'
import type { SupplierValues } from './supplierValues'

export function AdvancedFields({ form }: { form: Form<SupplierValues> }) {
  const { email, address, city, country, credit_limit, is_active } = form.values
  // Country is left out here and handled apart, because the usual one says nothing about this
  // supplier.
  const hasDetails = Boolean(email || address || city || credit_limit)
  // A foreign country or an inactive supplier earns the mark but doesn't open the section. An
  // empty country doesn't count as abroad. A fault in the email is passed on to the section, since
  // its field may be hidden in the fold.
  const isAbroad = country !== '' && country !== DEFAULT_BUSINESS_COUNTRY
  return (
    <FoldedSection
      title="Advanced / Additional Details"
      about="Address, Email, Credit limit"
      aboutWhileOpen="Hide optional fields"
      mark={(hasDetails || isAbroad || !is_active) && <State tone="info">Configured</State>}
      startsOpen={hasDetails}
      hasFault={Boolean(form.faults.email)}
    >
      <TextField
        label="Email Address"
        inputMode="email"
        placeholder="name@example.com"
        {...form.field('email')}
      />
      <TextField label="Street Address" placeholder="Street address" {...form.field('address')} />
      <TextField label="City" placeholder="City" {...form.field('city')} />
      <TextField label="Country" placeholder="Country" {...form.field('country')} />
      <NumberField label="Credit Limit (Rs.)" placeholder="0" {...form.field('credit_limit')} />
      <div className="self-end">
        <ToggleRow label="Supplier is Active" {...form.toggle('is_active')} />
      </div>
    </FoldedSection>
  )
}
