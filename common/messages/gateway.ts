/*
 * Gathers the paths, limits, input messages and data shapes of the SMS gateway, with two functions
 * that read typed phone numbers. `parseBulkNumbers` passes each piece through `toGatewayPhone` and
 * accepts the list as a whole or not at all.
 */
import { internationalPhone, isMobileNumber } from '../text/phone'

export const GATEWAY_PATH = '/api/v1/sms-gateway'
export const WHATSAPP_BILLS_PATH = '/api/v1/whatsapp-bills'
/**
 * `WRONG_MESSAGE` spells this number out, so the two must change together, as must
 * `MOST_RECIPIENTS` and `WRONG_NUMBERS`.
 */
export const LONGEST_MESSAGE = 480
export const MOST_RECIPIENTS = 1000
export const BILL_NOT_SYNCED = 'bill_not_synced'

export const WRONG_MOBILE = 'Enter a valid Sri Lankan mobile number.'
export const WRONG_MESSAGE = 'Enter a message of 1 to 480 characters.'
export const WRONG_NUMBERS = 'Enter 1 to 1,000 valid mobile numbers, one per line or separated by commas.'

/**
 * Messages 10 seconds apart would come to 360 an hour, so the hourly limit is the tighter one
 * there even at its maximum of 300.
 */
export const LIMITS = {
  interval_seconds: { label: 'Seconds between messages', min: 10, max: 300 },
  hourly_limit: { label: 'Per hour', min: 1, max: 300 },
  daily_limit: { label: 'Per 24 hours', min: 1, max: 2000 },
}
/**
 * Takes its keys from `LIMITS`, so a limit added there is also required of every `GatewayDevice`.
 */
export type Limits = Record<keyof typeof LIMITS, number>

export interface GatewayContext {
  business_id: number
  branch_id: number
  business_name: string
  branch_name: string
  timezone: string
}

export interface GatewayAppFile {
  name: string
  version: string
  size_bytes: number
  sha256: string
}

export interface GatewayContexts {
  contexts: GatewayContext[]
  android_app: GatewayAppFile | null
  windows_app: GatewayAppFile | null
}

export interface GatewayAvailability {
  connected: boolean
  paused: boolean
}

export interface GatewayDevice extends GatewayAvailability, Limits {
  id: number
  name: string
  sim: string
  last_seen: string | null
  receipts_enabled: boolean
}

export interface GatewayPairing {
  id: number
  code: string
  expires_at: string
}

export interface GatewayCampaign {
  id: number
  name: string
  status: 'active' | 'paused' | 'cancelled'
}

export interface GatewayJob {
  id: number
  status: string
  phone: string
  created_at: string
  message: string
  error: string | null
}

export interface GatewayManagement {
  device: GatewayDevice | null
  campaigns: GatewayCampaign[]
  counts: Record<'queued' | 'sent' | 'delivered' | 'unknown', number>
  jobs: GatewayJob[]
}

/** "+947" and eight digits; null for a number that the branch phone does not send to. */
export const toGatewayPhone = (typed: string) => (isMobileNumber(typed) ? internationalPhone(typed) : null)

/** Each number once, in the order typed; null when there is none, too many, or a wrong one. */
export function parseBulkNumbers(text: string): string[] | null {
  // Spaces do not split, so a number typed in groups stays whole. Blank pieces, as after a last
  // comma, do not count as wrong.
  const pieces = text.split(/[\n\r,;]/).filter(piece => piece.trim())
  // A wrong number vanishes here, and the shorter list gives it away in the next check.
  const phones = pieces.flatMap(piece => toGatewayPhone(piece) ?? [])
  // The count is taken before repeats are removed: the same number typed 1001 times is refused.
  const isSound = phones.length === pieces.length && phones.length > 0 && phones.length <= MOST_RECIPIENTS
  return isSound ? [...new Set(phones)] : null
}
