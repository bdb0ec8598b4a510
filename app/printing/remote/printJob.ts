import { toByteText } from '../dispatch/transports/byteText'
import { toBytes } from '../receipts/escpos/commands'

// What two devices say to each other about a print, as relay messages of the change stream. Nothing is stored or queued.

export const PRINT_COMMAND = 'print_command'

export type PrintAction =
  | 'print_receipt'
  | 'cash_open'
  | 'print_exchange_token'
  | 'print_salary_slip'
  | 'print_xreport'
  | 'print_label'

/** The job has ended, well or badly. */
export const ACK = 'print_ack'
/** The job has arrived and waits or prints. By this a sender tells a slow printer from a device that is gone. */
export const TAKEN = 'print_taken'
/** The sender asks again how a job stands: the answer may have been lost. */
export const ASK = 'print_ask'

/** The sender waits no longer, and the paper may have come from elsewhere: a device that wakes up later must not print. */
export const WITHDRAW = 'print_withdraw'

export type PrintData = Record<string, unknown>

export interface RemotePrintJob {
  target_user_id: number
  target_device_id?: string
  sender_user_id: number | null
  sender_device_id?: string
  branch_id?: number
  command_id: string
  sale_number: string
  print_data: PrintData
  page_index?: number
  page_total?: number
}

export interface Acknowledgement {
  ok: boolean
  command_id: string
  target_user_id: number
  target_device_id?: string
  from_user_id: number
  from_device_id: string
  message?: string
}

export function newCommandId(action: PrintAction, userId: number): string {
  const random = Math.random().toString(36).slice(2, 10).padEnd(8, '0')
  return `v3pcmd_${action}_${userId}_${Date.now().toString(36)}_${random}`
}

/** Without the logo: the printing device has its own copy. */
export function slimPrintDataForRelay({ logo_data, logo_preview, ...data }: PrintData): PrintData {
  if (typeof data.receipt_settings !== 'object' || !data.receipt_settings) return data
  const isLogo = (key: string) => ['logo_data', 'logo_preview', 'logo_original_dataurl'].includes(key)
  const kept = Object.entries(data.receipt_settings).filter(([key]) => !isLogo(key))
  return { ...data, receipt_settings: Object.fromEntries(kept) }
}

/** A printer's bytes as one character each, that text as UTF-8, and that as Base64. */
export const encodeRelayCommands = (bytes: Uint8Array) =>
  btoa(toByteText(new TextEncoder().encode(toByteText(bytes))))

/** Null for what is no Base64. Bytes that are no UTF-8 are the printer's own. */
export function decodeRelayCommands(text: unknown): Uint8Array | null {
  if (typeof text !== 'string' || !text.trim()) return null
  let bytes: Uint8Array | null = null
  try {
    bytes = toBytes(atob(text))
    return toBytes(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch {
    return bytes
  }
}
