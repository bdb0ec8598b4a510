/*
 * Gives an element type the label and icon it is shown with, the label from the shared catalogue
 * and the icon from the table here.
 */
import { TEMPLATE_ELEMENT_TYPES } from '../../../../common/labels/catalogues'
import type { ElementType } from '../../../../common/labels/template'
import * as icons from '../../../ui/controls/icons'

const SQUARE = 'M5 5h14v14H5z'
/**
 * As a Record over ElementType, this stops compiling when a type is added without an icon.
 */
const ICONS: Record<ElementType, string> = {
  company_name: icons.building,
  product_name: icons.tag,
  item_code: icons.keypad,
  barcode: icons.barcode,
  qrcode: icons.grid,
  price: icons.cash,
  display_price: icons.tag,
  display_profit_percent: icons.percent,
  variant_name: icons.box,
  expiry_date: icons.calendar,
  manufacture_date: icons.calendar,
  print_date: icons.clock,
  warranty: icons.shield,
  custom_text: icons.edit,
  text_box: icons.note,
  image: icons.image,
}

/** A template from elsewhere may hold a type that the palette lacks. */
export function kindOf(type: ElementType): { label: string; icon: string } {
  const known = TEMPLATE_ELEMENT_TYPES.find(entry => entry.type === type)
  // An unlisted type is shown under its raw type name, with a plain square.
  return known ? { label: known.label, icon: ICONS[type] } : { label: type, icon: SQUARE }
}
