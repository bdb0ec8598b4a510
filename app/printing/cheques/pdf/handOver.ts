import { saveFile, shareFile } from '../../../documents/files'

const PATIENCE_MS = 15_000
/** Taking the frame away closes the print dialog, and loading a cheque book into the printer takes its time. */
const FORGOTTEN_MS = 10 * 60_000

/** Throws when nothing has appeared, so that no cheque counts as printed then. */
export async function handOverPdf(
  pdf: Blob,
  fileName: string,
  text: string,
  isForPrinter: boolean,
): Promise<'opened' | 'downloaded'> {
  const isHandheld = /Mobi|Android|iPhone|iPad/i.test(navigator.userAgent)
  // A browser that shows no PDF has no dialog to print one from.
  if (!isForPrinter || (!isHandheld && navigator.pdfViewerEnabled === false)) {
    await saveFile(pdf, fileName)
    return 'downloaded'
  }
  const address = URL.createObjectURL(pdf)
  setTimeout(() => URL.revokeObjectURL(address), FORGOTTEN_MS)
  const showing = isHandheld ? shareFile(pdf, fileName, { title: fileName, text }) : printInFrame(address)
  if (!(await showing.catch(() => false)) && !window.open(address, '_blank'))
    throw new Error('The browser did not open it. Allow pop-ups for this page, or download it.')
  return 'opened'
}

async function printInFrame(address: string): Promise<boolean> {
  const frame = Object.assign(document.createElement('iframe'), {
    title: 'Cheque print',
    src: address,
    tabIndex: -1,
  })
  frame.style.cssText = 'position:fixed;left:-10px;top:-10px;width:1px;height:1px;border:0'
  setTimeout(() => frame.remove(), FORGOTTEN_MS)
  const hasLoaded = await new Promise<boolean>(resolve => {
    frame.onload = () => resolve(true)
    setTimeout(() => resolve(false), PATIENCE_MS)
    document.body.append(frame)
  })
  if (!hasLoaded || !frame.contentWindow) return false
  frame.contentWindow.focus()
  frame.contentWindow.print()
  return true
}
