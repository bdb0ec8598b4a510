import { plainText } from '../../../../../common/text/cleanText'
import { defaultSenderShopName } from '../../defaults'
import { type ColorMode, getAddressLabelLayout, type LayoutId } from '../../sheets/layouts'

export const COLOR_STYLES = [
  {
    value: 'color',
    chip: 'Red Fragile',
    title: 'Fragile is Red, address is clean Black & White',
    label: 'Color (Red Fragile)',
    help: 'Fragile in red, address in high-contrast Black & White',
  },
  {
    value: 'bw',
    chip: 'Pure B&W',
    title: '100% Monochrome Black & White everywhere',
    label: 'Pure Black & White',
    help: '100% Monochrome (Zero color ink consumed)',
  },
  {
    value: 'save_black',
    chip: 'Save black ink',
    title: 'Uses rich CMY composite dark ink to save Black cartridge',
    label: 'Save Black Cartridge (CMY Composite)',
    help: 'Uses rich dark ink mixed from Cyan, Magenta, Yellow to preserve Black ink',
  },
] as const

const SETTINGS = {
  businessName: defaultSenderShopName,
  storeName: defaultSenderShopName,
  /** The sender's name where somebody has typed another than that of the business. */
  typedName: '',
  phone1: '',
  phone2: '',
  inkSaver: true,
}
const OPTIONS = {
  showBalance: true,
  showFooterPhones: true,
  showBoxNumbers: true,
  printSummary: true,
  addBillId: false,
  billId: '',
  printFragile: false,
  note: '',
  inkSaver: true,
}

export type AddressPrintSettings = typeof SETTINGS & { colorMode: ColorMode }
export type AddressPrintOptions = typeof OPTIONS & { colorMode: ColorMode; layoutId: LayoutId }

/** The defaults, and over them each stored value that is of the right type. */
function overlay<Values extends object>(defaults: Values, stored: unknown) {
  const given: Record<string, unknown> = Object(stored)
  const fitting = Object.entries(given).filter(
    ([name, value]) => typeof value === typeof Reflect.get(defaults, name),
  )
  const colorMode: ColorMode = COLOR_STYLES.find(({ value }) => value === given.colorMode)?.value ?? 'color'
  return { ...defaults, ...Object.fromEntries(fitting), colorMode }
}

export const cleanSettings = (stored: unknown): AddressPrintSettings => overlay(SETTINGS, stored)

export const cleanOptions = (stored: unknown): AddressPrintOptions => ({
  ...overlay(OPTIONS, stored),
  layoutId: getAddressLabelLayout(Object(stored).layoutId).id,
})

/** What the records of the shop say about the sender. */
export interface FoundSender {
  businessName: string
  /** In small letters. */
  branchNames: string[]
  phone1: string
  phone2: string
}

/** What was typed stays. Otherwise the business's own name wins, unless a branch is called so. */
export function withSender(stored: AddressPrintSettings, found: FoundSender): AddressPrintSettings {
  const names = [stored.typedName, found.businessName, stored.businessName.trim()]
  const name = names.find(one => one && !found.branchNames.includes(plainText(one))) ?? defaultSenderShopName
  return {
    ...stored,
    businessName: name,
    storeName: name,
    phone1: stored.phone1 || found.phone1,
    phone2: stored.phone2 || found.phone2,
  }
}
