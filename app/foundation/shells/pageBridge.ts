import { readDataUrl } from '../readDataUrl'
import type { ShellAnswer, ShellFile } from './contract'
import { usesWebsiteBridge } from './nativeDevice'

// Files and messages by way of the shell. Each operation gives false where the shell cannot do it, and the caller
// takes the browser's way.

export function isTavroNativeApp(): boolean {
  return !!window.TavroNativeBridge
}

export function usesBundledNativeUi(): boolean {
  return isTavroNativeApp() && !usesWebsiteBridge()
}

/** A shell with its own copy of the interface must not get another one from a cache. */
export async function disablePwaServiceWorkerInNativeApp(): Promise<void> {
  if (!usesBundledNativeUi() || !navigator.serviceWorker) return
  try {
    const agents = await navigator.serviceWorker.getRegistrations()
    await Promise.all(agents.map(agent => agent.unregister()))
  } catch {
    // The shell serves its own files first in any case.
  }
}

export function canNativeShareFile(): boolean {
  const bridge = window.TavroNativeBridge
  return !!(bridge?.supportsFileShare || bridge?.shareFile)
}

function refuseUnlessOk(answer: ShellAnswer, fallback: string): void {
  if (answer?.ok === false) throw new Error(answer.error || fallback)
}

async function toShellFile(blob: Blob, fileName: string, mimeType?: string): Promise<ShellFile> {
  return {
    base64: (await readDataUrl(blob)).replace(/^[^,]*,/, ''),
    fileName,
    mimeType: mimeType || blob.type || 'application/octet-stream',
  }
}

export async function saveBlobViaNative(
  blob: Blob | null,
  { fileName = 'download.bin', mimeType = '' } = {},
): Promise<boolean> {
  const bridge = window.TavroNativeBridge
  if (!bridge?.saveFile || !blob) return false
  refuseUnlessOk(await bridge.saveFile(await toShellFile(blob, fileName, mimeType)), 'Save failed')
  return true
}

export async function shareBlobViaNative(
  blob: Blob | null,
  { fileName = 'share.bin', mimeType = '', title = '', text = '', target = '' } = {},
): Promise<boolean> {
  const bridge = window.TavroNativeBridge
  if (!bridge?.shareFile || !blob) return false
  const file = await toShellFile(blob, fileName, mimeType)
  refuseUnlessOk(await bridge.shareFile({ ...file, title, text, target }), 'Share failed')
  return true
}

export async function openWhatsAppViaNative({
  phoneDigits = '',
  text = '',
  variant = 'whatsapp',
}): Promise<boolean> {
  const bridge = window.TavroNativeBridge
  if (!bridge?.openWhatsApp) return false
  const phone = phoneDigits.replace(/\D/g, '')
  refuseUnlessOk(await bridge.openWhatsApp({ phone, text, variant }), 'Could not open WhatsApp')
  return true
}

export function downloadBlobInBrowser(blob: Blob, fileName = 'download.bin'): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = fileName
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  // The browser may start reading only after the click has been handled.
  setTimeout(() => URL.revokeObjectURL(link.href), 1_500)
}
