/*
 * Adds a new customer or edits an existing one; the presence of `customer` decides the title, the
 * button, the failure text and the kind of write. valuesOf turns a record, or nothing, into a full
 * set of form values, and useForm tracks them from there. Beside the form, a live lookup warns
 * when another customer already has the phone number. Saving also waits while the type field is
 * busy with a change of its own.
 */
import { useState } from 'react'
import { DEFAULT_CUSTOMER_TYPE } from '../../../../common/customers/customerTypes'
import { isBlank } from '../../../../common/text/cleanText'
import { emailFault } from '../../../../common/text/email'
import { readNumber } from '../../../../common/text/numbers'
import type { CustomerTypeCatalog } from '../../../data/customers/customerTypes'
import { type CustomerInput, createCustomer, updateCustomer } from '../../../data/customers/customerWrites'
import { type Customer, findOtherHolder } from '../../../data/customers/findCustomers'
import { useLive } from '../../../storage/live/useLive'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../ui/form/FormDialog'
import { FieldGrid } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { ScannedField } from '../../../ui/form/ScannedField'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { CustomerTypeField } from '../CustomerTypeField'

/**
 * Missing fields become blanks, so the same function serves a new customer. An opening balance of
 * 0 is kept as 0 by `??`, while a credit limit of 0 becomes null by `||` and shows as an empty
 * field. Only an explicit false makes a customer inactive; a record without the flag counts as
 * active.
 */
const valuesOf = (customer: Partial<Customer> = {}) =>
  ({
    customer_name: customer.customer_name ?? '',
    customer_code: customer.customer_code ?? '',
    phone: customer.phone ?? '',
    email: customer.email ?? '',
    address: customer.address ?? '',
    city: customer.city ?? '',
    tax_number: customer.tax_number ?? '',
    opening_balance: readNumber(customer.opening_balance) ?? null,
    credit_limit: readNumber(customer.credit_limit) || null,
    customer_type: customer.customer_type || DEFAULT_CUSTOMER_TYPE,
    notes: customer.notes ?? '',
    is_active: customer.is_active !== false,
  }) satisfies CustomerInput

interface CustomerFormDialogProps {
  /** None for a new one. */
  customer?: Customer
  /**
   * Handed straight to the type field, which lets a person choose from it.
   */
  catalog: CustomerTypeCatalog
  onClose: () => void
}

export function CustomerFormDialog({ customer, catalog, onClose }: CustomerFormDialogProps) {
  // Set by the type field through onBusyChange and given to the dialog as isWaiting, so the form
  // is held while a type is being saved.
  const [isSavingType, setSavingType] = useState(false)
  const form = useForm({
    initial: valuesOf(customer),
    // Only a blank name and a faulty email stop the save; a phone number held by someone else does
    // not.
    check: ({ customer_name, email }) => ({
      customer_name: isBlank(customer_name) && 'Customer name is required',
      email: emailFault(email),
    }),
    // An edit sends just the changed fields, so values changed elsewhere in the meantime are not
    // overwritten by the form's older copies. A new customer needs the full set.
    save: (values, changes) => (customer ? updateCustomer(customer, changes) : createCustomer(values)),
    failure: customer ? 'Failed to update customer' : 'Failed to create customer',
  })
  // Taken from the form's current values, not the stored record, so the lookup below follows what
  // is being typed.
  const { phone } = form.values
  // The customer being edited is passed along so that his own record is not reported as the other
  // holder. The phone is also the third argument, tying the lookup to the number in the field. The
  // answer is shown as a help text under it.
  const { data: holder } = useLive(['customers'], () => findOtherHolder(phone, customer), phone)
  // Only the opening balance accepts a negative number, since it can stand for an advance. A
  // deleted type stays selected when editing a customer who has it, but is not kept for a new one.
  return (
    <FormDialog
      title={customer ? 'Edit Customer' : 'Add New Customer'}
      saveLabel={customer ? 'Update' : 'Create'}
      size="lg"
      isWaiting={isSavingType}
      form={form}
      onClose={onClose}
    >
      <FieldGrid>
        <TextField
          label="Customer Name *"
          placeholder="Enter customer name"
          {...form.field('customer_name')}
        />
        <ScannedField
          label="Customer Code"
          placeholder="Auto-generated if empty"
          {...form.field('customer_code')}
        />
        <TextField
          label="Phone"
          type="tel"
          placeholder="Phone number"
          help={holder && `${holder.customer_name} has this number already.`}
          {...form.field('phone')}
        />
        <TextField label="Email" type="email" placeholder="name@example.com" {...form.field('email')} />
        <TextField label="Address" placeholder="Street address" {...form.field('address')} />
        <TextField label="City" placeholder="City" {...form.field('city')} />
        <NumberField
          label="Opening Balance (Rs.)"
          placeholder="0.00"
          help="Positive: customer owes you. Negative: customer has an advance. Excludes bills and payments recorded here."
          negative
          {...form.field('opening_balance')}
        />
        <NumberField label="Credit Limit" placeholder="0" {...form.field('credit_limit')} />
        <TextField label="Tax Number" placeholder="Tax number" {...form.field('tax_number')} />
        <CustomerTypeField
          catalog={catalog}
          preserveDeletedSelection={Boolean(customer)}
          onBusyChange={setSavingType}
          {...form.field('customer_type')}
        />
      </FieldGrid>
      <TextArea label="Notes" rows={3} placeholder="Additional notes" {...form.field('notes')} />
      <ToggleRow
        label="Active"
        help="An inactive customer is no longer found here or at the till, and their dues leave the totals."
        {...form.toggle('is_active')}
      />
    </FormDialog>
  )
}
