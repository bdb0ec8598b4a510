/*
 * Edits the field settings of the open form: visible fields, Enter order, required category,
 * keypad, jump delays and sticker threshold. Each control goes through `useFieldSettings`, which
 * merges a change into the current settings, cleans the whole and writes it to the form store. The
 * switches show the store directly, while the number fields keep a draft during typing. Nothing is
 * stored on the device from here.
 */
import { useState } from 'react'
import { cleanFieldSettings, type FieldSettings } from '../../../data/products/form/formSettings'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FormSection } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { useProductForm, useProductFormStore } from '../state/store'
import { EnterOrderList } from './EnterOrderList'
import { PRODUCT_FIELD_TOGGLES } from './labels'

/**
 * Maps settings that are not boolean to `never`, which drops out of the union. `flag` therefore
 * refuses names such as `enterFieldOrder` or `stickerThreshold` at compile time.
 */
type Flag = {
  [Name in keyof FieldSettings]: FieldSettings[Name] extends boolean ? Name : never
}[keyof FieldSettings]

/** The form's own settings, and what changes them: it shows on the form at once. */
function useFieldSettings() {
  const form = useProductFormStore()
  const { fieldSettings } = useProductForm('fieldSettings')
  // Values come in as `unknown`, such as the null of an emptied number field, and pass through
  // `cleanFieldSettings` before they reach the store. The merge starts from the settings of the
  // last render, so changes that belong together must go into one call.
  const change = (changes: Partial<Record<keyof FieldSettings, unknown>>) =>
    form.setState({ fieldSettings: cleanFieldSettings({ ...fieldSettings, ...changes }) })
  // `as const` makes this a pair; as a plain array, each element would have the type of either
  // one.
  return [fieldSettings, change] as const
}

export function FieldsTab() {
  const [settings, change] = useFieldSettings()
  // Builds the two props that tie a `ToggleRow` to one setting, ready to be spread into it.
  const flag = (name: Flag) => ({
    checked: settings[name],
    onChange: (isOn: boolean) => change({ [name]: isOn }),
  })
  return (
    <div className="grid gap-3.5 pt-3.5 [&_section>div]:grid-cols-1">
      <div className="grid gap-x-3.5 sm:grid-cols-[auto_auto]">
        {PRODUCT_FIELD_TOGGLES.map(([name, label]) => (
          <ToggleRow key={name} label={label} {...flag(name)} />
        ))}
      </div>
      <FormSection
        title="Enter key order"
        about="Move fields into the order you want to type. Hidden fields are skipped automatically. Enter on Save / Update saves the product. The form layout stays the same."
      >
        <EnterOrderList
          order={settings.enterFieldOrder}
          onChange={enterFieldOrder => change({ enterFieldOrder })}
        />
      </FormSection>
      <FormSection
        title="Must need values"
        about="Category is required when adding or editing a product. Turn this off if a category is not needed."
      >
        <ToggleRow label="Category is required" {...flag('requireCategory')} />
      </FormSection>
      <FormSection
        title="On-Screen Keyboard"
        about="Custom number keypad for Stock / Cost / Sale. Off by default — use the device keyboard (recommended on low-end devices)."
      >
        <ToggleRow label="Enable on-screen keyboard" {...flag('onScreenKeyboardEnabled')} />
      </FormSection>
      <FormSection
        title="Auto Field Jumping"
        about="When typing Stock / Cost / Sale on the keypad, automatically jump to the next field after idle. Requires on-screen keyboard."
      >
        <ToggleRow
          label="Enable auto jumping"
          disabled={!settings.onScreenKeyboardEnabled}
          {...flag('autoJumpEnabled')}
        />
        <fieldset disabled={!settings.autoJumpEnabled} className="grid min-w-0 gap-3.5">
          <WholeSetting name="autoJumpQtyMs" label="Stock Qty → Cost delay (ms)" />
          <WholeSetting name="autoJumpPriceMs" label="Cost → Sale / Sale close delay (ms)" />
        </fieldset>
      </FormSection>
      <FormSection
        title="Barcode Sticker Auto-Print Threshold"
        about="When stock quantity exceeds this value, prompt for sticker printing"
      >
        <WholeSetting name="stickerThreshold" label="Barcode Sticker Auto-Print Threshold" hideLabel />
      </FormSection>
    </div>
  )
}

interface WholeSettingProps {
  /**
   * The settings that hold a whole number; any other name would not fit `NumberField`.
   */
  name: 'autoJumpQtyMs' | 'autoJumpPriceMs' | 'stickerThreshold'
  label: string
  hideLabel?: boolean
}

/** Shows what is typed until it is left: held to its bounds at each key, the "1" of 1500 would become 200. */
function WholeSetting({ name, ...field }: WholeSettingProps) {
  const [settings, change] = useFieldSettings()
  // Undefined means that nobody is typing and the stored figure shows; null means that the field
  // was emptied and must stay empty. That is why the check below is for undefined alone: `??`
  // would put the stored figure back as soon as the field was cleared.
  const [typed, setTyped] = useState<number | null>()
  return (
    <NumberField
      {...field}
      kind="whole"
      value={typed === undefined ? settings[name] : typed}
      onChange={figure => {
        // The draft keeps the figure as typed, while the store gets the cleaned one. At the "1" of
        // 1500 the field shows 1 and the store holds 200. Leaving the field drops the draft, so
        // what is then seen is what the store holds.
        setTyped(figure)
        change({ [name]: figure })
      }}
      onBlur={() => setTyped(undefined)}
    />
  )
}
