import { beforeEach, expect, test, vi } from 'vitest'
import { type AppEventName, onAppEvent } from '../../app/foundation/events'
import {
  renewNativeBusinessAlerts,
  setAlertSessionSource,
  waitForNativePushStatus,
} from '../../app/foundation/shells/businessAlerts'
import { installShellBridge } from '../../app/foundation/shells/install'
import {
  hasDesktopCapability,
  isNativeDeviceApp,
  nativeDevice,
  supportsNativeAppSettings,
} from '../../app/foundation/shells/nativeDevice'
import {
  canNativeShareFile,
  openWhatsAppViaNative,
  saveBlobViaNative,
  shareBlobViaNative,
} from '../../app/foundation/shells/pageBridge'
import { installAndroidShell } from './androidShell'
import { installWindowsShell } from './windowsShell'

type ShellPage = {
  shellCalls: { name: string; args: unknown }[]
  tellFromShell: (event: string, detail?: unknown) => void
}
// The stand-ins put these on the page.
const page = window as unknown as ShellPage

beforeEach(() => {
  for (const name of ['TavroDesktopBridge', 'TavroPluginCore', 'TavroNativeBridge'] as const) {
    delete window[name]
  }
  window.__TAVRO_NATIVE_BUNDLE__ = undefined
  // Without a session by default; the first half of the alerts test relies on it.
  setAlertSessionSource(async () => null)
})

/**
 * Records events in the order of arrival: the bare name if there is no detail, otherwise a pair of
 * name and detail.
 */
const hear = (...names: AppEventName[]) => {
  const heard: unknown[] = []
  for (const name of names) onAppEvent(name, detail => heard.push(detail ? [name, detail] : name))
  return heard
}

test('a plain browser has no shell, and a call for one fails instead of hanging', async () => {
  installShellBridge()
  expect(isNativeDeviceApp()).toBe(false)
  expect(await saveBlobViaNative(new Blob(['a']))).toBe(false)
  await expect(nativeDevice.listUsbDevices()).rejects.toThrow('Only the installed app')
  // Resolving an object looks for a `then` on it. If `nativeDevice` offered a function under that
  // name, it would be taken for a promise and the wait might never end. Getting the same object
  // back shows that it doesn't.
  expect(await Promise.resolve(nativeDevice)).toBe(nativeDevice)
})

test('a desktop shell of another protocol is none', () => {
  // The declared capability counts for nothing when the protocol differs.
  installWindowsShell({ protocol: 2, capabilities: ['fullscreen'] })
  expect(isNativeDeviceApp()).toBe(false)
  expect(hasDesktopCapability('fullscreen')).toBe(false)
})

test('the desktop shell saves files and hands over to WhatsApp, but shares nothing', async () => {
  installWindowsShell()
  installShellBridge()
  const seen = vi.fn()
  const listener = await nativeDevice.addListener('printersChanged', seen)
  // The listener is called with an empty object: the detail `{ id: 1 }` is not passed on. The
  // second event comes after `remove()` and must not add a call.
  window.dispatchEvent(new CustomEvent('tavroDesktop:printersChanged', { detail: { id: 1 } }))
  listener.remove()
  window.dispatchEvent(new CustomEvent('tavroDesktop:printersChanged'))
  expect(seen.mock.calls).toEqual([[{}]])

  expect(canNativeShareFile()).toBe(false)
  await saveBlobViaNative(new Blob(['bill'], { type: 'text/plain' }), { fileName: 'bill.txt' })
  await openWhatsAppViaNative({ phoneDigits: '+94 77 123', text: 'Hi' })
  // The phone number keeps only its digits, so '+94 77 123' becomes '9477123'. As the whole list
  // is compared, it also shows that asking about sharing and listening for printers made no
  // recorded call.
  expect(page.shellCalls).toEqual([
    { name: 'saveFile', args: { base64: 'YmlsbA==', fileName: 'bill.txt', mimeType: 'text/plain' } },
    { name: 'openWhatsApp', args: { phone: '9477123', text: 'Hi', variant: 'whatsapp' } },
  ])
})

test('a website in the Android shell gets what the installed version declares', async () => {
  installAndroidShell({
    showsWebsite: true,
    methods: ['shareFile'],
    answers: { shareFile: { ok: false, error: 'No app takes this file' } },
  })
  installShellBridge()
  expect(window.__TAVRO_NATIVE_BUNDLE__).toBeUndefined()
  expect(supportsNativeAppSettings()).toBe(false)
  expect(canNativeShareFile()).toBe(true)
  // `saveFile` is not among the declared methods, so saving answers `false`. `shareFile` is
  // declared, and its `ok: false` turns into an error with the shell's own words.
  expect(await saveBlobViaNative(new Blob(['a']))).toBe(false)
  await expect(shareBlobViaNative(new Blob(['a']))).rejects.toThrow('No app takes this file')
})

test('printer changes reported by Android reach the application', async () => {
  installAndroidShell()
  installShellBridge()
  const heard = hear('tavroNativeUsbPrintersChanged', 'printerConnectionStatusChanged')
  // One event of the shell becomes two of the application, in this order.
  page.tellFromShell('usbPrintersChanged')
  expect(heard).toEqual([
    'tavroNativeUsbPrintersChanged',
    ['printerConnectionStatusChanged', { source: 'native_usb_change' }],
  ])
})

test('alerts follow the session, and a failure is an answer', async () => {
  installAndroidShell({ methods: ['enableBusinessAlerts', 'disableBusinessAlerts', 'businessAlertsStatus'] })
  installShellBridge()
  // With no session, renewing means switching the alerts off.
  await renewNativeBusinessAlerts()
  expect(page.shellCalls).toEqual([{ name: 'disableBusinessAlerts', args: undefined }])

  setAlertSessionSource(async () => ({
    userId: 7,
    getToken: () => Promise.reject(new Error('The branch is not confirmed')),
  }))
  // The wait begins before the message is posted, so that a quick answer can't be missed.
  const status = waitForNativePushStatus()
  window.TavroNativeBridge?.postMessage('push:enable')
  expect(await status).toEqual({ enabled: false, error: 'The branch is not confirmed' })
})

test('a bridge that the shell brings stays as it is', async () => {
  installAndroidShell({ methods: ['saveFile'] })
  const own = { postMessage: vi.fn() }
  window.TavroNativeBridge = own
  installShellBridge()
  expect(window.TavroNativeBridge).toBe(own)
  // This bridge never replies, so the wait runs into its limit. That too is an answer and not a
  // rejection.
  expect(await waitForNativePushStatus(5)).toEqual({ enabled: false, error: 'Timed out' })
  expect(own.postMessage).toHaveBeenCalledWith('push:status')
})
