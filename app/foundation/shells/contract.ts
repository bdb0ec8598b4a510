// What the Android and the Windows shell offer to the page they show. Both are programs of their own, so this file
// imports nothing: stand-ins are written against it.

export type ShellPrinter = {
  /** Ids that begin with "windows:" are printers of the desktop. */
  id: string
  name: string
  barcode?: boolean
  width?: number
  transport: string
  device?: string
  status?: string
}

/** A refusal is an answer with `ok: false`; other answers carry no `ok` or true. */
export type ShellAnswer = { ok?: boolean; error?: string } | undefined

export type PushStatus = { enabled?: boolean; error?: string; [field: string]: unknown }

export type ShellFile = { base64: string; fileName: string; mimeType: string }
export type SharedFile = ShellFile & { title: string; text: string; target: string }
export type WhatsAppMessage = { phone: string; text: string; variant: string }

export type WindowState = { maximized: boolean; fullscreen: boolean }

type Download = { token: string; fileName: string; sha256: string }
type AlertUser = { userId: string; token: string | null; businessId: string; deviceId: string }

export type ShellListener = { remove: () => unknown }

/** The operations of both shells under one name each. A shell without an operation rejects the call. */
export type NativeDevice = {
  getInfo(): Promise<{
    website?: string
    version?: string
    versionCode?: number
    bluetoothPrinters?: boolean
  }>
  addListener(event: string, listener: (detail: unknown) => void): ShellListener | Promise<ShellListener>

  listPrinters(query: { scope: string; probeNetwork?: boolean }): Promise<{ printers: ShellPrinter[] }>
  listUsbDevices(): Promise<{ devices: unknown[] }>
  listBluetoothPrinters(): Promise<{ devices: unknown[] }>
  addPrinter(
    printer: { scope: string; transport: string; device: string; name: string } & Record<string, unknown>,
  ): Promise<{ printer: ShellPrinter }>
  removePrinter(printer: { scope: string; id: string }): Promise<unknown>
  connectPrinter(printer: { scope: string; id: string }): Promise<unknown>
  disconnectBluetoothPrinter(printer?: { scope?: string; id?: string }): Promise<unknown>
  openBluetoothSettings(): Promise<unknown>
  printRaw(job: {
    scope: string
    id: string
    job: string
    base64: string
    allowUsbPrompt?: boolean
  }): Promise<unknown>
  printHtml(job: { html: string } & Record<string, unknown>): Promise<unknown>
  getA4PrintableArea(query: { windowsPrinter: string }): Promise<unknown>
  printA4Pages(job: { pages: unknown[] } & Record<string, unknown>): Promise<unknown>

  saveFile(file: ShellFile): Promise<ShellAnswer>
  shareFile(file: SharedFile): Promise<ShellAnswer>
  openWhatsApp(message: WhatsAppMessage): Promise<ShellAnswer>
  downloadApk(file: Download): Promise<unknown>
  downloadWindowsApp(file: Download): Promise<unknown>

  openAppSettings(appearance: { theme: string; accent: string }): Promise<unknown>
  openSmsSettings(): Promise<unknown>
  openNotificationSettings(): Promise<unknown>
  openBluetoothPrinterNotificationSettings(): Promise<unknown>

  businessAlertsStatus(user: { userId: string }): Promise<PushStatus>
  enableBusinessAlerts(user: AlertUser): Promise<PushStatus>
  renewBusinessAlerts(user: AlertUser): Promise<unknown>
  refreshBusinessAlerts(user: { userId: string; deviceId: string }): Promise<unknown>
  disableBusinessAlerts(): Promise<unknown>

  webUiCheck(): Promise<{ version: string; available: boolean }>
  webUiStage(): Promise<{ version: string }>
  webUiApply(update: { version: string }): Promise<unknown>
  webUiReady(update: { version: string }): Promise<unknown>

  windowGetState(): Promise<WindowState>
  windowToggleMaximize(): Promise<WindowState | undefined>
  windowToggleFullscreen(): Promise<WindowState | undefined>
  windowMinimize(): Promise<unknown>
  windowClose(): Promise<unknown>
  windowDrag(): Promise<unknown>
  windowResize(resize: { edge: string }): Promise<unknown>

  /** `selected` is the site that the shell opens next time. */
  getAppSites(): Promise<{ sites: { id: string; address: string }[]; selected: string }>
  setAppSite(site: { id: string }): Promise<{ selected: string }>
  getWindowsStartup(): Promise<{ enabled: boolean }>
  setWindowsStartup(startup: { enabled: boolean }): Promise<{ enabled: boolean }>
}

