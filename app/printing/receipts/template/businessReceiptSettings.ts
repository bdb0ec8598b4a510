import type { AboutServer } from '../../../../common/receipt/aboutServer'
import { readTemplate, type StoredReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { authService } from '../../../auth/authService'
import { aboutServer } from '../../../foundation/aboutServer'
import { callServer } from '../../../foundation/api'
import { followStored } from '../../../storage/live/followStored'
import { getAllFromTablesByTable } from '../../../storage/reads/rows'
import { webSocketService } from '../../../sync/realtime/webSocketService'
import { loadTemplate, saveTemplate } from './templateDatabase'

// One template for all tills of a business. The server keeps it, every device has a copy to print from.

const PATH = '/api/v1/receipt-settings'
const FRESH_MS = 60_000
const PATIENCE_MS = 5_000

let cached: { business: string; template: StoredReceiptSettings; at: number } | null = null

const businessKey = async () => String((await authService.getUser())?.business_id ?? 'default')

const remember = (business: string, template: StoredReceiptSettings) => {
  cached = { business, template, at: Date.now() }
  return template
}

/**
 * The template of the signed-in business, or null when it has none. With `preferCache` only the device's copy counts:
 * no customer waits for the server to get a receipt.
 */
export async function getBusinessReceiptSettings({
  preferCache = false,
} = {}): Promise<StoredReceiptSettings | null> {
  const business = await businessKey()
  if (cached?.business === business && Date.now() - cached.at < FRESH_MS) return cached.template
  const latest = !preferCache && navigator.onLine ? await askServer(business) : null
  const template = latest?.template ?? (await readOwnCopy(business))
  return template && remember(business, template)
}

async function readOwnCopy(business: string): Promise<StoredReceiptSettings | null> {
  try {
    const own = readTemplate(await loadTemplate(business))
    if (own) return own
    const rows = await getAllFromTablesByTable('business_receipt_settings')
    const row = rows.find(({ deleted_at, business_id }) => !deleted_at && String(business_id) === business)
    return readTemplate(row?.settings)
  } catch (error) {
    console.warn('[Receipt settings] The copy on this device could not be read:', error)
    return null
  }
}

/** What the server has now: a template or none. Null when it could not be asked. */
export const fetchBusinessReceiptSettings = async () => askServer(await businessKey())

async function askServer(business: string): Promise<{ template: StoredReceiptSettings | null } | null> {
  const answer = await callServer<({ settings?: unknown } & Partial<AboutServer>) | null>(PATH, {
    timeoutInMs: PATIENCE_MS,
  })
  // Somebody may have switched to another business while the server answered.
  if (!answer.ok || (await businessKey()) !== business) return null
  const { settings, ...about } = answer.data ?? {}
  aboutServer.write(about)
  const template = readTemplate(settings)
  if (!template) return { template }
  await saveTemplate(business, template).catch(error =>
    console.warn('[Receipt settings] The copy on this device could not be written:', error),
  )
  return { template }
}

/** Throws the sentence to show. Nothing is kept on the device before the server has it: all tills print alike. */
export async function setBusinessReceiptSettings(settings: StoredReceiptSettings): Promise<void> {
  if (!navigator.onLine) {
    throw new Error(
      'You are offline. Receipt settings must be saved to the server. Please connect and try again.',
    )
  }
  const business = await businessKey()
  const answer = await callServer(PATH, {
    method: 'PUT',
    body: settings,
    fallback: 'Failed to save receipt settings',
  })
  if (answer.failure === 'session' || answer.status === 401) {
    throw new Error('Not authenticated. Please log in to save receipt settings.')
  }
  if (!answer.ok) throw new Error(answer.message)
  remember(business, { ...settings })
  await saveTemplate(business, settings)
}

export function invalidateReceiptSettingsCache(): void {
  cached = null
}

/**
 * Keeps the copy of the template, and what the server says of itself, fresh while somebody works. Gives the function
 * that ends it.
 */
export function startReceiptTemplateOfflineSync(): () => void {
  const refresh = () => {
    if (document.visibilityState === 'visible' && navigator.onLine) void getBusinessReceiptSettings()
  }
  const refreshAnew = () => {
    invalidateReceiptSettingsCache()
    refresh()
  }
  refresh()
  document.addEventListener('visibilitychange', refresh)
  window.addEventListener('online', refreshAnew)
  const stops = [
    followStored(['business_receipt_settings'], refreshAnew),
    // A server that was restarted, perhaps with another address for customers, comes back without any word from the browser.
    webSocketService.onStatusChange(() => webSocketService.getStatus().connected && refreshAnew()),
  ]
  return () => {
    for (const stop of stops) stop()
    document.removeEventListener('visibilitychange', refresh)
    window.removeEventListener('online', refreshAnew)
  }
}
