import { execFileSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { cameraArguments, type Sight } from './camera'
import { Network } from './network'
import { deviceAddress, leadTo } from './visited'

const SCREENS = { till: { width: 1366, height: 768 }, phone: { width: 390, height: 844 } }

const TWO_SCREENS = '--screen-info={1600x900}{1280x720}'

export interface DeviceOptions {
  port?: number
  clockAheadInMs?: number
  timeZone?: string
  /** What its camera sees, one after the other and then again. Without it the device has none. */
  camera?: readonly Sight[]
  /** A monitor of 1280 × 720 right of its own 1600 × 900, on which it may place windows. */
  hasSecondScreen?: boolean
  /** Its change stream is switched off. */
  hasNoStream?: boolean
  /** Its browser has never shown the application, and has to load all of it. */
  isNew?: boolean
}

/** A till or phone: a browser whose data survive a restart, with a network of its own. */
export class Device {
  /** The window in use; a new one after `restart`. */
  page!: Page
  private context!: BrowserContext

  private constructor(
    readonly network: Network,
    /** The server's port as this device reaches it, through its own network. */
    readonly port: number,
    readonly isNew: boolean,
    private readonly profile: string,
    private readonly kind: keyof typeof SCREENS,
    private clockAheadInMs: number,
    private readonly args: string[],
    private readonly timeZone: string,
    private readonly hasNoStream: boolean,
  ) {}

  static async start(
    kind: keyof typeof SCREENS = 'till',
    {
      port = Number(process.env.E2E_SERVER_PORT),
      clockAheadInMs = 0,
      camera,
      hasSecondScreen,
      hasNoStream = false,
      isNew = false,
      timeZone = 'Asia/Colombo',
    }: DeviceOptions = {},
  ): Promise<Device> {
    const network = new Network(port)
    const profile = await mkdtemp(join(tmpdir(), 'tavro-device-'))
    if (!isNew) execFileSync('cp', ['-a', `${process.env.E2E_VISITED}/.`, profile])
    const args = camera ? await cameraArguments(camera, profile) : []
    if (hasSecondScreen) args.push(TWO_SCREENS)
    const device = new Device(
      network,
      await network.open(),
      isNew,
      profile,
      kind,
      clockAheadInMs,
      args,
      timeZone,
      hasNoStream,
    )
    await device.openBrowser()
    return device
  }

  /** The browser is closed and opened again, and shows the application. */
  async restart(): Promise<void> {
    await this.context.close()
    await this.openBrowser()
    await this.page.goto('/app/')
  }

  /** The device loses its power. `restart` switches it on again. */
  async kill(): Promise<void> {
    const browser = await this.context.browser()?.newBrowserCDPSession()
    const { processInfo = [] } = (await browser?.send('SystemInfo.getProcessInfo')) ?? {}
    const { id } = processInfo.find(({ type }) => type === 'browser') ?? {}
    if (id) process.kill(id, 'SIGKILL')
    await this.context.close().catch(() => {})
  }

  /** The device itself loses its connection, and its browser knows it. `network.cut()` is an outage farther away. */
  async goOffline(): Promise<void> {
    this.network.cut()
    await this.context.setOffline(true)
  }

  async goOnline(): Promise<void> {
    this.network.restore()
    await this.context.setOffline(false)
  }

  /** Time passes, also for what is open on its screen. */
  async setClockAhead(ms: number): Promise<void> {
    this.clockAheadInMs = ms
    await this.context.addInitScript(setClockAhead, ms)
    await Promise.all(this.context.pages().map(page => page.evaluate(setClockAhead, ms)))
  }

  async end(): Promise<void> {
    await this.context.close()
    await this.network.close()
    await rm(this.profile, { recursive: true, force: true, maxRetries: 10 })
  }

  private async openBrowser(): Promise<void> {
    const hasSecondScreen = this.args.includes(TWO_SCREENS)
    this.context = await chromium.launchPersistentContext(this.profile, {
      baseURL: deviceAddress(),
      executablePath: process.env.CHROMIUM,
      args: [...this.args, leadTo(this.port)],
      // Windows that open by themselves are blocked as in a shop.
      ignoreDefaultArgs: ['--disable-popup-blocking'],
      // A given size would hide the real screens from the page.
      viewport: hasSecondScreen ? null : SCREENS[this.kind],
      hasTouch: this.kind === 'phone',
      isMobile: this.kind === 'phone',
      timezoneId: this.timeZone,
      // Moving backgrounds of many browsers side by side would take the processor from the journeys.
      reducedMotion: 'reduce',
    })
    await this.context.addInitScript(putOffPushInvitation)
    await this.context.addInitScript(blockPopups)
    if (this.hasNoStream)
      await this.context.addInitScript(() => Reflect.set(globalThis, '__SYNC_V3__', false))
    if (this.clockAheadInMs) await this.context.addInitScript(setClockAhead, this.clockAheadInMs)
    this.page = this.context.pages()[0] ?? (await this.context.newPage())
    if (!hasSecondScreen) return
    const browser = await this.context.newCDPSession(this.page)
    await browser.send('Browser.grantPermissions', { permissions: ['windowManagement'] })
  }
}

/** It would cover whichever page an owner is on ten seconds into a journey. */
function putOffPushInvitation(): void {
  if (location.protocol.startsWith('http'))
    localStorage.setItem('tavro_app:push_banner_dismissed_at', String(Date.now() + 365 * 24 * 3_600_000))
}

/** The headless shell has no pop-up blocker of its own. */
function blockPopups(): void {
  const openWindow = window.open
  window.open = (...given) => (navigator.userActivation.isActive ? openWindow(...given) : null)
}

/** Makes the clock of a window, or of a server, differ from the machine's by this much. It can be set anew at any time. */
export function setClockAhead(ms: number): void {
  const isMoved = Reflect.has(globalThis, 'clockAheadInMs')
  Reflect.set(globalThis, 'clockAheadInMs', ms)
  if (isMoved) return
  const RightDate = Date
  const now = () => RightDate.now() + Reflect.get(globalThis, 'clockAheadInMs')
  globalThis.Date = class extends RightDate {
    constructor(...given: [] | [number]) {
      super(...((given.length > 0 ? given : [now()]) as [number]))
    }
    static now = now
  } as DateConstructor // Nobody calls it without `new`.
}
