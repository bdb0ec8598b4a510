/** What happens with the receipt after a sale, in the order in which it is offered. */
export const SALE_RECEIPT_METHODS = [
  { value: 'manual', label: 'Choose each time' },
  { value: 'print', label: 'Print' },
  { value: 'message', label: 'Message' },
  { value: 'whatsapp', label: 'WhatsApp' },
] as const
export type SaleReceiptMethod = (typeof SALE_RECEIPT_METHODS)[number]['value']
const DEFAULT_SALE_RECEIPT_METHOD: SaleReceiptMethod = 'print'

/** All off by default. */
const SWITCHES = [
  'skipCashRegistry',
  'saveDiscountLocally',
  'openclawBillServerRelay',
  'recheckCompletedBill',
  'sendBillOnSaleComplete',
] as const

/** How the till works in a branch. The receipt method alone is each person's own. */
export interface PosPageSettings extends Record<(typeof SWITCHES)[number], boolean> {
  saleReceiptMethod: SaleReceiptMethod
}
export type PosPageSettingKey = keyof PosPageSettings

const POS_PAGE_SETTING_KEYS: readonly PosPageSettingKey[] = [...SWITCHES, 'saleReceiptMethod']

export const isPosPageSettingKey = (key: unknown): key is PosPageSettingKey =>
  POS_PAGE_SETTING_KEYS.includes(key as PosPageSettingKey)

/** The name of a setting on the wire: `skip_cash_registry`. */
const posPageApiKey = (key: PosPageSettingKey) =>
  key.replace(/[A-Z]/g, capital => `_${capital.toLowerCase()}`)

/** On the wire. */
export const POS_PAGE_SWITCHES = SWITCHES.map(posPageApiKey)

export function normalizeSaleReceiptMethod(value: unknown): SaleReceiptMethod {
  return SALE_RECEIPT_METHODS.find(method => method.value === value)?.value ?? DEFAULT_SALE_RECEIPT_METHOD
}

/** Yes or no, however a database or an older version wrote it. */
const isOn = (value: unknown) => ['1', 'true', 'yes', 'on'].includes(String(value).trim().toLowerCase())

/** Complete settings of whatever was stored or sent, in either way of naming them. */
export function normalizePosPageSettings(input: unknown): PosPageSettings {
  const record: Record<string, unknown> = input !== null && typeof input === 'object' ? { ...input } : {}
  const value = (key: PosPageSettingKey) => record[key] ?? record[posPageApiKey(key)]
  const switches = SWITCHES.map(key => [key, isOn(value(key))])
  return {
    ...(Object.fromEntries(switches) as Record<(typeof SWITCHES)[number], boolean>), // one entry for each switch
    saleReceiptMethod: normalizeSaleReceiptMethod(value('saleReceiptMethod')),
  }
}

/** The settings as they are sent: all of them, or only some. */
export function posPageToApiBody(
  input: unknown,
  keys: readonly PosPageSettingKey[] = POS_PAGE_SETTING_KEYS,
): Record<string, boolean | string> {
  const settings = normalizePosPageSettings(input)
  return Object.fromEntries(keys.map(key => [posPageApiKey(key), settings[key]]))
}
