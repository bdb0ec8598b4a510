/*
 * Creates a customer over the till and puts him on the bill. The opening data carries a phone, a
 * name and a wait, which is the credit sale or account payment that stopped for want of a
 * customer. Saving hands the new customer and the wait to `selectCustomer`; closing unsaved hands
 * the wait to `giveUpWait`. The values live in `useForm`, and the fields are bound to them by
 * name.
 */
import { useRef, useState } from 'react'
import { DEFAULT_CUSTOMER_TYPE } from '../../../common/customers/customerTypes'
import { Refusal } from '../../../common/refusal'
import { firstText } from '../../../common/text/cleanText'
import { CustomerTypeField } from '../../backoffice/customers/CustomerTypeField'
import { useCustomerTypes } from '../../data/customers/customerTypes'
import { quickCreateCustomer } from '../../data/customers/customerWrites'
import { FormDialog } from '../../ui/form/FormDialog'
import { FoldedSection } from '../../ui/form/FormSection'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'
import { hideTillToast } from '../screen/feedback'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import type { NewCustomer } from './customerWait'
import { selectCustomer, tellNumberIsSaved } from './selectCustomer'
import { giveUpWait } from './waiting'

/** A new customer without leaving the till. What has waited for him goes on when he is saved. */
export function CustomerFormModal({ till, data }: { till: Till; data: NewCustomer }) {
  const { phone, customer_name, wait } = data
  // Read from the opening data and not from the typed values, so labels, title and field order
  // stay put while the number is edited. `openCustomerForm` fills the phone only when the typed
  // text is a ten digit mobile; a text such as "Nimal" arrives as `customer_name` and leaves this
  // false.
  const isQuick = phone !== ''
  const catalog = useCustomerTypes(till.scope)
  const [isTypeBusy, setTypeBusy] = useState(false)
  // A ref and not state: `close` must see the new value at once, without waiting for a render.
  const isSaved = useRef(false)
  const phoneInput = useRef<HTMLInputElement>(null)
  const form = useForm({
    initial: { customer_name, phone, email: '', address: '', city: '', customer_type: DEFAULT_CUSTOMER_TYPE },
    failure: 'Unable to save customer',
    // An entry is falsy when its field is fine, otherwise the message to show. A type is refused
    // only if the catalog lists it as deleted; a key that the catalog does not list passes.
    check: values => ({
      customer_name: !firstText(values.customer_name, values.phone) && 'Enter a name or mobile number',
      customer_type:
        catalog.types.some(type => type.key === values.customer_type && type.deleted) &&
        'Choose an active customer type',
    }),
    async save(values) {
      const { customer, already } = await quickCreateCustomer(values, till.scope)
      // The customer is already written here; this only keeps him off the bill of a till that
      // ended during the wait. `isSaved` is still false, so closing the form afterwards goes
      // through `giveUpWait`.
      if (!till.isAlive()) throw new Refusal('The business or branch changed. Reopen the customer form.')
      // Set before the layer closes, so that a `close` that follows does not give up the wait that
      // is about to be fulfilled.
      isSaved.current = true
      closeLayer(till, 'customerForm')
      // It may still ask for the name.
      hideTillToast()
      // The wait left the till when the form was opened, so it is passed on explicitly. A null
      // stays null; only undefined would make `selectCustomer` look on the till for one.
      selectCustomer(till, customer, wait, 'Customer created successfully!')
      if (already) tellNumberIsSaved()
    },
  })

  function close() {
    if (isSaved.current) return
    closeLayer(till, 'customerForm')
    giveUpWait(till, wait)
  }

  const phoneField = (
    <TextField
      ref={phoneInput}
      label={isQuick ? 'Mobile number' : 'Phone'}
      type="tel"
      placeholder="07xxxxxxxx"
      autoComplete="off"
      enterKeyHint="done"
      {...form.field('phone')}
    />
  )
  return (
    <FormDialog
      title={isQuick ? 'New customer' : 'Add New Customer'}
      about="Save customer details for this sale."
      saveLabel={
        wait?.for === 'creditSale'
          ? 'Save and finish credit sale'
          : isQuick
            ? 'Save customer'
            : 'Create Customer'
      }
      form={form}
      isWaiting={isTypeBusy}
      onClose={close}
    >
      <fieldset aria-label="Customer details" className="grid min-w-0 grid-cols-1 gap-3.5">
        {isQuick && phoneField}
        <TextField
          autoFocus
          label="Customer Name"
          placeholder="Customer name"
          autoComplete="off"
          enterKeyHint="done"
          {...form.field('customer_name')}
          onKeyDown={event => {
            // Somebody without a number may owe a bill, and nobody could ask for the money.
            if (event.key !== 'Enter' || form.values.phone.trim()) return
            // Without this, Enter would submit the form. Once a phone is filled in, the handler
            // returns early and Enter saves; Enter in the phone field is not held back, so a name
            // alone can still be saved from there.
            event.preventDefault()
            phoneInput.current?.focus()
          }}
        />
        {!isQuick && phoneField}
      </fieldset>
      <p className="-mt-1.5 text-muted text-sm">
        {isQuick
          ? 'Check the mobile number. If the name is blank, the number is saved as the name.'
          : 'Enter a name or mobile number. Customer code is generated automatically.'}
      </p>
      <CustomerTypeField catalog={catalog} onBusyChange={setTypeBusy} {...form.field('customer_type')} />
      <FoldedSection title="Contact details" about="Optional" startsOpen={!isQuick}>
        <TextField label="Email" type="email" placeholder="name@example.com" {...form.field('email')} />
        <TextField label="City" placeholder="City" {...form.field('city')} />
        <TextField
          className="col-span-full"
          label="Address"
          placeholder="Street address"
          {...form.field('address')}
        />
      </FoldedSection>
    </FormDialog>
  )
}
