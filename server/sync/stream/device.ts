import { randomUUID } from 'node:crypto'
import type { DeviceSocket, Message } from '../../accounts/deviceSockets'
import type { Database } from '../../database/database'
import type { Place } from './changes'

/** What the server does when a device sends messages, by their type. */
export type MessageHandlers = Record<string, (device: StreamDevice, message: Message) => Promise<void>>

/** One device on the change stream. */
export class StreamDevice {
  readonly id = randomUUID()
  hasGreeted = false
  /** What it said about itself in its `hello`. */
  features: ReadonlySet<string> = new Set()
  batchSize = 500
  wantsDownload = false
  /** Batches of changes that the device has not stored yet. */
  openBatches = 0
  /** The file that it could not load and wants to get over the socket. */
  refusedFile = ''
  hasGone = false
  private readonly unconfirmed = new Set<string>()
  private readonly waiting = new Set<() => void>()

  constructor(
    readonly database: Database,
    readonly socket: DeviceSocket,
    /** Fixed for the life of the socket: a device that changes its branch connects anew. */
    readonly place: Place,
  ) {}

  send(message: Message): void {
    this.socket.send(message)
  }

  /**
   * Message handlers must not wait for another message of the device. What has to wait runs here, beside them, and
   * ends with the socket:
   *
   *     device.begin(async () => {
   *       device.send({ type: 'integrity_v2_batch', rows, snap_wm })
   *       await device.confirms(snap_wm, 120_000)
   *     })
   */
  begin(work: () => Promise<void>): void {
    work().catch(error => {
      if (this.hasGone) return
      if (!(error instanceof Silence)) console.error('Change stream', error)
      this.socket.close('The server could not finish this')
    })
  }

  /** Resolves when the device has acknowledged this object, which it sends back as it is, or when nobody waits for it. */
  confirms(watermark: object, withinMs?: number, isAwaited = () => true): Promise<void> {
    const text = JSON.stringify(watermark)
    this.unconfirmed.add(text)
    return this.until(() => !this.unconfirmed.has(text) || !isAwaited(), withinMs)
  }

  confirmed(watermark: unknown): void {
    // Devices that apply changes at once describe them in their own words.
    if (!this.unconfirmed.delete(JSON.stringify(watermark)) && isOfChanges(watermark)) this.openBatches -= 1
    this.wake()
  }

  /** Resolves when the test holds; it is made again at each `wake`. */
  until(test: () => boolean, withinMs?: number): Promise<void> {
    return new Promise((resolve, reject) => {
      const end = (settle: () => void) => {
        clearTimeout(timer)
        this.waiting.delete(look)
        settle()
      }
      const look = () => {
        if (this.hasGone) end(() => reject(new Silence()))
        else if (test()) end(resolve)
      }
      const timer = withinMs && setTimeout(() => end(() => reject(new Silence())), withinMs)
      this.waiting.add(look)
      look()
    })
  }

  wake(): void {
    for (const look of this.waiting) look()
  }

  gone(): void {
    this.hasGone = true
    this.wake()
  }
}

const isOfChanges = (watermark: unknown) =>
  typeof watermark === 'object' && watermark !== null && 'phase' in watermark && watermark.phase === 'changes'

/** The device has gone, or has not answered in time. */
class Silence extends Error {}
