/*
 * Sends a print command to one device of another user and waits for that device's answer. A
 * printer must first be reached, which gives the device to address; the job is then built,
 * measured, sent and awaited under one command id. That id ties together the job, its repeats, the
 * question after it, its withdrawal and the answers. Receipts take the whole path here, while
 * label jobs call the two steps themselves to send several chunks to the same device.
 */
import { getCurrentUserContext } from '../../auth/scope'
import { getOrCreatePosDeviceId } from '../../foundation/device'
import { onAppEvent } from '../../foundation/events'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { syncV3Client } from '../../sync/stream/client'
import { isRelayEnabled } from '../../sync/switches'
import type { PrintResult } from '../dispatch/printResult'
import type { PrinterRole } from '../printers/printer'
import { awaitAnswer, TIMED_OUT } from './awaitAnswer'
import { getRemotePrinterDeviceId, invalidateOnlineBranchUsersWithPrintersCache } from './onlinePrinters'
import {
  ASK,
  newCommandId,
  PRINT_COMMAND,
  type PrintAction,
  type PrintData,
  type RemotePrintJob,
  slimPrintDataForRelay,
  WITHDRAW,
} from './printJob'

/**
 * Compared with the length of the job's JSON text, print data and address together.
 */
const V3_RELAY_PRINT_MAX_MESSAGE_BYTES = 2 * 1024 * 1024
/**
 * Also caps a wait that the caller asks for.
 */
const LONGEST_WAIT_MS = 600_000

export const UNAVAILABLE = 'Remote printer offline/unavailable'
const failed = (message: string): PrintResult => ({ success: false, message })

interface RemotePrinter {
  userId: number
  deviceId: string
}

/** The device at which a person's printer stands, once this device can talk to it. Null when either is away. */
export async function reachRemotePrinter(userId: number, role: PrinterRole): Promise<RemotePrinter | null> {
  if (!isRelayEnabled()) {
    console.warn('[V3RemotePrint] Relay disabled on this client')
    return null
  }
  // The second look forces a refresh and is made only when the first finds no device, so the usual
  // case costs one lookup.
  const deviceId =
    (await getRemotePrinterDeviceId(userId, role)) ??
    (await getRemotePrinterDeviceId(userId, role, { forceRefresh: true }))
  if (!deviceId) return null
  if (await syncV3Client.ensureConnected()) return { userId, deviceId }
  console.warn('[V3RemotePrint] Sync V3 not connected')
  return null
}

interface JobOptions extends Partial<Pick<RemotePrintJob, 'sale_number' | 'page_index' | 'page_total'>> {
  timeoutMs?: number
}

/** Sends one job and waits until its paper is out. Null when the connection did not take it. */
export async function sendV3RelayPrintCommand(
  { userId, deviceId }: RemotePrinter,
  action: PrintAction,
  data: PrintData,
  { timeoutMs, ...options }: JobOptions = {},
): Promise<PrintResult | null> {
  const { user_id, branch_id } = await getCurrentUserContext()
  const id = newCommandId(action, userId)
  // Shared by the job, the question and the withdrawal, so the last two can name the job without
  // carrying its print data again.
  const address = {
    target_user_id: userId,
    target_device_id: deviceId,
    sender_user_id: user_id,
    sender_device_id: getOrCreatePosDeviceId(),
    branch_id: branch_id ?? undefined,
    command_id: id,
  }
  const job: RemotePrintJob = {
    ...address,
    sale_number: '',
    ...options,
    print_data: slimPrintDataForRelay(data),
  }
  // The id stays the same on each call, so a repeated job is still the same command and not a
  // second one.
  const send = (action: string, data: object) =>
    syncV3Client.sendRelayChange({ entity: PRINT_COMMAND, action, entity_id: id, data: { ...data } })

  // Measured after slimming, since that is the data which travels.
  const size = JSON.stringify(job).length
  const kib = Math.ceil(size / 1024)
  if (size > V3_RELAY_PRINT_MAX_MESSAGE_BYTES) {
    console.warn('[V3RemotePrint] Payload too large for relay:', kib)
    return failed(`Print payload too large for device relay (${kib}KB). Split the job or print locally.`)
  }
  if (!send(action, job)) return null

  // By default a job of 100 KiB gets 70 seconds. The floor of 45 seconds holds up to 37 KiB, and
  // from 1425 KiB on the cap of ten minutes applies.
  const answer = await awaitAnswer({
    kib,
    timeoutMs: Math.min(LONGEST_WAIT_MS, timeoutMs ?? Math.max(45_000, 30_000 + 400 * kib)),
    sendAgain: () => send(action, job),
    ask: () => send(ASK, address),
    withdraw: () => send(WITHDRAW, address),
    listen: hear =>
      onAppEvent('printCommandReceived', ({ action, entity_id, data }) => {
        // Other jobs share this event, so an answer counts only with this id and from the device
        // that was addressed.
        if (entity_id === id && isRecord(data) && data.from_device_id === deviceId) hear(action, data)
      }),
  })
  // Only an explicit false is a failure; an answer without the field counts as printed.
  if (answer && answer.ok !== false) return { success: true, message: 'Sent to remote printer' }
  const reason = answer ? answer.message || 'Remote print failed' : TIMED_OUT
  console.warn('[RemotePrint] V3 relay send failed:', reason)
  // The device may have gone or lost its printer, so the next search must not rely on the list
  // that led here.
  invalidateOnlineBranchUsersWithPrintersCache()
  // "Check its paper" sends the cashier to the right place; a silence has nothing to add.
  return failed(answer ? `${UNAVAILABLE}: ${reason}` : UNAVAILABLE)
}

/** Prints on the receipt printer of a person at another device. Never throws. */
export async function sendRemotePrint(
  userId: number,
  action: PrintAction,
  data: PrintData,
  saleNumber = '',
): Promise<PrintResult> {
  // Both kinds of null, no printer reached and a job not taken, end in the same message as an
  // exception.
  try {
    const printer = await reachRemotePrinter(userId, 'receipt')
    const result =
      printer && (await sendV3RelayPrintCommand(printer, action, data, { sale_number: saleNumber }))
    return result ?? failed(UNAVAILABLE)
  } catch (error) {
    console.warn('[RemotePrint] V3 relay send failed:', error)
    return failed(UNAVAILABLE)
  }
}
