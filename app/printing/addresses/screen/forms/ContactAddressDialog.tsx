/*
 * Asks for the address of a customer or supplier and hands the completed entry to onSave. The
 * caller does the storing and the selecting; the dialog checks the fields and reports success once
 * onSave has resolved.
 */
import { State } from '../../../../ui/controls/State'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'
import { SAMPLE } from '../../RecipientFields'
import { type AddressListEntry, SOURCES, showAddressStatus } from '../entries'

interface ContactAddressDialogProps {
  contact: AddressListEntry
  /**
   * Must resolve only when the contact is both stored and selected, as the message shown
   * afterwards claims both.
   */
  onSave: (contact: AddressListEntry) => Promise<void>
  onClose: () => void
}

export function ContactAddressDialog({ contact, onSave, onClose }: ContactAddressDialogProps) {
  // The badge names a single record, as in "Customer", the label its whole table, as in
  // "Customers".
  const { label, badge } = SOURCES[contact.source]
  const form = useForm({
    initial: contact,
    // Street and city are both required. If both are blank, one message at the street covers them;
    // otherwise the missing one gets its own, so "Fort" without a city marks just the city.
    check: ({ street, city }) =>
      (street + city).trim()
        ? { street: !street && 'Please enter the street', city: !city && 'Please enter the city' }
        : { street: 'Please enter at least a street or city' },
    failure: 'Failed to save address',
    // The phone comes from the second argument and replaces the one in the values because it
    // stands after the spread. If that argument has none, an empty text is sent, which onSave has
    // to be able to take.
    async save(values, { phone = '' }) {
      // A number that was not touched may have been corrected elsewhere meanwhile.
      await onSave({ ...values, phone })
      showAddressStatus(`Address saved to ${label} table and selected!`)
    },
  })
  return (
    <FormDialog
      title={`${badge} Shipping Address`}
      form={form}
      saveLabel="Save & Select for Print"
      busyLabel="Saving..."
      onClose={onClose}
    >
      <p className="font-semibold [overflow-wrap:anywhere]">
        {contact.shopName} <State>{badge}</State>
      </p>
      <p className="text-sm text-muted">
        Enter shipping address for this contact. This will be saved directly into your <b>{label}</b> database
        table and auto-selected for printing.
      </p>
      <TextField
        required
        label="Street Address / Landmark *"
        placeholder={SAMPLE.street}
        {...form.field('street')}
      />
      <TextField required label="City / District *" placeholder="e.g. COLOMBO 03" {...form.field('city')} />
      <TextField
        type="tel"
        label="Mobile / Phone Number"
        placeholder={SAMPLE.phone}
        {...form.field('phone')}
      />
    </FormDialog>
  )
}
