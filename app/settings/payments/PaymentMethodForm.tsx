/*
 * Adds a payment method, or edits one when a method is given. Values are checked first: a name, a
 * code and a shortcut that is still free. On saving, an edit sends only the changed fields and a
 * new method sends them all, both tidied by fieldsOf. A failure becomes a refusal carrying its
 * reason, and the toast appears only after success. Built-in methods keep their code and have no
 * switch for being active.
 */
import { Refusal } from '../../../common/refusal'
import { keyOf } from '../../data/records/links'
import {
  holderOfShortcut,
  isRequiredPosPaymentMethod,
  isTakenAtTill,
  type PaymentMethod,
} from '../../data/registers/methodRules'
import { addPaymentMethod, updatePaymentMethod } from '../../data/registers/paymentMethods'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { showToast } from '../../foundation/events'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { FormDialog } from '../../ui/form/FormDialog'
import { NumberField } from '../../ui/form/NumberField'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'

/**
 * Serves as the initial icon, as the placeholder and as the replacement for an icon left blank.
 */
const USUAL_ICON = '💵'

interface Values {
  method_name: string
  method_icon: string
  method_code: string
  shortcut: string
  /**
   * Null while the field is empty; it is stored as 0.
   */
  display_order: number | null
  is_active: boolean
}

/**
 * A new method starts active, at order 0 and with empty texts. The fallbacks use ?? so that a
 * stored false, 0 or empty text is kept.
 */
const valuesOf = (method?: PaymentMethod): Values => ({
  method_name: method?.method_name ?? '',
  method_icon: method?.method_icon ?? USUAL_ICON,
  method_code: method?.method_code ?? '',
  shortcut: method?.shortcut ?? '',
  display_order: method?.display_order ?? 0,
  is_active: method?.is_active ?? true,
})

/**
 * Takes partial values, so a field that is absent has to stay absent: trimming an undefined name
 * would throw, and an order not touched would be overwritten with 0. Spreading false adds nothing,
 * which makes the conditions work. Example: a change of only the name to " Card " gives just the
 * name "Card".
 */
const fieldsOf = ({ method_name, method_icon, display_order, ...others }: Partial<Values>) => ({
  ...others,
  ...(method_name !== undefined && { method_name: method_name.trim() }),
  ...(method_icon !== undefined && { method_icon: method_icon.trim() || USUAL_ICON }),
  ...(display_order !== undefined && { display_order: display_order ?? 0 }),
})

/**
 * Signs with a meaning at the till are refused first, before looking for another method with the
 * same key. False means there is no objection, as the check of the form expects.
 */
function whyNotShortcut(shortcut: string, others: readonly PaymentMethod[]): string | false {
  if (isTakenAtTill(shortcut))
    return 'Choose a letter or another sign: digits and , + - = _ % @ & # have a meaning of their own at the till.'
  const holder = holderOfShortcut(others, shortcut)
  return holder ? `This key already pays by ${holder.method_name}. Choose another one.` : false
}

interface PaymentMethodFormProps {
  /** Without one it is new. */
  method?: PaymentMethod
  /**
   * The whole list, with the edited method and the inactive ones still in it.
   */
  methods: readonly PaymentMethod[]
  onClose: () => void
}

export function PaymentMethodForm({ method, methods, onClose }: PaymentMethodFormProps) {
  const isBuiltIn = isRequiredPosPaymentMethod(method?.method_code)
  const form = useForm({
    initial: valuesOf(method),
    // The edited method is taken out by its stored code, or its own shortcut would be reported as
    // taken. A new method has no such code, so it is compared with all. The typed code needs no
    // trimming, because its field lets no spaces through.
    check: values => ({
      method_name: !values.method_name.trim() && 'Enter a name',
      method_code: !values.method_code && 'Enter a code',
      shortcut: whyNotShortcut(
        values.shortcut,
        methods.filter(other => other.method_code !== method?.method_code),
      ),
    }),
    async save(values, changes) {
      const saving = method
        ? updatePaymentMethod(keyOf(method), fieldsOf(changes))
        : addPaymentMethod(fieldsOf(values))
      // Throwing here ends the save, so the success toast below is not reached.
      await saving.catch(error => {
        throw new Refusal(`Failed to ${method ? 'update' : 'add'} payment method: ${errorMessage(error)}`)
      })
      const message = method
        ? 'Payment method updated! Saved on this device and queued to sync to the server.'
        : 'Payment method added successfully! It will sync to the server automatically.'
      showToast(message, { type: 'success' })
    },
  })
  // In the code field, onChange stands after the spread of form.field and therefore replaces the
  // handler from there. Moved before it, the raw text would be taken. "Gift Card" is turned into
  // "giftcard": lower case first, then everything but letters, digits and underscores is removed,
  // so capitals survive as small letters.
  return (
    <FormDialog
      title={method ? 'Edit Payment Method' : 'Add Payment Method'}
      saveLabel={method ? 'Update Payment Method' : 'Add Payment Method'}
      form={form}
      onClose={onClose}
    >
      <div className="grid grid-cols-[minmax(0,1fr)_6rem] items-start gap-3">
        <TextField label="Method Name *" maxLength={60} {...form.field('method_name')} />
        <TextField
          label="Icon (Emoji)"
          maxLength={2}
          placeholder={USUAL_ICON}
          inputClass="text-xl [&_input]:text-center"
          {...form.field('method_icon')}
        />
      </div>
      <TextField
        label="Method Code * (e.g., cash, card, upi)"
        placeholder="cash"
        maxLength={40}
        autoCapitalize="off"
        readOnly={isBuiltIn}
        inputClass={isBuiltIn ? 'text-muted' : undefined}
        help={isBuiltIn && 'Built-in methods keep their code (cash, card, credit_sale).'}
        {...form.field('method_code')}
        onChange={text => form.set({ method_code: text.toLowerCase().replace(/[^a-z0-9_]/g, '') })}
      />
      <TextField
        label="Keyboard shortcut (optional)"
        maxLength={10}
        autoCapitalize="off"
        placeholder="e.g. . for Cash, / for Card"
        help="Type the payment amount in the search bar, then this key to confirm (desktop). Leave empty to disable."
        {...form.field('shortcut')}
      />
      <NumberField
        label="Display Order"
        kind="whole"
        negative
        maxLength={6}
        {...form.field('display_order')}
      />
      {isBuiltIn ? (
        <p className="text-muted text-sm">Built-in payment methods are always active on the POS.</p>
      ) : (
        <ToggleRow label="Active" {...form.toggle('is_active')} />
      )}
    </FormDialog>
  )
}
