import { renameSync, writeFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Device, setClockAhead } from './device'

/** The time of a whole shop, devices and server, which a journey moves on from day to day. The database keeps its own. */
export class ShopClock {
  aheadInMs: number
  private readonly devices: Device[] = []

  private constructor(
    private readonly folder: string,
    time: string,
  ) {
    this.aheadInMs = Date.parse(time) - Date.now()
    this.tellServer()
  }

  static async start(time: string): Promise<ShopClock> {
    return new ShopClock(await mkdtemp(join(tmpdir(), 'tavro-clock-')), time)
  }

  private get file() {
    return join(this.folder, 'ahead')
  }

  /** With these a server lives in the shop's time. */
  get serverSettings(): Record<string, string> {
    const script = `import { readFileSync } from 'node:fs'
      ;(${setClockAhead})(0)
      Object.defineProperty(globalThis, 'clockAheadInMs', { get: () => Number(readFileSync('${this.file}', 'utf8')) })`
    return { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(script)}` }
  }

  follow(...devices: Device[]): void {
    this.devices.push(...devices)
  }

  /** It only ever goes forward. */
  async setTo(time: string): Promise<void> {
    this.aheadInMs = Date.parse(time) - Date.now()
    this.tellServer()
    await Promise.all(this.devices.map(device => device.setClockAhead(this.aheadInMs)))
  }

  end = () => rm(this.folder, { recursive: true, force: true })

  /** At once: in a file that is only half written, the server would read the machine's time. */
  private tellServer(): void {
    writeFileSync(`${this.file}.next`, String(this.aheadInMs))
    renameSync(`${this.file}.next`, this.file)
  }
}
