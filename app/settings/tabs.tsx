/*
 * Describes the settings tabs as plain data, so that a bar and a dialog can be drawn from one
 * ordered list. Panels are given to `lazily` as dynamic imports, which keeps their code out of
 * this module's static imports; the string after each import repeats the name of the component
 * wanted from it. Receipt, AI and keyboard settings ask to keep their edits, and only
 * notifications depend on the user's rights.
 */
import type { ComponentType } from 'react'
import type { usePermissions } from '../auth/permissions'
import { bank, bell, card, gear, keypad, print, receipt, screen, sparkles, star } from '../ui/controls/icons'
import { lazily } from '../ui/page/lazily'
import { offersNotifications } from './notifications/offersNotifications'

/**
 * Taken from the hook's return type, so a change to the permissions shows up here at compile time.
 */
export type Rights = ReturnType<typeof usePermissions>

interface SettingsTab {
  /**
   * A plain string to the compiler: neither a duplicate nor a misspelt id is caught by the types.
   */
  id: string
  icon: string
  label: string
  /** Every panel is handed the dialog's `onClose`; few want it. */
  Panel: ComponentType<{ onClose: () => void }> | ComponentType
  /** What was typed and not saved is still there after a look at another tab. */
  keepsEdits?: boolean
  /**
   * Optional. An entry without it sets no condition, so a reader of the list must treat undefined
   * as shown.
   */
  isShown?: (rights: Rights) => boolean
}

/**
 * Has to equal the `id` of an entry below. Nothing checks this, so renaming that entry means
 * changing this line as well.
 */
export const DEFAULT_SETTINGS_TAB = 'printers'

/** In the order of the bar. A new tab is an entry here; its panel reads what it needs when it is shown. */
export const SETTINGS_TABS: readonly SettingsTab[] = [
  {
    id: 'general',
    icon: gear,
    label: 'General',
    Panel: lazily(() => import('./general/GeneralTabPanel'), 'GeneralTabPanel'),
  },
  {
    id: 'printers',
    icon: print,
    label: 'Printers',
    Panel: lazily(() => import('../printing/printers/tab/PrintersTabPanel'), 'PrintersTabPanel'),
  },
  {
    id: 'payment-methods',
    icon: card,
    label: 'Payment Methods',
    Panel: lazily(() => import('./payments/PaymentMethodsTabPanel'), 'PaymentMethodsTabPanel'),
  },
  {
    id: 'accounts',
    icon: bank,
    label: 'Accounts',
    Panel: lazily(() => import('./payments/AccountsTabPanel'), 'AccountsTabPanel'),
  },
  {
    id: 'customButtons',
    icon: star,
    label: 'Custom Buttons',
    Panel: lazily(() => import('./keypad/CustomButtonsTabPanel'), 'CustomButtonsTabPanel'),
  },
  {
    id: 'receipt-settings',
    icon: receipt,
    label: 'Receipt Settings',
    keepsEdits: true,
    Panel: lazily(() => import('./receipt/ReceiptSettingsPanel'), 'ReceiptSettingsPanel'),
  },
  {
    id: 'ai-settings',
    icon: sparkles,
    label: 'AI Bot Settings',
    keepsEdits: true,
    Panel: lazily(() => import('../backoffice/productForm/AiSettingsTabPanel'), 'AiSettingsTabPanel'),
  },
  {
    id: 'keyboard-settings',
    icon: keypad,
    label: 'Keyboard',
    keepsEdits: true,
    Panel: lazily(() => import('./keypad/KeyboardSettingsContent'), 'KeyboardSettingsContent'),
  },
  {
    id: 'display',
    icon: screen,
    label: 'Display',
    Panel: lazily(() => import('../display/settings/CustomerDisplayTabPanel'), 'CustomerDisplayTabPanel'),
  },
  {
    id: 'notifications',
    icon: bell,
    label: 'Notifications',
    isShown: offersNotifications,
    Panel: lazily(() => import('./notifications/NotificationsTabPanel'), 'NotificationsTabPanel'),
  },
]
