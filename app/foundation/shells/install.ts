import { emitAppEvent } from '../events'
import { reportPushStatus } from './businessAlerts'
import type { PageBridge } from './contract'
import {
  declaresMethod,
  isNativeDeviceApp,
  isWindowsDeviceApp,
  nativeDevice,
  supportsBusinessAlerts,
  usesWebsiteBridge,
} from './nativeDevice'

/** Joins the page to the shell around it, once when it loads. In a plain browser there is nothing to do. */
export function installShellBridge(): void {
  if (!isNativeDeviceApp()) return
  if (declaresMethod('openAppSettings')) window.__TAVRO_NATIVE_SETTINGS_UI__ = true
  if (!usesWebsiteBridge()) {
    window.__TAVRO_NATIVE_BUNDLE__ = true
    if (!isWindowsDeviceApp()) document.documentElement.classList.add('tavro-android-bundle')
  }
  window.TavroNativeBridge ??= buildPageBridge()
  forwardShellEvents()
}

function buildPageBridge(): PageBridge {
  // The shell's own copy of the interface is as old as the shell itself and knows what it can do.
  const isOwnCopy = !usesWebsiteBridge()
  const supportsFileSave = isOwnCopy || declaresMethod('saveFile')
  const supportsFileShare = !isWindowsDeviceApp() && (isOwnCopy || declaresMethod('shareFile'))
  const supportsWhatsApp = isOwnCopy || declaresMethod('openWhatsApp')
  return {
    supportsFileSave,
    supportsFileShare,
    supportsWhatsApp,
    supportsNativePush: supportsBusinessAlerts(),
    postMessage(text) {
      if (text === 'push:status') void reportPushStatus('status')
      if (text === 'push:enable') void reportPushStatus('enable')
    },
    ...(supportsFileSave && { saveFile: file => nativeDevice.saveFile(file) }),
    ...(supportsFileShare && { shareFile: file => nativeDevice.shareFile(file) }),
    ...(supportsWhatsApp && { openWhatsApp: message => nativeDevice.openWhatsApp(message) }),
  }
}

function forwardShellEvents(): void {
  listen('deviceResume', () => {
    emitAppEvent('tavroNativeDeviceResume')
    emitAppEvent('printerConnectionStatusChanged')
  })
  if (isWindowsDeviceApp()) return
  listen('usbPrintersChanged', () => {
    emitAppEvent('tavroNativeUsbPrintersChanged')
    emitAppEvent('printerConnectionStatusChanged', { source: 'native_usb_change' })
  })
  listen('printerStatusChanged', () => {
    emitAppEvent('tavroNativePrinterStatusChanged')
    emitAppEvent('printerConnectionStatusChanged', { source: 'native_printer_change' })
  })
}

async function listen(event: string, listener: () => void): Promise<void> {
  try {
    await nativeDevice.addListener(event, listener)
  } catch {
    // An older shell does not know the event; the page then looks for itself now and then.
  }
}
