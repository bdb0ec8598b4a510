import { authService } from '../../auth/authService'
import { callServer } from '../../foundation/api'
import { getOrCreatePosDeviceId } from '../../foundation/device'
import type { PrinterRole } from '../printers/printer'
import { readChoice } from '../printers/printerChoice'
import { remoteDeviceOf, remoteUserOf } from './remoteChoice'

const FRESH_FOR_MS = 12_000
/** A cashier may be waiting for a receipt behind this question. */
const PATIENCE_MS = 4_000

/** A person who is online in the branch, with the printers of all his devices. */
export interface OnlinePrinterUser {
  user_id: number
  username: string
  full_name: string | null
  has_connected_printer: boolean
  has_connected_barcode_printer: boolean
  printer_count: number
  barcode_printer_count: number
  printer_names: string[]
  barcode_printer_names: string[]
  /** The devices that hold his printers, the one that came online last first. */
  receipt_device_ids: string[]
  barcode_device_ids: string[]
  devices: { device_id: string; printer_names: string[]; barcode_printer_names: string[] }[]
  /** It is the signed-in person himself, at another device. */
  is_same_account?: boolean
}

interface Look {
  scope: string
  /** Null when the server has never answered in this scope. */
  users: Promise<OnlinePrinterUser[] | null>
  /** Endless while the answer is on its way: whoever asks meanwhile shares it. */
  staleAt: number
}

let look: Look | null = null

export function invalidateOnlineBranchUsersWithPrintersCache(): void {
  if (look) look = { ...look, staleAt: 0 }
}

async function readUsers(forceRefresh: boolean): Promise<OnlinePrinterUser[] | null> {
  const user = await authService.getUser()
  if (!user) return null
  const scope = `${user.id}:${user.business_id}:${user.branch_id}`
  const former = look?.scope === scope ? look : null
  const isGood = former && (forceRefresh ? former.staleAt === Infinity : former.staleAt > Date.now())
  if (isGood) return former.users

  const branch = user.branch_id ? `&branch_id_param=${user.branch_id}` : ''
  const mine: Look = {
    scope,
    staleAt: Infinity,
    users: callServer<{ users: OnlinePrinterUser[] }>(
      `/api/v1/sync/online-users?only_connected=true${branch}`,
      { headers: { 'Cache-Control': 'no-cache, no-store, must-revalidate' }, timeoutInMs: PATIENCE_MS },
    ).then(answer => {
      mine.staleAt = answer.ok ? Date.now() + FRESH_FOR_MS : 0
      if (answer.ok) return answer.data.users
      console.warn('[RemotePrint] getOnlineBranchUsersWithPrinters error:', answer.message)
      // A server that stumbles has changed nothing; without a network no printer can be reached.
      return answer.failure === 'refused' ? (former?.users ?? null) : null
    }),
  }
  look = mine
  return mine.users
}

/** Where his printers of this role stand, other than at this device. */
function otherDevicesOf(user: OnlinePrinterUser, role: PrinterRole): string[] {
  const ids = role === 'barcode' ? user.barcode_device_ids : user.receipt_device_ids
  return ids.filter(id => id !== getOrCreatePosDeviceId())
}

/** A till must not be offered its own printer's name for paper that would come out at another one. */
function withoutThisDevice(user: OnlinePrinterUser): OnlinePrinterUser {
  const others = user.devices.filter(({ device_id }) => device_id !== getOrCreatePosDeviceId())
  const printer_names = [...new Set(others.flatMap(device => device.printer_names))]
  const barcode_printer_names = [...new Set(others.flatMap(device => device.barcode_printer_names))]
  return {
    ...user,
    printer_names,
    printer_count: printer_names.length,
    barcode_printer_names,
    barcode_printer_count: barcode_printer_names.length,
  }
}

/** Who in the branch can print for this device now. The signed-in person counts with his other devices. Never fails. */
export async function getOnlineBranchUsersWithPrinters({
  forceRefresh = false,
} = {}): Promise<OnlinePrinterUser[]> {
  return ((await readUsers(forceRefresh)) ?? []).flatMap(user => {
    if (user.user_id !== authService.user?.id) {
      return user.has_connected_printer || user.has_connected_barcode_printer ? [user] : []
    }
    const isElsewhere = [...otherDevicesOf(user, 'receipt'), ...otherDevicesOf(user, 'barcode')].length > 0
    return isElsewhere ? [{ ...withoutThisDevice(user), is_same_account: true }] : []
  })
}

export interface RemotePrinterPlace {
  user: OnlinePrinterUser
  deviceId: string
  /** Empty where the device has told none. */
  printerName: string
}

/** Where jobs of this role can go: each device prints them on one printer. */
export const remotePrinterPlaces = (
  users: readonly OnlinePrinterUser[],
  role: PrinterRole,
): RemotePrinterPlace[] =>
  users.flatMap(user =>
    otherDevicesOf(user, role).map(deviceId => {
      const names = user.devices.flatMap(device => {
        if (device.device_id !== deviceId) return []
        return role === 'receipt' ? device.printer_names : device.barcode_printer_names
      })
      return { user, deviceId, printerName: names[0] ?? '' }
    }),
  )

/**
 * The one device that is to print: sent to a person alone, a job would come out at each of his devices. Where one of
 * them was chosen, no other takes its place: it may stand in another room.
 */
export async function getRemotePrinterDeviceId(
  userId: number,
  role: PrinterRole,
  { forceRefresh = false } = {},
): Promise<string | null> {
  const user = (await readUsers(forceRefresh))?.find(({ user_id }) => user_id === userId)
  const devices = user ? otherDevicesOf(user, role) : []
  const choice = readChoice(role)
  const chosen = remoteUserOf(choice) === userId ? remoteDeviceOf(choice) : null
  return devices.find(id => !chosen || id === chosen) ?? null
}

export const checkRemoteUserAvailableForRole = async (
  ...asked: Parameters<typeof getRemotePrinterDeviceId>
) => (await getRemotePrinterDeviceId(...asked)) !== null
