/*
 * Adds an address to the device book or changes a saved one, in a card that shrinks to its header
 * while no form is open. The parent owns the open form and is asked through onForm to open or
 * close it. A submit goes through the name check and, for a likely duplicate, a question; then the
 * book is written, the text it returns is shown, the form closes and the parent reloads the list.
 */
import { Button } from '../../../../ui/controls/Button'
import { Card } from '../../../../ui/controls/Card'
import { Message } from '../../../../ui/form/Message'
import { useForm } from '../../../../ui/form/useForm'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { savePrintAddress, updatePrintAddress } from '../../book/addressBook'
import type { DeviceBook } from '../../book/deviceBook'
import { isPossibleDuplicate, NO_RECIPIENT, type Recipient } from '../../book/printAddress'
import { RecipientFields } from '../../RecipientFields'
import { type AddressListEntry, showAddressStatus } from '../entries'
import type { OpenForm } from './useEntryActions'

interface AddressFormCardProps {
  book: DeviceBook
  saved: readonly AddressListEntry[]
  /** Whose texts are suggested. */
  known: readonly Recipient[]
  /**
   * Null is closed, an empty object is a new address, and one with "edited" changes that entry.
   */
  form: OpenForm
  onForm: (form: OpenForm) => void
  onSaved: () => void
}

export function AddressFormCard(props: AddressFormCardProps) {
  const { form, onForm } = props
  // The key makes React mount a fresh form when another entry is edited, so nothing typed for one
  // entry is carried over to the next.
  return (
    <Card
      className={form ? undefined : 'py-2.5 *:empty:hidden'}
      title={form?.edited ? 'Edit address' : 'Add an address'}
      headerExtra={
        <Button variant="quiet" className="ml-auto" onClick={() => onForm(form ? null : {})}>
          {form ? '✕ Cancel' : '+ New address'}
        </Button>
      }
    >
      {form && <AddressForm key={form.edited?.id} {...props} edited={form.edited} />}
    </Card>
  )
}

function AddressForm({
  book,
  saved,
  known,
  edited,
  onForm,
  onSaved,
}: AddressFormCardProps & { edited?: AddressListEntry }) {
  // Leaves out the entry being edited, which would otherwise be reported as a duplicate of itself.
  // A new address has no id to leave out and is compared with all.
  const others = saved.filter(({ id }) => id !== edited?.id)
  const form = useForm<Recipient>({
    initial: edited ?? NO_RECIPIENT,
    check: ({ shopName }) => ({ shopName: !shopName.trim() && 'Please enter a shop name' }),
    failure: 'Save failed',
    // Declining the question returns before anything is written, and the form stays open. For an
    // update the id comes after the spread values, so the write goes to the entry that was opened.
    async save(values) {
      const question = { title: 'Possible duplicate detected. Save anyway?', confirm: 'Save' }
      if (isPossibleDuplicate(values, others) && !(await confirmDialog(question))) return
      showAddressStatus(
        await (edited
          ? updatePrintAddress(book, { ...values, id: edited.id })
          : savePrintAddress(book, values)),
      )
      // Reached only once the write has succeeded; a rejected one skips both calls and leaves the
      // form open with what was typed.
      onForm(null)
      onSaved()
    },
  })
  const saveLabel = edited ? 'Update address' : 'Save address'
  return (
    <form
      className="grid gap-3"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page again.
        event.preventDefault()
        void form.submit()
      }}
    >
      <Message isFault>{form.faults.shopName || form.fault}</Message>
      <fieldset disabled={form.isBusy} className="grid min-w-0 grid-cols-1 gap-3 sm:grid-cols-2">
        <RecipientFields
          autoFocus
          values={form.values}
          onChange={form.set}
          known={known}
          nameNote={isPossibleDuplicate(form.values, others) && '⚠ Possible duplicate'}
        />
      </fieldset>
      <Button type="submit" variant="accent-soft" className="justify-self-end" busy={form.isBusy}>
        {form.isBusy ? 'Saving…' : saveLabel}
      </Button>
    </form>
  )
}
