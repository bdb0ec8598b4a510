/*
 * Draws the fields of the receipt template: paper width, logo, business lines, printed content,
 * footer and the A4 switch. Values are read from and written through the `form` that is handed in,
 * and nothing is saved here. The switches in the template also decide which inputs are drawn, so a
 * text whose line is switched off has no input on the page. `usual` reaches the page only as
 * placeholders and is not written into the form by this code.
 */
import { USUAL_FOOTER } from '../../../common/receipt/receiptSettings'
import { getPublicOrigin, WHO_SETS_IT } from '../../foundation/aboutServer'
import { isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import { Choice } from '../../ui/controls/Choice'
import { Slider } from '../../ui/controls/Slider'
import { State } from '../../ui/controls/State'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { TextArea } from '../../ui/form/TextArea'
import { TextField } from '../../ui/form/TextField'
import type { Form } from '../../ui/form/useForm'
import { Group } from '../Group'
import { LogoFields } from './LogoFields'
import type { Template, UsualTexts } from './template'

/**
 * The number is the value that goes into `paper_width`; the two texts are only for the eye.
 */
const ROLLS = [
  [58, '58 mm', 'Narrow roll'],
  [80, '80 mm', 'Standard roll'],
] as const

/**
 * In each row stand the switch's key and label, then the key and title of the text it governs. `as
 * const` keeps the keys literal, so the compiler checks them against `Template`, and the third one
 * against `UsualTexts` too. A new line needs its key in both types.
 */
const BUSINESS_LINES = [
  ['show_business_name', 'Show Business Name', 'business_name', 'Business Name'],
  ['show_business_address', 'Show Address', 'business_address', 'Business Address'],
  ['show_business_phone', 'Show Phone Number', 'business_phone', 'Phone Number'],
  ['show_business_email', 'Show Email', 'business_email', 'Business Email'],
  ['show_business_tax', 'Show Tax Number', 'business_tax_number', 'Tax Number'],
  ['show_branch_name', 'Show Branch Name', 'branch_name', 'Branch Name (leave blank to use default)'],
] as const

const CONTENT = [
  ['show_sale_number', 'Sale Number'],
  ['show_date', 'Date'],
  ['show_cashier', 'Cashier Name'],
  ['show_items', 'Items List'],
  ['show_item_code', 'Item Code'],
  ['show_subtotal', 'Subtotal'],
  ['show_discount', 'Discount'],
  ['show_tax', 'Tax'],
  ['show_total', 'Total'],
  ['show_paid_amount', 'Paid Amount'],
  ['show_change', 'Change'],
  ['show_payment_method', 'Payment Method'],
  ['show_barcode', 'Barcode / QR Code'],
] as const

/**
 * The bounds are inclusive. On the slider below, which runs from 2 to 10, sizes 2 and 3 are S, 4
 * to 6 are M, 7 and 8 are L, 9 and 10 are XL.
 */
function sizeLetter(qrSize: number): string {
  if (qrSize <= 3) return 'S'
  if (qrSize <= 6) return 'M'
  return qrSize <= 8 ? 'L' : 'XL'
}

export function TemplateFields({ form, usual }: { form: Form<Template>; usual: UsualTexts }) {
  const { values } = form
  // Built anew on each render, because the badge follows the chosen width. The comparison is
  // strict: a width held as the text '80' would match neither roll.
  const rolls = ROLLS.map(([value, name, help]) => ({
    value,
    help,
    label: (
      <>
        {name} {value === values.paper_width && <State tone="good">Selected</State>}
      </>
    ),
  }))
  const a4 = isWindowsDeviceApp()
    ? 'Prints A4 on the selected Windows receipt printer.'
    : 'Opens the print dialog for A4 bills.'
  return (
    <>
      {!values.use_a4_receipt && (
        <Group title="Paper width" about="Thermal roll width. Default is 80mm standard.">
          <Choice hideLabel label="Paper width" as="list" options={rolls} {...form.field('paper_width')} />
        </Group>
      )}
      <LogoFields form={form} />
      <Group title="Business Information">
        {BUSINESS_LINES.map(([shown, label, name, title]) => {
          // `||` and not `??`, as a usual text may be empty: the tax number has none, so its
          // placeholder is the title 'Tax Number'. The form's own props are spread last and win
          // over any of the same name set here.
          const field = {
            hideLabel: true,
            label: title,
            placeholder: usual[name] || title,
            ...form.field(name),
          }
          // The input is mounted only while its switch is on. The address alone gets several rows;
          // the email differs just in its input type.
          return (
            <div
              key={name}
              className="grid grid-cols-1 items-start gap-1.5 sm:grid-cols-[14rem_minmax(0,1fr)]"
            >
              <ToggleRow label={label} {...form.toggle(shown)} />
              {values[shown] &&
                (name === 'business_address' ? (
                  <TextArea rows={2} {...field} />
                ) : (
                  <TextField type={name === 'business_email' ? 'email' : 'text'} {...field} />
                ))}
            </div>
          )
        })}
      </Group>
      <Group title="Receipt Content">
        <div className="grid grid-cols-2 gap-x-3 gap-y-1">
          {CONTENT.map(([name, label]) => (
            <ToggleRow key={name} label={label} {...form.toggle(name)} />
          ))}
        </div>
        {values.show_barcode && (
          <Slider
            label="QR Size:"
            unit={`(${sizeLetter(values.qr_size)})`}
            min={2}
            max={10}
            {...form.field('qr_size')}
          />
        )}
        {!getPublicOrigin() && (
          <p className="text-sm text-warn">
            Customers cannot open {location.host}, so receipts have no QR code and messages no link to the
            bill. {WHO_SETS_IT}
          </p>
        )}
      </Group>
      <Group title="Footer Message">
        <ToggleRow label="Show Footer Message" {...form.toggle('show_footer_message')} />
        {values.show_footer_message && (
          <TextArea
            hideLabel
            label="Footer Message"
            placeholder={USUAL_FOOTER}
            {...form.field('footer_message')}
          />
        )}
      </Group>
      <Group title="Printer Settings">
        <ToggleRow
          label="Use A4 receipt"
          help={`${a4} Turn this off for 58 mm or 80 mm thermal receipts.`}
          {...form.toggle('use_a4_receipt')}
        />
      </Group>
    </>
  )
}
