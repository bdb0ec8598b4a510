/*
 * Shows the form in which a sticker template is made or changed. The sections and their fields
 * come from EDITOR_SECTIONS, and drawField picks a control for each by its options, its range or
 * the type of its value. useForm holds the values, checks them and saves.
 */
import type { KeyboardEvent } from 'react'
import { completeStickerTemplate, type StickerTemplate } from '../../../../../common/labels/stickerTemplate'
import { type ListedStickerTemplate, saveTemplateLocal } from '../../../../data/labels/stickerTemplates'
import { Select } from '../../../../ui/controls/Select'
import { Slider } from '../../../../ui/controls/Slider'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { NumberField } from '../../../../ui/form/NumberField'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'
import { tell } from '../../jobs/tell'
import { EDITOR_SECTIONS, type EditorField } from './editorSections'

/** Null: a number field that was emptied. */
type Values = Record<keyof StickerTemplate, string | number | boolean | null>

/** For a new template: at their usual places the item code lies across the bars, and the price past the edge. */
const CLEAR_PLACES = { item_code_y_position: 3, price_y_position: 14.1 }

/** Whoever ends one of eighty fields with Enter has not finished the form. */
const ignoreEnter = (event: KeyboardEvent) =>
  event.key === 'Enter' && event.target instanceof HTMLInputElement && event.preventDefault()

export function StickerTemplateEditor({
  template,
  onClose,
}: {
  /**
   * Left out for a new template. Its presence decides the title, the message and what is saved.
   */
  template?: ListedStickerTemplate
  onClose: () => void
}) {
  // Fields that the template lacks are filled in, so that each one has a value whose type can
  // choose its control.
  const form = useForm<Values>({
    initial: completeStickerTemplate(template ?? CLEAR_PLACES),
    // Only the name is required, and spaces alone don't count as one.
    check: values => ({ template_name: !String(values.template_name).trim() && 'Template name is required' }),
    failure: 'Save failed',
    async save(values, changes) {
      // An edit sends just the changed fields with the key of the template. A new one sends all
      // its values and no key.
      await saveTemplateLocal(template ? changes : values, template?.key)
      tell(template ? 'Template updated successfully' : 'Template created successfully', 'success')
    },
  })

  // The order of the tests matters. Options and ranges come before the type, since a select also
  // holds a string and a slider a number.
  function drawField({ name, label, help, placeholder, range, options }: EditorField) {
    const { value, ...field } = { ...form.field(name), label }
    if (typeof value === 'boolean') {
      return (
        <div key={name} className="col-span-full">
          <ToggleRow label={label} {...form.toggle(name)} />
        </div>
      )
    }
    if (options)
      return <Select key={name} {...field} options={options} value={value} className="max-sm:col-span-full" />
    if (range) return <Slider key={name} {...field} {...range} value={Number(value)} />
    if (typeof value === 'string') {
      return (
        <TextField
          key={name}
          {...field}
          {...{ value, placeholder }}
          className={placeholder && 'col-span-full'}
        />
      )
    }
    // What is left is a number, or null once the field was emptied. Only offsets and positions,
    // whose names end in "_position", may be negative.
    return (
      <NumberField
        key={name}
        {...field}
        {...{ value, help }}
        kind="quantity"
        negative={name.endsWith('_position')}
      />
    )
  }

  return (
    <FormDialog
      title={template ? 'Edit Template' : 'New Template'}
      size="lg"
      historyMark="barcodeSettings-ovl-"
      form={form}
      onClose={onClose}
    >
      {EDITOR_SECTIONS.map(({ title, shownBy, fields }) => (
        <section
          key={title}
          aria-label={title}
          className="grid grid-cols-2 items-start gap-x-3 gap-y-2 border-t border-line pt-3.5 first:border-0 first:pt-0 sm:grid-cols-3"
          onKeyDown={ignoreEnter}
        >
          <h3 className="col-span-full font-semibold">{title}</h3>
          {shownBy && drawField(shownBy)}
          {(!shownBy || form.values[shownBy.name]) && fields.map(drawField)}
        </section>
      ))}
    </FormDialog>
  )
}
