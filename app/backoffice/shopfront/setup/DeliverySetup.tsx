/*
 * Edits a shop's delivery options and charges in one form with one save button. The stored
 * settings seed `useSetupForm`, the fields change its values, and nothing is sent until `save`
 * runs. Both cards share that form, so saving covers the options and the two charges together.
 * `Charge` wraps the number field for amounts that are plain numbers in the settings but look
 * empty at 0.
 */
import { useState } from 'react'
import { shopMoney } from '../../../../common/shop/messages'
import { FieldGrid } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import { namedOnes, OptionList } from './OptionList'
import { SaveButton, SetupCard, type SetupProps, useSetupForm } from './saving'

const option = (name: string, charge: number, description: string) => ({ id: '', name, charge, description })

/**
 * The amounts are plain numbers taken in whatever currency the settings name; nothing converts
 * them, so 300 stays 300 in each currency.
 */
const DELIVERY_OPTION_PRESETS = [
  option('Store Pickup', 0, 'Pick up from our store'),
  option('Standard Delivery', 300, '2–4 business days'),
  option('Express Delivery', 600, 'Same day or next day'),
  option('Island-wide Courier', 400, '3–5 business days island-wide'),
  option('Free Delivery', 0, 'Free delivery for qualifying orders'),
]

const WORDS = {
  quickAdd: 'Quick add common options:',
  none: 'No delivery options yet. Use the quick-add buttons above or add a custom one below.',
  each: 'Option',
  add: '+ Add Custom Option',
}

export function DeliverySetup(props: SetupProps) {
  const { currency, packing_charge, free_delivery_above, delivery_options } = props.settings
  // Only these three settings enter the form and its save. The currency is read for labels and is
  // not edited here.
  const form = useSetupForm(props, { packing_charge, free_delivery_above, delivery_options })
  const { values } = form
  // The options pass through `namedOnes` on the way out only, so the rows on screen keep what is
  // being typed, even while a name is still blank.
  const save = () =>
    form.save({ ...values, delivery_options: namedOnes(values.delivery_options) }, 'Delivery settings saved!')
  // A row's field hands `change` just the part it edits, for example `{ charge: 300 }`. The green
  // line follows the unsaved value, so it appears as soon as an amount above 0 is typed and goes
  // again at 0.
  return (
    <>
      <SetupCard
        title="Delivery Options"
        about="Add the delivery methods you offer. Customers choose at checkout."
      >
        <OptionList
          options={values.delivery_options}
          onChange={delivery_options => form.set({ delivery_options })}
          presets={DELIVERY_OPTION_PRESETS}
          blank={option('', 0, '')}
          idPrefix="opt_"
          words={WORDS}
          renderFields={({ name, charge, description }, change) => (
            <>
              <TextField
                label="Name"
                className="col-span-2"
                maxLength={200}
                placeholder="Name (e.g. Standard Delivery)"
                value={name}
                onChange={name => change({ name })}
              />
              <Charge label={`Charge (${currency})`} value={charge} onChange={charge => change({ charge })} />
              <TextField
                label="Description"
                className="col-span-3"
                maxLength={500}
                placeholder="Description (e.g. 2-3 business days)"
                value={description}
                onChange={description => change({ description })}
              />
            </>
          )}
        />
      </SetupCard>
      <SetupCard title="Charges">
        <FieldGrid>
          <Charge
            label="Packing Charge"
            end={currency}
            help="Added to every order automatically"
            {...form.field('packing_charge')}
          />
          <Charge
            label="Free Delivery Above"
            end={currency}
            help="Set 0 to disable. Delivery becomes free when cart total exceeds this."
            {...form.field('free_delivery_above')}
          />
        </FieldGrid>
        {values.free_delivery_above > 0 && (
          <p className="text-sm text-good">
            Free delivery unlocked for orders over {shopMoney(currency, values.free_delivery_above)}
          </p>
        )}
      </SetupCard>
      <SaveButton form={form} label="Save Delivery Settings" onSave={save} />
    </>
  )
}

interface ChargeProps {
  label: string
  help?: string
  end?: string
  value: number
  onChange: (value: number) => void
}

/** Nothing and 0 are the same here. The field shows nothing, but while "0.50" is being typed. */
function Charge({ value, onChange, ...field }: ChargeProps) {
  // The parent stores 0 both for an emptied field and for a typed 0, so `value` alone cannot tell
  // them apart; this flag does. A stored 0 therefore opens as an empty field with its placeholder.
  const [isZeroTyped, setZeroTyped] = useState(false)
  return (
    <NumberField
      {...field}
      placeholder="0"
      value={value || (isZeroTyped ? 0 : null)}
      onChange={typed => {
        // Typing "0.50" starts with 0: the flag turns true and the field is given 0, not null, so
        // the first digit is not wiped. At 0.5 the value shows by itself and the flag falls back
        // to false.
        setZeroTyped(typed === 0)
        // An emptied field reports null, which the settings cannot hold, so the parent gets 0.
        onChange(typed ?? 0)
      }}
    />
  )
}
