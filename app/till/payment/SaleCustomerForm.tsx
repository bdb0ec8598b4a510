/*
 * Puts a customer on a bill that is already paid and saved. Typing in either field searches the
 * saved customers and lists matches under that field; picking one fills both fields and remembers
 * the record. Saving links the typed values, together with the picked record if there still is
 * one, to the sale, and then updates the offer that is open behind the form. If the form was
 * opened on the way to sending the receipt, that update also asks for the sending.
 */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { normalizeSmsPhone } from '../../../common/text/phone'
import { attachCustomerToCompletedSale, mayTakeCustomer } from '../../data/customers/attachCustomer'
import { type Customer, hasMobile, searchCustomers } from '../../data/customers/findCustomers'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { FormDialog } from '../../ui/form/FormDialog'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'
import { openLayer } from '../../ui/layers/layers'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { changeOffer } from './completeSale'

const MOST_SUGGESTIONS = 5
/**
 * Used when the form was opened in order to send, so that the button says that saving goes on to
 * the message.
 */
const SAVE_AND_SEND = { message: 'Save & Message', whatsapp: 'Save & Open WhatsApp' }

type Field = 'name' | 'mobile'

/** Who bought the bill that was just paid: a saved customer, or a new one by name and number. */
export function SaleCustomerForm({ till, data }: { till: Till; data: LayerData['saleCustomer'] }) {
  const { sale, billId, way } = data
  // The saved record behind the typed values, or null for somebody new. It must not outlive an
  // edit that makes the fields mean another person.
  const [picked, setPicked] = useState<Customer | null>(null)
  // The field that was last typed in, under which the matches appear. Null hides them and stops
  // the search.
  const [typedIn, setTypedIn] = useState<Field | null>(null)
  const inputs = { name: useRef<HTMLInputElement>(null), mobile: useRef<HTMLInputElement>(null) }
  const form = useForm({
    initial: { name: sale.customer_name ?? '', mobile: sale.customer_phone ?? '' },
    failure: 'Could not finish this action.',
    // The link comes first: if it fails, the offer stays unchanged and nothing is sent.
    async save(values) {
      setTypedIn(null)
      const paid = { sale, commitId: billId, scope: till.scope }
      const link = await attachCustomerToCompletedSale(paid, { ...values, picked })
      // The fields of the link replace those of the sale, so the offer shows the new name and
      // number. Without a way, toSend stays undefined and the customer is merely saved.
      changeOffer(till, billId, {
        sale: { ...sale, ...link },
        note: 'Customer saved on this bill.',
        toSend: way && { way, isFromForm: true },
      })
    },
  })
  const typed = typedIn ? form.values[typedIn].trim() : ''
  // The typed text is part of what the query depends on, so it runs again for each new text, and
  // an empty one finds nobody without searching.
  const { data: found = [] } = useLive(
    ['customers'],
    async () => (typed ? searchCustomers(typed) : []),
    typed,
  )
  // Filtered before it is cut, so customers who can't go on this sale take none of the five
  // places.
  const suggestions = found.filter(customer => mayTakeCustomer(sale, customer)).slice(0, MOST_SUGGESTIONS)

  function type(field: Field, text: string) {
    form.set({ [field]: text })
    setTypedIn(field)
    // A changed name always drops the picked customer. A changed number does so only if the
    // customer had a usable one and the text no longer matches it, so a number can be added to a
    // customer who had none.
    if (picked && (field === 'name' || (normalizeSmsPhone(picked.phone) && !hasMobile(picked, text))))
      setPicked(null)
  }

  function pick(customer: Customer) {
    const mobile = customer.phone ?? ''
    // The name is required, so a customer without one gets the number there. It is set directly
    // and not through type, which would open the matches again.
    form.set({ name: customer.customer_name || mobile, mobile })
    setPicked(customer)
    setTypedIn(null)
    // Enter saves from there, and a missing number is typed there.
    inputs.mobile.current?.focus()
  }

  // The focus starts on what is missing: the number if the sale came with a name, otherwise the
  // name. It goes by the initial values, so typing doesn't move it.
  const field = (name: Field) => ({
    ref: inputs[name],
    required: true,
    autoComplete: 'off',
    enterKeyHint: 'done' as const,
    autoFocus: name === (form.initial.name ? 'mobile' : 'name'),
    value: form.values[name],
    onChange: (text: string) => type(name, text),
  })
  function hide() {
    // The focus may be on a suggestion that is about to vanish, so it goes back to the field that
    // was being typed in.
    if (typedIn) inputs[typedIn].current?.focus()
    setTypedIn(null)
  }
  const under = (name: Field) =>
    typedIn === name &&
    suggestions.length > 0 && <Suggestions customers={suggestions} onPick={pick} onHide={hide} />

  return (
    <FormDialog
      size="sm"
      title="Add customer"
      about={`Bill #${sale.sale_number}`}
      saveLabel={way ? SAVE_AND_SEND[way] : 'Save customer'}
      busyLabel="Working…"
      form={form}
      onClose={() => closeLayer(till, 'saleCustomer')}
    >
      <TextField label="Customer name" {...field('name')} />
      {under('name')}
      <TextField label="Mobile number" type="tel" placeholder="077 123 4567" {...field('mobile')} />
      {under('mobile')}
    </FormDialog>
  )
}

interface SuggestionsProps {
  customers: readonly Customer[]
  onPick: (customer: Customer) => void
  onHide: () => void
}

/**
 * Mounted only while there are matches, so it takes over Escape and Back for just that time. The
 * layer is opened once, and what openLayer returns is the effect's cleanup.
 */
function Suggestions({ customers, onPick, onHide }: SuggestionsProps) {
  // Escape takes these away before it closes the form.
  const hide = useEffectEvent(() => {
    onHide()
    return true
  })
  // From the moment they are seen: a quick Escape would otherwise close the form.
  useLayoutEffect(() => openLayer({ onEscape: () => hide(), onBack: () => hide() }), [])
  return (
    <fieldset aria-label="Saved customers" className="grid min-w-0 grid-cols-1 gap-1">
      {customers.map(customer => (
        <Button key={keyOf(customer)} variant="quiet" size="lg" onClick={() => onPick(customer)}>
          <strong className="min-w-0 flex-1 truncate text-left">{customer.customer_name}</strong>
          <span className="font-normal">{customer.phone}</span>
        </Button>
      ))}
    </fieldset>
  )
}
