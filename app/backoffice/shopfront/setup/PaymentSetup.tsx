/*
 * Edits the payment methods that a shop offers. The whole list is one field of the form:
 * OptionList hands back a new array at each press or keystroke, form.set keeps it as an edit, and
 * the save sends it without the unnamed rows. Once the server has answered, the edit is dropped,
 * unless more was typed meanwhile, and the list follows the settings again.
 */
import type { PaymentOption } from '../../../../common/shop/settings'
import { DRAWN_SIGNS, PaymentSign } from '../../../shop/parts/PaymentSign'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { namedOnes, OptionList } from './OptionList'
import { SaveButton, SetupCard, type SetupProps, useSetupForm } from './saving'

/**
 * The empty id only fills the type: OptionList puts a new one over it when the option is added.
 */
const method = (name: string, icon: string, description: string): PaymentOption => ({
  id: '',
  name,
  icon,
  description,
})

/**
 * The names also tell OptionList what is already in the list, so a preset renamed here can be
 * added again beside a row that has its old name.
 */
const PAYMENT_OPTION_PRESETS = [
  method('Cash on Delivery', '💵', 'Pay cash when your order arrives'),
  method('Bank Transfer', '🏦', 'Direct bank transfer / online banking'),
  method('Card Payment', '💳', 'Visa / Mastercard accepted'),
  method('Frimi', '📱', 'Pay via Frimi mobile wallet'),
  method('eZ Cash', '📲', 'Pay via eZ Cash mobile wallet'),
  method('Pay in Store', '🏪', 'Pay when you visit our store'),
]

const WORDS = {
  quickAdd: 'Quick add common methods:',
  none: 'No payment methods yet. Use quick-add above or add a custom one below.',
  each: 'Method',
  add: '+ Add Custom Payment Method',
}

export function PaymentSetup(props: SetupProps) {
  const form = useSetupForm(props, { payment_options: props.settings.payment_options })
  const { payment_options } = form.values
  // A stored option may lack icon or instructions; the defaults give their inputs an empty text
  // instead of undefined. A row without a name stays on screen and is left out only on saving, so
  // a name can be cleared and typed anew.
  return (
    <>
      <SetupCard
        title="Payment Methods"
        about="Choose which payment methods customers can select at checkout."
      >
        <OptionList
          options={payment_options}
          onChange={payment_options => form.set({ payment_options })}
          presets={PAYMENT_OPTION_PRESETS}
          blank={method('', '', '')}
          idPrefix="pay_"
          words={WORDS}
          renderFields={({ icon = '', name, description, instructions = '' }, change) => (
            <>
              <TextField
                label="Name"
                className="col-span-2"
                maxLength={200}
                placeholder="Method name (e.g. Cash on Delivery)"
                value={name}
                onChange={name => change({ name })}
              />
              <SignField sign={icon} onChange={icon => change({ icon })} />
              <TextField
                label="Description"
                className="col-span-3"
                maxLength={500}
                placeholder="Short description (e.g. Pay when order arrives)"
                value={description}
                onChange={description => change({ description })}
              />
              <TextArea
                label="Instructions"
                className="col-span-3"
                rows={3}
                maxLength={2000}
                placeholder="Payment instructions shown to customer (e.g. bank account number, reference)"
                value={instructions}
                onChange={instructions => change({ instructions })}
              />
            </>
          )}
        />
      </SetupCard>
      <SaveButton
        form={form}
        label="Save Payment Settings"
        onSave={() => form.save({ payment_options: namedOnes(payment_options) }, 'Payment settings saved!')}
      />
    </>
  )
}

/** Shows the sign as shoppers will see it, until it is typed into. */
function SignField({ sign, onChange }: { sign: string; onChange: (sign: string) => void }) {
  // A sign in this set has a drawing, which is laid over the input while the input's own text is
  // transparent. Focus turns both round, so what is being typed can be seen.
  const isDrawn = DRAWN_SIGNS.has(sign)
  // The drawing takes no pointer events, so a press on it reaches the input below. The length is
  // counted in UTF-16 units: '💵' takes two, so 2 leaves room for one such sign.
  return (
    <div className="group relative">
      <TextField
        label="Icon"
        className={isDrawn ? '[&_input:not(:focus)]:text-transparent' : undefined}
        maxLength={2}
        placeholder="Icon"
        value={sign}
        onChange={onChange}
      />
      {isDrawn && (
        <span className="pointer-events-none absolute bottom-2.5 left-3 group-focus-within:hidden">
          <PaymentSign sign={sign} />
        </span>
      )}
    </div>
  )
}
