import { createPdf } from '../../../../documents/createPdf'
import { htmlToCanvas } from '../../../../documents/htmlToCanvas'
import { isNativeDeviceApp, printHtmlNatively } from '../../../../foundation/shells/nativeDevice'
import { type PrintJob, pageDocument, sizeInPixels } from './printJob'

const SETTLING_MS = 300
/** Some browsers never tell that their dialog has closed. */
const AFTER_PRINT_MS = 1500

interface PrintWindow {
  print(job: PrintJob): Promise<void>
  close(): void
}

/** Browsers open a window only in the press itself, so it is opened first and filled later. Null when it is refused. */
export function openPrintWindow(waitingText: string): PrintWindow | null {
  // The shells have no second window, but a print dialog of their own.
  if (isNativeDeviceApp())
    return { print: async job => void (await printHtmlNatively(await pageDocument(job))), close() {} }
  const popup = window.open('', '_blank')
  if (!popup) return null
  popup.document.body.textContent = waitingText
  popup.document.body.style.cssText = 'font:16px sans-serif;padding:24px'
  return { print: job => printIn(popup, job), close: () => popup.close() }
}

/** The window runs no script of its own: the application's policy, which it inherits, forbids that. */
async function printIn(popup: Window, job: PrintJob): Promise<void> {
  const html = await pageDocument(job)
  if (popup.closed) throw new Error('The print window was closed before anything was printed.')
  popup.document.open()
  popup.document.write(html)
  popup.document.close()
  const closeIn = (ms: number) => setTimeout(() => popup.close(), ms)
  popup.addEventListener('afterprint', () => closeIn(SETTLING_MS))
  popup.setTimeout(() => {
    popup.print()
    closeIn(AFTER_PRINT_MS + SETTLING_MS)
  }, SETTLING_MS)
}

export async function toJpeg(canvas: HTMLCanvasElement, quality: number): Promise<Uint8Array> {
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', quality))
  if (!blob) throw new Error('The page could not be drawn.')
  return new Uint8Array(await blob.arrayBuffer())
}

/** The first sheet of a job, as one picture that fills the page. */
export async function renderSheetPdf(job: PrintJob): Promise<Blob> {
  const pdf = await createPdf({ orientation: job.orientation })
  const { pageSize } = pdf.internal
  const canvas = await htmlToCanvas(`<style>${job.css}</style>${job.sheets[0]?.()}`, sizeInPixels(job))
  pdf.addImage(await toJpeg(canvas, 0.95), 'JPEG', 0, 0, pageSize.getWidth(), pageSize.getHeight())
  return pdf.output('blob')
}

/** 2026-12-19_09-05-07, by the clock of the device. */
export function fileStamp(moment = new Date()): string {
  const joined = (...parts: number[]) => parts.map(part => String(part).padStart(2, '0')).join('-')
  const day = joined(moment.getFullYear(), moment.getMonth() + 1, moment.getDate())
  return `${day}_${joined(moment.getHours(), moment.getMinutes(), moment.getSeconds())}`
}
