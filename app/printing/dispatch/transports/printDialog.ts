import { printHtmlNatively } from '../../../foundation/shells/nativeDevice'
import type { PrintResult } from '../printResult'

const PATIENCE_MS = 15_000
/** Some browsers never tell that their dialog has closed. */
const FORGOTTEN_MS = 10 * 60_000

/** Prints a whole page through the shell around the application, or through the browser's print dialog. */
export async function printPage(html: string, options: Record<string, unknown>): Promise<PrintResult> {
  if (await printHtmlNatively(html, options)) return { success: true, message: 'Print dialog opened' }
  return openPrintDialog(html)
}

/** What is printed runs no scripts and cannot reach the application. */
async function openPrintDialog(html: string): Promise<PrintResult> {
  const frame = document.createElement('iframe')
  frame.title = 'Receipt print'
  frame.sandbox.add('allow-same-origin', 'allow-modals')
  frame.style.cssText = 'position:fixed;width:0;height:0;border:0;visibility:hidden'
  frame.srcdoc = html
  try {
    await new Promise<void>((resolve, reject) => {
      frame.onload = () => resolve()
      setTimeout(() => reject(new Error('The receipt took too long to load.')), PATIENCE_MS)
      document.body.append(frame)
    })
    const page = frame.contentWindow
    if (!page?.print) throw new Error('Browser printing is unavailable in this window.')
    page.addEventListener('afterprint', () => setTimeout(() => frame.remove()))
    setTimeout(() => frame.remove(), FORGOTTEN_MS)
    // The dialog stops the page until it is closed; the answer is given before.
    setTimeout(() => page.print())
    return { success: true, message: 'Print dialog opened' }
  } catch (error) {
    frame.remove()
    return {
      success: false,
      message: error instanceof Error ? error.message : 'Could not open the print dialog.',
    }
  }
}
