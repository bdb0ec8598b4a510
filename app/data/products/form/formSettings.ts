import { readNumber } from '../../../../common/text/numbers'
import { readRecordSetting } from '../../../foundation/settingsStore'
import { lsColon } from '../../../foundation/slot'

const FIELDS_KEY = lsColon('productFieldSettings')
const AI_KEY = lsColon('aiFieldSettings')

export const DEFAULT_STICKER_THRESHOLD = 12

/** The fields of the form as they stand on the screen. So Enter walks them unless the user chose another order. */
const ENTER_FIELDS = [
  'supplier',
  'brand',
  'category',
  'productName',
  'variety',
  'barcode',
  'totalCost',
  'quantity',
  'costPrice',
  'profit',
  'sellingPrice',
  'displayPrice',
  'displayProfit',
  'description',
  'notes',
  'save',
] as const

export type EnterField = (typeof ENTER_FIELDS)[number]

const SHOWN_BY_DEFAULT = [
  'supplierRow',
  'brand',
  'category',
  'variety',
  'barcode',
  'costCalc',
  'priceCalc',
  'displayPrice',
  'displayProfit',
  'manufactureDate',
  'expiryDate',
  'description',
  'notes',
  'requireCategory',
] as const

const AI_FIELDS = [
  'brand',
  'product_name',
  'variant_name',
  'selling_price',
  'barcode',
  'expiry_date',
  'manufacture_date',
  'description',
  'category',
] as const

type Switches<Name extends string> = Record<Name, boolean>

export interface FieldSettings extends Switches<(typeof SHOWN_BY_DEFAULT)[number]> {
  stickerThreshold: number
  autoJumpEnabled: boolean
  autoJumpQtyMs: number
  autoJumpPriceMs: number
  onScreenKeyboardEnabled: boolean
  enterFieldOrder: EnterField[]
}

export type AIFieldSettings = Switches<(typeof AI_FIELDS)[number]>

/** Everything is on unless it was switched off. */
function readSwitches<Name extends string>(
  names: readonly Name[],
  stored: Readonly<Record<string, unknown>>,
): Switches<Name> {
  return Object.fromEntries(names.map(name => [name, stored[name] !== false])) as Switches<Name> // one for each name
}

function readDelay(stored: unknown, otherwise: number): number {
  const delay = readNumber(stored)
  return delay === null ? otherwise : Math.min(Math.max(Math.round(delay), 200), 10_000)
}

/** What all had before, and what was stored with any other setting: nobody chose it. */
const QUANTITY_FIRST = ENTER_FIELDS.toSpliced(
  ENTER_FIELDS.indexOf('totalCost'),
  2,
  'quantity',
  'totalCost',
).join()

/** Fields that the user's order does not name follow in their usual order. */
function normalizeEnterFieldOrder(order: unknown): EnterField[] {
  const isChosen = Array.isArray(order) && order.join() !== QUANTITY_FIRST
  const chosen = isChosen ? order.filter(name => ENTER_FIELDS.includes(name)) : []
  return [...new Set<EnterField>([...chosen, ...ENTER_FIELDS])]
}

export function getFieldSettings(): FieldSettings {
  return cleanFieldSettings(readRecordSetting(FIELDS_KEY))
}

/** Whatever was stored or typed, held to what the form can work with. */
export function cleanFieldSettings(stored: Readonly<Record<string, unknown>>): FieldSettings {
  return {
    ...readSwitches(SHOWN_BY_DEFAULT, stored),
    stickerThreshold: readNumber(stored.stickerThreshold) || DEFAULT_STICKER_THRESHOLD,
    autoJumpEnabled: stored.autoJumpEnabled === true && stored.onScreenKeyboardEnabled === true,
    autoJumpQtyMs: readDelay(stored.autoJumpQtyMs, 750),
    autoJumpPriceMs: readDelay(stored.autoJumpPriceMs, 1500),
    onScreenKeyboardEnabled: stored.onScreenKeyboardEnabled === true,
    enterFieldOrder: normalizeEnterFieldOrder(stored.enterFieldOrder),
  }
}

export function saveFieldSettings(settings: Partial<FieldSettings>): void {
  const enterFieldOrder = normalizeEnterFieldOrder(settings.enterFieldOrder)
  localStorage.setItem(FIELDS_KEY, JSON.stringify({ ...settings, enterFieldOrder }))
}

/** Which fields a photo may fill. */
export function getAIFieldSettings(): AIFieldSettings {
  return readSwitches(AI_FIELDS, readRecordSetting(AI_KEY))
}

export function saveAIFieldSettings(settings: Partial<AIFieldSettings>): void {
  localStorage.setItem(AI_KEY, JSON.stringify(readSwitches(AI_FIELDS, settings)))
}

/** The switch that shows a field; those without one are always there. */
const SWITCH_OF: Partial<Record<EnterField, keyof Switches<(typeof SHOWN_BY_DEFAULT)[number]>>> = {
  supplier: 'supplierRow',
  brand: 'brand',
  category: 'category',
  variety: 'variety',
  barcode: 'barcode',
  totalCost: 'costCalc',
  costPrice: 'costCalc',
  profit: 'priceCalc',
  displayPrice: 'displayPrice',
  displayProfit: 'displayProfit',
  description: 'description',
  notes: 'notes',
}
const ADVANCED: readonly EnterField[] = ['displayPrice', 'displayProfit', 'description', 'notes']

export type FormInput = HTMLElement & { disabled?: boolean; readOnly?: boolean }

/** The inputs that Enter walks through. */
export function collectEnterOrderInputs({
  fieldSettings,
  showAdvancedDetails,
  refs,
}: {
  fieldSettings: FieldSettings
  showAdvancedDetails: boolean
  refs: Partial<Record<EnterField, FormInput | null>>
}): FormInput[] {
  return normalizeEnterFieldOrder(fieldSettings.enterFieldOrder).flatMap(name => {
    const shownBy = SWITCH_OF[name]
    const isShown = (!shownBy || fieldSettings[shownBy]) && (showAdvancedDetails || !ADVANCED.includes(name))
    const input = refs[name]
    return isShown && input && !input.disabled && !input.readOnly ? [input] : []
  })
}
