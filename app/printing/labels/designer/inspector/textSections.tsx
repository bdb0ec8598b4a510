/*
 * Renders the content settings of the text-like elements: dates, custom text, profit, warranty,
 * product name and prices. The sections are independent of one another and keep no state; each
 * reads `element` and sends its edits through `change`. Several share the field `content` but give
 * it a different meaning, a prefix in one and the whole printed text in another, so its use
 * depends on the element type.
 */
import { LABEL_DATE_FORMATS, LABEL_PRICE_FORMATS } from '../../../../../common/labels/catalogues'
import type { CrossStyle } from '../../../../../common/labels/template'
import { type Option, Select } from '../../../../ui/controls/Select'
import { TextArea } from '../../../../ui/form/TextArea'
import { formatLabelDate } from '../../engine/formats'
import { getPriceCrossStyle } from '../../engine/layout/element'
import { kindOf } from '../elementKinds'
import { fieldsOf, Group, Hint } from '../fields'
import { hasOwnText } from '../model/previewText'
import type { Inspected } from './inspected'

/**
 * The pattern serves as both the stored value and the visible label.
 */
const DATE_FORMATS = LABEL_DATE_FORMATS.map(value => ({ value, label: value }))
/**
 * Typed as `CrossStyle` options, so a value that the template does not know fails to compile.
 */
const CROSS_STYLES: Option<CrossStyle>[] = [
  { value: 'none', label: 'None' },
  { value: 'single', label: 'Single line' },
  { value: 'double', label: 'Double line' },
  { value: 'bold', label: 'Bold line' },
]

/**
 * Serves several date types. The title comes from the kind of the element, and `content` is a
 * prefix here, not a replacement for the date.
 */
export function DateSection({ element, change }: Inspected) {
  const field = fieldsOf(element, change)
  // The print date is the one type that is worked out at printing; the others take a date saved
  // with the product. The example that follows this sentence is formatted with the element's own
  // pattern, so it changes with the choice above.
  const source =
    element.type === 'print_date'
      ? 'Uses today’s date in the business time zone when you print.'
      : 'Uses the product’s saved date.'
  return (
    <Group title={kindOf(element.type).label}>
      {field.choice('Date format', 'date_format', DATE_FORMATS)}
      {field.text('Prefix (optional)', 'content')}
      <Hint>{`${source} Format example: ${formatLabelDate(element.date_format)}`}</Hint>
    </Group>
  )
}

/**
 * Here `content` is the entire text of the element, hence the larger input that takes several
 * lines.
 */
export function CustomTextSection({ element, change }: Inspected) {
  return (
    <Group title="Content">
      <TextArea
        label="Text"
        className="col-span-full"
        value={element.content ?? ''}
        onChange={content => change({ content })}
      />
    </Group>
  )
}

/**
 * Just the prefix can be edited. A prefix of "Profit: " needs no % sign after it, since the sign
 * is added to the figure.
 */
export function ProfitSection({ element, change }: Inspected) {
  return (
    <Group title="Display Profit %">
      {fieldsOf(element, change).text('Prefix text (optional)', 'content', { placeholder: 'e.g. Profit: ' })}
      <Hint>
        Uses the product's display profit percentage, calculated from its selling and display prices as in
        Products. Hidden when unavailable. The % sign is added automatically.
      </Hint>
    </Group>
  )
}

/**
 * The placeholder shows a possible prefix and is not a stored value; an untouched field leaves
 * `content` as it was.
 */
export function WarrantySection({ element, change }: Inspected) {
  return (
    <Group title="Prefix">
      {fieldsOf(element, change).text('Prefix text (before warranty period)', 'content', {
        placeholder: 'Warranty: ',
      })}
      <Hint>
        Prints only when the product has a warranty. Leave this element off the template if you do not want it
        on stickers.
      </Hint>
    </Group>
  )
}

/**
 * `content` overrides the product's name on every print, while `preview_content` is a sample for
 * the canvas. The hint about the sample therefore appears only when there is one and `hasOwnText`
 * finds no text of the element's own. It quotes at most 40 characters, so a long sample does not
 * fill the panel.
 */
export function ProductNameSection({ element, change }: Inspected) {
  const field = fieldsOf(element, change)
  return (
    <Group title="Product name">
      {field.number('Max length', 'max_length', { absent: 18, empty: 18, whole: true })}
      {field.text('Override (leave blank to use product on print)', 'content', {
        placeholder: 'Fixed text for every print',
      })}
      {element.preview_content && !hasOwnText(element) && (
        <Hint>{`Canvas preview: “${element.preview_content.slice(0, 40)}” — double-click on canvas to change preview only.`}</Hint>
      )}
    </Group>
  )
}

/**
 * The cross-out style is offered for `display_price` alone. A choice writes two fields that must
 * agree: "bold" stores that style with `price_cross_out` true, and "none" stores false. The shown
 * value comes from `getPriceCrossStyle` and not from a single field.
 */
export function PriceSection({ element, change }: Inspected) {
  const field = fieldsOf(element, change)
  return (
    <Group title="Price">
      {field.text('Prefix', 'price_prefix', { absent: 'Rs.' })}
      {field.text('Suffix', 'price_suffix')}
      {field.choice('Format', 'price_format', LABEL_PRICE_FORMATS)}
      {element.type === 'display_price' && (
        <Select
          label="Cross-out style"
          className="col-span-full"
          options={CROSS_STYLES}
          value={getPriceCrossStyle(element)}
          onChange={style => change({ price_cross_style: style, price_cross_out: style !== 'none' })}
        />
      )}
    </Group>
  )
}
