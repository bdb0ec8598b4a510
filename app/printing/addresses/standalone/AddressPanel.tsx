/*
 * Shows a card that opens and closes the form for a new or an existing address, and saves what is
 * typed into the book of this browser. The parent holds the addresses and which form is open;
 * AddressForm keeps just the typed values until they are saved. After a save the form closes and
 * the parent reloads. After a failure the parent reloads too, but the form stays open with its
 * text.
 */
import { type KeyboardEvent, useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { isPossibleDuplicate, NO_RECIPIENT, type Recipient } from '../book/printAddress'
import { RecipientFields } from '../RecipientFields'
import { localSaveAddress, localUpdateAddress, type PlacedAddress } from './localBook'
import { showFailure, showStatus } from './status'

const LABELS: Recipient = { shopName: 'SHOP NAME', street: 'STREET', city: 'CITY', phone: 'PHONE' }

/** The form is open: for this address, or for a new one. */
export type OpenForm = { edited?: PlacedAddress } | null

interface AddressPanelProps {
  addresses: readonly PlacedAddress[]
  form: OpenForm
  onForm: (form: OpenForm) => void
  onReload: (change?: { editedAt?: number }) => void
}

/**
 * The form's key is made from the edited address, so choosing another one mounts a fresh form.
 * Without it useState would keep the texts of the address opened before.
 */
export function AddressPanel(props: AddressPanelProps) {
  const { form, onForm } = props
  return (
    <Card
      className="*:empty:hidden"
      title={form?.edited ? 'EDIT ADDRESS' : 'ADD NEW ADDRESS'}
      headerExtra={
        <Button variant="quiet" className="ml-auto" onClick={() => onForm(form ? null : {})}>
          {form ? 'CANCEL' : 'NEW ADDRESS'}
        </Button>
      }
    >
      {form && <AddressForm key={JSON.stringify(form.edited)} {...props} edited={form.edited} />}
    </Card>
  )
}

/** Enter leads from field to field, and saves in the last. */
function moveOn(event: KeyboardEvent<HTMLFormElement>) {
  if (event.key !== 'Enter' || event.defaultPrevented) return
  const fields = [...event.currentTarget.querySelectorAll<HTMLElement>('input[id][name]')]
  const place = event.target instanceof HTMLElement ? fields.indexOf(event.target) : -1
  // In the last field, or outside the listed fields, the key keeps its normal effect, which in the
  // last field submits the form.
  if (place < 0 || place === fields.length - 1) return
  event.preventDefault()
  fields[place + 1]?.focus()
}

function AddressForm({
  addresses,
  edited,
  onForm,
  onReload,
}: AddressPanelProps & { edited?: PlacedAddress }) {
  const [values, setValues] = useState<Recipient>(edited ?? NO_RECIPIENT)
  // An edited address would match its own entry in the book, so only new ones are compared.
  const isDuplicate = !edited && isPossibleDuplicate(values, addresses)

  async function save() {
    if (!values.shopName.trim()) return showStatus('PLEASE ENTER A SHOP NAME', false)
    if (isDuplicate && !(await confirmDialog({ title: 'POSSIBLE DUPLICATE DETECTED. SAVE ANYWAY?' }))) return
    try {
      if (edited) localUpdateAddress(edited, values)
      else localSaveAddress(values)
      showStatus(edited ? 'Address updated successfully!' : 'Address saved successfully!')
      onForm(null)
      // For a new address editedAt is undefined, which matches no position.
      onReload({ editedAt: edited?.position })
    } catch (error) {
      showFailure(error)
      onReload()
    }
  }

  return (
    <form
      className="grid grid-cols-1 gap-3 sm:grid-cols-2"
      onKeyDown={moveOn}
      onSubmit={event => {
        event.preventDefault()
        void save()
      }}
    >
      <RecipientFields
        autoFocus
        labels={LABELS}
        values={values}
        known={addresses}
        nameNote={isDuplicate && 'Possible duplicate'}
        onChange={change => setValues({ ...values, ...change })}
      />
      <Button type="submit" variant="accent-soft" className="col-span-full sm:justify-self-end">
        {edited ? 'UPDATE ADDRESS' : 'SAVE ADDRESS'}
      </Button>
    </form>
  )
}
