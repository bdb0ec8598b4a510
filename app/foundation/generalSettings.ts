import { emitAppEvent } from './events'
import { readRecordSetting, readSetting } from './settingsStore'
import { lsColon } from './slot'

export const MAIN_TABS = [
  { id: 'dashboard', label: 'Home', icon: '🏠' },
  { id: 'pos', label: 'POS', icon: '🛒' },
  { id: 'employees', label: 'Employees', icon: '👥' },
  { id: 'reports', label: 'Reports', icon: '📊' },
  { id: 'productsView', label: 'Products', icon: '📦' },
  { id: 'bills', label: 'Bills', icon: '🧾' },
  { id: 'accounts', label: 'Accounts', icon: '💰' },
  { id: 'settings', label: 'Settings', icon: '⚙️' },
] as const

export type MainTabId = (typeof MAIN_TABS)[number]['id']

export type GeneralSettings = {
  /** The cashier checks every item of a finished cart before the sale is saved. */
  recheckCompletedBill: boolean
  saveDiscountLocally: boolean
  roundBillDiscount: boolean
  openclawBillServerRelay: boolean
  sendBillOnSaleComplete: boolean
  saleReceiptMethod: 'manual' | 'print' | 'message' | 'whatsapp'
  /** One automatic register is shared by all users and devices of the branch. */
  skipCashRegistry: boolean
  startupPage: MainTabId
}

const DEFAULTS: GeneralSettings = {
  recheckCompletedBill: false,
  saveDiscountLocally: false,
  roundBillDiscount: true,
  openclawBillServerRelay: false,
  sendBillOnSaleComplete: false,
  saleReceiptMethod: 'print',
  skipCashRegistry: false,
  startupPage: 'dashboard',
}

const SETTINGS_KEY = lsColon('generalSettings')

let branchSettings: () => Partial<GeneralSettings> = () => ({})

/** A branch is known on a higher floor, which says here what another one works by than the stored settings. */
export function setBranchSettings(source: typeof branchSettings): void {
  branchSettings = source
}

/** As they are stored for all windows of the device, of which one may have gone on to another branch. */
export const readStoredSettings = (): GeneralSettings => ({ ...DEFAULTS, ...readRecordSetting(SETTINGS_KEY) })

export const getGeneralSettings = (): GeneralSettings => ({ ...readStoredSettings(), ...branchSettings() })

/** Fields that this version does not know stay as they are stored. */
export function setGeneralSettings(patch: Partial<GeneralSettings>): GeneralSettings {
  const settings = { ...readStoredSettings(), ...patch }
  try {
    localStorage.setItem(SETTINGS_KEY, JSON.stringify(settings))
  } catch (error) {
    console.error('[generalSettingsService] setGeneralSettings error:', error)
    return getGeneralSettings()
  }
  emitAppEvent('generalSettingsChanged', { settings })
  return settings
}

export function getStartupPage(): MainTabId {
  const wished = [
    readRecordSetting(lsColon('reportPreferences')).startupPage,
    getGeneralSettings().startupPage,
  ]
  for (const id of wished) {
    const tab = MAIN_TABS.find(tab => tab.id === id)
    if (tab) return tab.id
  }
  return 'dashboard'
}

/** An earlier version switched `skipCashRegistry` on by itself. It is switched off once; a later choice stays. */
export function migrateGeneralSettings(): void {
  const marker = lsColon('skipCashRegistryDefaultOff.v1')
  if (readSetting(marker) === '1') return
  try {
    // First the marker: a migration that fails must not undo the user's choice at some later start.
    localStorage.setItem(marker, '1')
    const stored = readRecordSetting(SETTINGS_KEY)
    if (stored.skipCashRegistry === true) {
      localStorage.setItem(SETTINGS_KEY, JSON.stringify({ ...stored, skipCashRegistry: false }))
    }
  } catch {
    // Without storage there is nothing to migrate.
  }
}