export type SqlStatement = { sql: string; params: (string | number)[] }
export type SqlRow = Record<string, string | number>
export type SqlRequest =
  | { action: 'begin'; write: boolean }
  | { action: 'batch'; statements: SqlStatement[] }
  | { action: 'commit' | 'rollback' | 'info' }
export type SqlAnswer = { results?: { rows?: SqlRow[] }[]; info?: { usage: number; quota: number } }
/** The Windows shell's call "sql": one SQLite connection. A failing statement fails the call. */
export type SqlCall = (request: SqlRequest) => Promise<SqlAnswer>

export type DesktopCapability =
  | 'printers'
  | 'windowControls'
  | 'fullscreen'
  | 'windowState'
  | 'webUiUpdate'
  | 'windowsStartup'
  | 'siteSelection'
  | 'queueStatus'
  | 'physicalPrinterStatus'
  | 'a4Queue'
  | 'a4Pages'
  | 'a4PrintableArea'
  | 'sqlite'

/** The Windows shell. Its events arrive as window events named `tavroDesktop:<event>`. */
export type DesktopBridge = {
  protocol: number
  capabilities: Partial<Record<DesktopCapability, boolean>>
  call(name: string, args: object): Promise<unknown>
}

/** The Android shell. A plugin is used by its name; the headers say which methods an installed version has. */
export type PluginCore = {
  isNativePlatform(): boolean
  getPlatform(): string
  isPluginAvailable(name: string): boolean
  headers: { name: string; methods: { name: string }[] }[]
  plugin(name: string): unknown
}

/** The Android plugin `TavroWebUi`, which downloads, verifies and switches builds of the interface. */
export type WebUiPlugin = {
  update(): Promise<{ updated: boolean }>
  ready(started: { version: string }): Promise<unknown>
}

/** The Android plugin `TavroHttp`: requests that the shell makes itself, to any server. */
export type HttpPlugin = {
  request(
    asked: { url: string; method: string } & Record<string, unknown>,
  ): Promise<{ status: number; data: unknown }>
}

/** What the page uses for files and messages, supplied by the shell or installed by the page itself. */
export type PageBridge = {
  supportsFileSave?: boolean
  supportsFileShare?: boolean
  supportsWhatsApp?: boolean
  supportsNativePush?: boolean
  supportsSms?: boolean
  postMessage(text: string): void
  saveFile?(file: ShellFile): Promise<ShellAnswer>
  shareFile?(file: SharedFile): Promise<ShellAnswer>
  openWhatsApp?(message: WhatsAppMessage): Promise<ShellAnswer>
  sendSms?(message: { phone: string; text: string }): Promise<ShellAnswer>
}

declare global {
  interface Window {
    TavroDesktopBridge?: DesktopBridge
    TavroPluginCore?: PluginCore
    TavroNativeBridge?: PageBridge
    /** The shell shows the hosted website in place of its own copy of the interface. */
    __TAVRO_WEBSITE_BRIDGE__?: boolean
    /** The page is the shell's own copy of the interface. */
    __TAVRO_NATIVE_BUNDLE__?: boolean
    __TAVRO_NATIVE_SETTINGS_UI__?: boolean
  }
}
