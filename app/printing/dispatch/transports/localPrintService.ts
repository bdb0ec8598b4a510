import { isLoopbackHost } from '../../../../common/text/publicOrigin'
import { readSetting } from '../../../foundation/settingsStore'
import { lsUnderscore } from '../../../foundation/slot'
import { DRAWER_PULSE } from '../../receipts/escpos/commands'
import { NO_ANSWER, type PrintResult } from '../printResult'
import { toBase64, toByteText } from './byteText'
import type { PrinterOn, Transport } from './transport'

// A program on this computer, or on another one of the shop, that prints what it is sent.

const ADDRESS_KEY = lsUnderscore('localhost_print_server')
const DEFAULT_ADDRESS = 'localhost:9753'
/** Long enough for a printer that is busy with the bill before. */
const PRINT_PATIENCE_MS = 20_000

export const getLocalhostPrintServerUrl = () => readSetting(ADDRESS_KEY)?.trim() || DEFAULT_ADDRESS

/** From then on it is the print service of this computer. */
export const forgetLocalhostPrintServerUrl = () => localStorage.removeItem(ADDRESS_KEY)

export function readAddress(address: string): { host: string; port: string } {
  const [, host = '', port = ''] = /^(\[[^\]]*\]|[^:]*):?(.*)$/.exec(address.trim()) ?? []
  return { host: host.toLowerCase() || '127.0.0.1', port: port || '9753' }
}

/** Browsers ask before a page may reach the shop's own network, and want to be told where a request goes. */
export function callService({ host, port }: ReturnType<typeof readAddress>, path: string, init: RequestInit) {
  const options: RequestInit & { targetAddressSpace: string } = {
    ...init,
    mode: 'cors',
    cache: 'no-store',
    credentials: 'omit',
    targetAddressSpace: isLoopbackHost(host) ? 'loopback' : 'local',
  }
  return fetch(`http://${host}:${port}${path}`, options)
}

type PrintRequest =
  | { type: 'pos' /** One character a byte. */; content: string }
  | { type: 'barcode'; content: string }
  | { type: 'cash_drawer' /** Base64. */; command: string }

/** Never throws. Only a job that the service has taken counts as printed. */
export async function postToLocalhostPrintServer(address: string, body: PrintRequest): Promise<PrintResult> {
  const place = readAddress(address || getLocalhostPrintServerUrl())
  try {
    const response = await callService(place, '/print', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(PRINT_PATIENCE_MS),
    })
    const reply = await response.json().catch(() => null)
    const success = response.ok && reply?.ok !== false
    return { success, message: reply?.message || (success ? 'Printed' : 'Print failed') }
  } catch (error) {
    console.error('[LocalhostPrint] post error:', error)
    if ((error as Error).name === 'TimeoutError') return { success: false, message: NO_ANSWER } // `fetch` throws no other kind
    return {
      success: false,
      message: `The print helper at ${place.host}:${place.port} does not answer. Start it, then print again.`,
    }
  }
}

export const localServiceTransport = ({ address }: PrinterOn<'localService'>): Transport => ({
  print: bytes => postToLocalhostPrintServer(address, { type: 'pos', content: toByteText(bytes) }),
  openDrawer: () =>
    postToLocalhostPrintServer(address, { type: 'cash_drawer', command: toBase64(DRAWER_PULSE) }),
})
