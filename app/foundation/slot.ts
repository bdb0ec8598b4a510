/** One build serves one slot. Slots share an origin, so the slot is part of every key and name they must not share. */
export type AppSlot = 'test' | 'app' | 'main'

export function slotOfBasePath(basePath: string): AppSlot {
  if (basePath.includes('/test')) return 'test'
  if (basePath.includes('/app')) return 'app'
  return 'main'
}

export const APP_SLOT = slotOfBasePath(import.meta.env.BASE_URL)
const LS_COLON_PREFIX = `tavro_${APP_SLOT}:`
const LS_UNDERSCORE_PREFIX = `tavro_${APP_SLOT}_`

const slotWord = { test: 'Test', app: 'App', main: '' }[APP_SLOT]

export const IDB_NAMES = {
  offline: `Tavro${slotWord}OfflineDB`,
  logs: `Tavro${slotWord}LogsDB`,
  auth: APP_SLOT === 'main' ? 'POSAuthDB' : `Tavro${slotWord}AuthDB`,
  businessReceipt: `Tavro${slotWord}BusinessReceiptSettings`,
  labelTemplates: `Tavro${slotWord}LabelTemplates`,
  settings: `Tavro${slotWord}SettingsCopy`,
} as const

/** `generalSettings` and a key written for another slot both give this slot's `tavro_<slot>:generalSettings`. */
export function lsColon(key: string): string {
  return LS_COLON_PREFIX + String(key).replace(/^tavro(_\w+)?:/, '')
}

/** Only the product word and a slot name are taken off, so that two bare names never meet in one key. */
export function lsUnderscore(key: string): string {
  return LS_UNDERSCORE_PREFIX + String(key).replace(/^tavro_((test|app|main)_)?/, '')
}
