/*
 * Renders the name, phone and email inputs shared by the profile form and the registration dialog,
 * while the values stay in the form that passes field.
 */
import { TextField } from '../../ui/form/TextField'

interface ContactFieldsProps {
  nameLabel: string
  /**
   * A function that accepts further names fits this type too, so each form can pass its own wider
   * field.
   */
  field: (name: 'name' | 'phone' | 'email') => { value: string; onChange: (value: string) => void }
}

export function ContactFields({ nameLabel, field }: ContactFieldsProps) {
  return (
    <>
      <TextField label={nameLabel} placeholder="Your name" autoComplete="name" required {...field('name')} />
      <TextField
        label="Phone Number"
        type="tel"
        placeholder="07X XXX XXXX"
        autoComplete="tel"
        {...field('phone')}
      />
      <TextField
        label="Email"
        type="email"
        placeholder="you@example.com"
        autoComplete="email"
        {...field('email')}
      />
    </>
  )
}
