/*
 * Renders the contact inputs without holding state: value, busy lock and change handler come from
 * the surrounding form through `field`. A separate function turns a stored record into the plain
 * strings that such a form starts with.
 */
import { TextField, type TextFieldProps } from '../../ui/form/TextField'

export type ContactFields = Record<'email' | 'phone' | 'address' | 'city' | 'state', string>

/**
 * Null and absent entries become '', because React treats an input whose value is null or
 * undefined as uncontrolled. A null record gives five empty strings.
 */
export const contactOf = (
  record: Partial<Record<keyof ContactFields, string | null>> | null,
): ContactFields => ({
  email: record?.email ?? '',
  phone: record?.phone ?? '',
  address: record?.address ?? '',
  city: record?.city ?? '',
  state: record?.state ?? '',
})

interface ContactInputsProps {
  /**
   * A function that accepts more names fits here too, as the one from the business form does.
   */
  field: (name: keyof ContactFields) => Pick<TextFieldProps, 'value' | 'disabled' | 'onChange'>
  /** Email and phone must be filled in. */
  isRequired?: boolean
}

/** How to reach a business or a branch; part of a grid of six columns. */
export function ContactInputs({ field, isRequired }: ContactInputsProps) {
  const mark = isRequired ? ' *' : ''
  // A fragment, so that the inputs are direct children of the caller's grid and their column spans
  // count there.
  return (
    <>
      <TextField
        label={`Email${mark}`}
        type="email"
        placeholder="shop@example.com"
        autoComplete="email"
        className="sm:col-span-3"
        required={isRequired}
        {...field('email')}
      />
      <TextField
        label={`Phone${mark}`}
        type="tel"
        placeholder="+94 77 123 4567"
        autoComplete="tel"
        className="sm:col-span-3"
        required={isRequired}
        {...field('phone')}
      />
      <TextField
        label="Address"
        placeholder="Street address"
        autoComplete="street-address"
        className="sm:col-span-2"
        {...field('address')}
      />
      <TextField
        label="City"
        placeholder="City"
        autoComplete="address-level2"
        className="sm:col-span-2"
        {...field('city')}
      />
      <TextField
        label="State"
        placeholder="State/Province"
        autoComplete="address-level1"
        className="sm:col-span-2"
        {...field('state')}
      />
    </>
  )
}
