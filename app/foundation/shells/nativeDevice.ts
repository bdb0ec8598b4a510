import { emitAppEvent } from '../events'
import type { DesktopCapability, NativeDevice, ShellListener } from './contract'

// A shell's objects may appear after the page has loaded, so every test looks anew.

const DEVICE_PLUGIN = 'TavroDevice'

export function hasDesktopCapability(capability: DesktopCapability): boolean {
  return isWindowsDeviceApp() && window.TavroDesktopBridge?.capabilities[capability] === true
}

export function isWindowsDeviceApp(): boolean {
  const bridge = window.TavroDesktopBridge
  return bridge?.protocol === 1 && bridge.capabilities?.printers === true
}

/** The page runs in the Android shell and the shell has the plugin. */
export function isAndroidPluginAvailable(name: string): boolean {
  const core = window.TavroPluginCore
  return !!core?.isNativePlatform() && core.getPlatform() === 'android' && core.isPluginAvailable(name)
}

export function isNativeDeviceApp(): boolean {
  return isWindowsDeviceApp() || isAndroidPluginAvailable(DEVICE_PLUGIN)
}

export function usesWebsiteBridge(): boolean {
  return window.__TAVRO_WEBSITE_BRIDGE__ === true
}

export function declaresMethod(method: keyof NativeDevice): boolean {
  const header = window.TavroPluginCore?.headers?.find(({ name }) => name === DEVICE_PLUGIN)
  return header?.methods.some(({ name }) => name === method) ?? false
}

function androidOffers(method: keyof NativeDevice): boolean {
  return !isWindowsDeviceApp() && isNativeDeviceApp() && declaresMethod(method)
}

export const supportsBusinessAlerts = () => androidOffers('enableBusinessAlerts')
export const supportsBackgroundBluetoothPrinting = () => androidOffers('disconnectBluetoothPrinter')
export const supportsBluetoothPrinterNotificationSettings = () =>
  androidOffers('openBluetoothPrinterNotificationSettings')
export const supportsNativeSmsSettings = () => androidOffers('openSmsSettings')
export const supportsNativeApkDownload = () => androidOffers('downloadApk')
export const supportsNativeAppSettings = () => isWindowsDeviceApp() || androidOffers('openAppSettings')

function listenToDesktop(event: string, listener: (detail: unknown) => void): ShellListener {
  const name = `tavroDesktop:${event}`
  // As on Android listeners ask the shell for the new state; the event's own detail is not passed on.
  const hear = () => listener({})
  window.addEventListener(name, hear)
  return { remove: () => window.removeEventListener(name, hear) }
}

function memberOf(name: string): unknown {
  const bridge = window.TavroDesktopBridge
  if (bridge && isWindowsDeviceApp()) {
    return name === 'addListener' ? listenToDesktop : (args: object = {}) => bridge.call(name, args)
  }
  if (!isNativeDeviceApp()) return () => Promise.reject(new Error('Only the installed app can do this.'))
  const plugin = window.TavroPluginCore?.plugin(DEVICE_PLUGIN) as Record<string, unknown> | undefined
  const member = plugin?.[name]
  return typeof member === 'function' ? member.bind(plugin) : member
}

/** The shell around the page, whichever it is. Test for it, or for the operation, before a call. */
export const nativeDevice = new Proxy({} as NativeDevice, {
  // With a `then` the object would pass for a promise and never resolve.
  get: (_target, name) => (typeof name === 'string' && name !== 'then' ? memberOf(name) : undefined),
})

export async function openNativeSmsSettings(): Promise<boolean> {
  if (!supportsNativeSmsSettings()) return false
  await nativeDevice.openSmsSettings()
  return true
}

export type SurfaceAppearance = {
  theme: string
  surfaceProps: { style?: { '--ui-accent'?: string }; [property: string]: unknown }
}

/** On the desktop the page draws the settings panel itself, in the look of the surface that asks for it. */
export async function openNativeAppSettings({ theme, surfaceProps }: SurfaceAppearance): Promise<void> {
  if (isWindowsDeviceApp()) return emitAppEvent('tavroDesktop:appSettings', surfaceProps)
  await nativeDevice.openAppSettings({ theme, accent: String(surfaceProps.style?.['--ui-accent'] ?? '') })
}

/** False outside a shell: the caller prints through the browser. */
export async function printHtmlNatively(
  html: string,
  options: Record<string, unknown> = {},
): Promise<boolean> {
  if (!isNativeDeviceApp()) return false
  await nativeDevice.printHtml({ ...options, html })
  return true
}
