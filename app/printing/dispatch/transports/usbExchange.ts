import { withTimeLimit } from '../../../storage/database/requests'
import { inTurn } from './usb'
import type { UsbDevice } from './webUsb'

const TIMED_OUT = 'The printer did not answer in time.'
const WRITE_MS = 1_500
const NEXT_PIECE_MS = 280

/** Opens the device between two print jobs. Closing it gives it back, and ends a read that still waits. */
function whileOpen<Result>(device: UsbDevice, work: () => Promise<Result>): Promise<Result> {
  return inTurn(async () => {
    await device.open()
    try {
      if (!device.configuration) await device.selectConfiguration(1)
      return await work()
    } finally {
      await withTimeLimit(device.close(), WRITE_MS, TIMED_OUT).catch(() => {})
    }
  })
}

/** Whether this page may use the device now: another program may hold it. */
export const isUsbDeviceUsable = (device: UsbDevice) =>
  whileOpen(device, () =>
    device.claimInterface(device.configuration?.interfaces[0]?.interfaceNumber ?? 0),
  ).then(
    () => true,
    () => false,
  )

export interface UsbReplies {
  /** Fewer than were asked for when the printer fell silent. */
  replies: string[]
  timedOut: boolean
}

/** Sends the commands one by one, and reads what the printer answers to each. */
export function exchangeUsbText(
  device: UsbDevice,
  commands: readonly string[],
  { perReadMs, maxReadMs }: { perReadMs: number; maxReadMs: number },
): Promise<UsbReplies> {
  return whileOpen(device, async () => {
    const { writing, reading } = await claimBothWays(device)
    const replies: string[] = []
    try {
      for (const [index, command] of commands.entries()) {
        const line = new TextEncoder().encode(`${command}\r\n`)
        const written = await withTimeLimit(device.transferOut(writing, line), WRITE_MS, TIMED_OUT)
        if (written.status !== 'ok') throw new Error('USB write failed')
        replies[index] = ''
        for (const end = Date.now() + maxReadMs; Date.now() < end; ) {
          const patience = replies[index] ? NEXT_PIECE_MS : perReadMs
          const { status, data } = await withTimeLimit(
            device.transferIn(reading, 16_384),
            patience,
            TIMED_OUT,
          )
          if (status !== 'ok') throw new Error(`USB read failed: ${status}`)
          if (!data?.byteLength) break
          replies[index] += new TextDecoder().decode(data)
        }
      }
      return { replies, timedOut: false }
    } catch (error) {
      if (!isSilence(error)) throw error
      return { replies, timedOut: true }
    }
  })
}

const isSilence = (error: unknown) =>
  error instanceof Error &&
  (error.message === TIMED_OUT || ['AbortError', 'TimeoutError'].includes(error.name))

/** The numbers of the two endpoints, of one interface where the device has one for both. */
async function claimBothWays(device: UsbDevice) {
  const all = (device.configuration?.interfaces ?? []).map(({ interfaceNumber, alternate }) => {
    const endpoint = (way: string) =>
      alternate.endpoints.find(({ direction }) => direction === way)?.endpointNumber
    return { interfaceNumber, writing: endpoint('out'), reading: endpoint('in') }
  })
  const both = all.find(one => one.writing && one.reading)
  const [out, back] = [both ?? all.find(one => one.writing), both ?? all.find(one => one.reading)]
  if (!out?.writing) throw new Error('No USB output endpoint on this printer.')
  if (!back?.reading) throw new Error('This printer does not send data back over USB.')
  for (const { interfaceNumber } of new Set([out, back])) await device.claimInterface(interfaceNumber)
  return { writing: out.writing, reading: back.reading }
}
