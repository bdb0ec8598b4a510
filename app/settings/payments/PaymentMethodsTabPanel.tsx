/*
 * Lists the payment methods with their code, shortcut and order, and lets them be added, edited,
 * switched on or off and deleted. The list is read live and is also passed to the form, which
 * needs it to find shortcuts already in use. Switching and deleting act directly from the row, and
 * a failure of either ends in an error toast. Built-in methods offer neither of the two. Adding
 * and editing share one dialog, opened through the state of the panel.
 */
import { useState } from 'react'
import { formatRupeesCompact } from '../../../common/money'
import { keyOf } from '../../data/records/links'
import { unbookedTakingsOf } from '../../data/registers/methodAccounts'
import { isRequiredPosPaymentMethod, type PaymentMethod } from '../../data/registers/methodRules'
import {
  deletePaymentMethod,
  getAllLocalPaymentMethods,
  updatePaymentMethod,
} from '../../data/registers/paymentMethods'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { showToast } from '../../foundation/events'
import { useLive } from '../../storage/live/useLive'
import { MethodIcon } from '../../till/payment/MethodIcon'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { card, check, close, edit, plus, trash } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { List } from '../../ui/lists/List'
import { PaymentMethodForm } from './PaymentMethodForm'

/**
 * The text quotes the label of the button in the header, so the two have to change together.
 */
const EMPTY = {
  icon: card,
  title: 'No payment methods configured',
  text: 'Click "Add Payment Method" to get started',
}

/**
 * Takes the verb first and returns the handler, so it can be given straight to catch. With
 * "delete" the toast begins "Failed to delete payment method:".
 */
const tellFailure = (verb: string) => (error: unknown) =>
  showToast(`Failed to ${verb} payment method: ${errorMessage(error)}`, { type: 'error' })

/**
 * Catches nothing itself: any failure goes to the caller, which shows it. As the takings are read
 * first, a failure there ends everything before the question is asked, and nothing is deleted.
 */
async function remove(method: PaymentMethod) {
  // Has to be known before the dialog opens, since the warning is part of its text. The amount
  // only warns and does not block: with 0 the paragraph is left out, with more the user can still
  // confirm.
  const unbooked = await unbookedTakingsOf(method)
  const text = (
    <div className="grid gap-2">
      <p>Are you sure you want to delete this payment method?</p>
      {unbooked > 0 && (
        <p className="font-semibold text-bad">
          Open registers have taken {formatRupeesCompact(unbooked)} by it. Close them first, or this money
          reaches no account.
        </p>
      )}
    </div>
  )
  // Declining leaves the method as it is, with no toast.
  if (!(await confirmDialog({ title: method.method_name, text, confirm: 'Delete', danger: true }))) return
  await deletePaymentMethod(keyOf(method))
  showToast('Payment method deleted successfully! It will sync to the server automatically.', {
    type: 'success',
  })
}

/** The ways in which this branch takes money. */
export function PaymentMethodsTabPanel() {
  // The empty default lets the list and the form work before the first reading has arrived. What
  // forms holds goes to the list, which has the texts for loading and for an empty result.
  const { data = [], forms } = useLive(['pos_v3_payment_methods'], getAllLocalPaymentMethods)
  /** Without a method, a new one. */
  const [form, setForm] = useState<{ method?: PaymentMethod } | null>(null)
  // The form state has three cases: null keeps the dialog closed, an empty object opens it for a
  // new method, and an object with a method opens it for editing. Testing form.method instead of
  // form would make adding impossible. Closing sets null, so the dialog is unmounted and begins
  // afresh the next time.
  return (
    <section className="grid grid-cols-1 gap-3">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <h3 className="font-semibold">Payment Methods</h3>
        <Button onClick={() => setForm({})}>
          <Icon of={plus} size={16} />
          Add Payment Method
        </Button>
      </header>
      <p className="text-muted text-sm [&_b]:font-semibold [&_b]:text-ink">
        Default quick-pay suffixes: <b>Cash</b> uses <b>.</b> and <b>Card</b> uses <b>/</b>.{' '}
        <b>Credit Sale</b> uses <b>*</b>. Tap a method to change its shortcut.
      </p>
      <List
        {...forms}
        items={data}
        getKey={keyOf}
        loadingText="Loading payment methods..."
        empty={EMPTY}
        renderItem={method => <MethodRow method={method} onEdit={() => setForm({ method })} />}
      />
      {form && <PaymentMethodForm method={form.method} methods={data} onClose={() => setForm(null)} />}
    </section>
  )
}

/**
 * The large button over name and facts and the pencil at the end both open the form. The other two
 * buttons sit outside the large one, so pressing them does not open it as well.
 */
function MethodRow({ method, onEdit }: { method: PaymentMethod; onEdit: () => void }) {
  const { method_name, method_code, shortcut, display_order, is_active } = method
  const isBuiltIn = isRequiredPosPaymentMethod(method_code)
  // An empty shortcut stays in the array as an empty text and is filtered out before joining. A
  // method with code card, shortcut / and order 2 reads "Code: card · Shortcut: / · Order: 2";
  // without a shortcut the middle part and its dot are gone.
  const facts = [`Code: ${method_code}`, shortcut && `Shortcut: ${shortcut}`, `Order: ${display_order}`]
  // On the switch, the icon and colour show the present state, while the name tells what a press
  // will do: an active method has a green check named "Deactivate". Only is_active is sent, so the
  // other fields are not written back from this row.
  return (
    <fieldset aria-label={method_name} className="ui-row min-w-0">
      <button
        type="button"
        className={classes('flex min-w-0 flex-1 items-center gap-3 text-left', !is_active && 'text-muted')}
        onClick={onEdit}
      >
        <span className="grid w-6 shrink-0 place-items-center">
          <MethodIcon method={method} />
        </span>
        <span className="min-w-0">
          <span className="flex flex-wrap items-center gap-x-2">
            <span className="truncate font-medium">{method_name}</span>
            {isBuiltIn && <State>Built-in</State>}
            {!is_active && <State tone="warn">Inactive</State>}
          </span>
          <span className="block text-muted text-sm [overflow-wrap:anywhere]">
            {facts.filter(Boolean).join(' · ')}
          </span>
        </span>
      </button>
      <span className="flex">
        {!isBuiltIn && (
          <IconButton
            name={is_active ? 'Deactivate' : 'Activate'}
            icon={is_active ? check : close}
            className={is_active ? 'text-good' : 'text-bad'}
            onClick={() =>
              updatePaymentMethod(keyOf(method), { is_active: !is_active }).catch(tellFailure('toggle'))
            }
          />
        )}
        {!isBuiltIn && (
          <IconButton
            name="Delete"
            icon={trash}
            onClick={() => remove(method).catch(tellFailure('delete'))}
          />
        )}
        <IconButton name="Edit" icon={edit} onClick={onEdit} />
      </span>
    </fieldset>
  )
}
