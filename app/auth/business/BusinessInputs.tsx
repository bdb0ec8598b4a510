/*
 * Draws the controlled inputs for a business: the parent holds the values in `fields`, and each
 * edit goes back through `onChange` as a whole new object. One helper builds value, busy lock and
 * change handler for a field name, and the contact inputs receive that same helper, so both
 * components edit one shared object.
 */
import { SUPPORTED_COUNTRIES, SUPPORTED_TIME_ZONES, timeZoneForCountry } from '../../../common/time/countries'
import { Select } from '../../ui/controls/Select'
import { TextField } from '../../ui/form/TextField'
import { type ContactFields, ContactInputs } from './ContactInputs'

export type BusinessFields = ContactFields &
  Record<'business_name' | 'country' | 'timezone' | 'currency', string>

const CURRENCIES = [
  { value: 'LKR', label: 'LKR - Sri Lankan Rupee' },
  { value: 'USD', label: 'USD - US Dollar' },
  { value: 'EUR', label: 'EUR - Euro' },
  { value: 'GBP', label: 'GBP - British Pound' },
  { value: 'INR', label: 'INR - Indian Rupee' },
]

/** The chosen value is always among the options, also where this application does not list it. */
const optionsWith = (known: readonly string[], current: string) =>
  [...new Set([...known, current])].map(value => ({ value, label: value }))

interface BusinessInputsProps {
  fields: BusinessFields
  onChange: (fields: BusinessFields) => void
  isBusy: boolean
}

/** What is asked about a business, when it is new and ever after. */
export function BusinessInputs({ fields, onChange, isBusy }: BusinessInputsProps) {
  // Spread before any prop that has to differ: the country select puts its own `onChange` after
  // the spread, and the later prop wins.
  const field = (name: keyof BusinessFields) => ({
    value: fields[name],
    disabled: isBusy,
    // Copies the `fields` of this render. Two calls in one event would both start from the same
    // old values, which is why country and timezone go out in a single call.
    onChange: (value: string) => onChange({ ...fields, [name]: value }),
  })

  // From the `sm` breakpoint the spans fill rows of six: name 6, email and phone 3 + 3, then 2 + 2
  // + 2 twice.
  return (
    <div className="grid gap-4 sm:grid-cols-6">
      <TextField
        label="Business Name *"
        placeholder="Enter business name"
        className="sm:col-span-6"
        autoComplete="organization"
        required
        autoFocus
        {...field('business_name')}
      />
      <ContactInputs field={field} isRequired />
      <Select
        label="Country *"
        className="sm:col-span-2"
        options={optionsWith(SUPPORTED_COUNTRIES, fields.country)}
        {...field('country')}
        onChange={country => onChange({ ...fields, country, timezone: timeZoneForCountry(country) })}
      />
      <Select
        label="Timezone *"
        className="sm:col-span-2"
        options={optionsWith(SUPPORTED_TIME_ZONES, fields.timezone)}
        {...field('timezone')}
      />
      <Select label="Currency" className="sm:col-span-2" options={CURRENCIES} {...field('currency')} />
    </div>
  )
}
