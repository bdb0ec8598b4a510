import { printHtmlNatively } from '../foundation/shells/nativeDevice'
import { withTimeLimit } from '../storage/database/requests'
import { withScripts } from './scriptFonts'

const PATIENCE_MS = 15_000
/** Some browsers never tell that their dialog has closed. */
const FORGOTTEN_MS = 10 * 60_000

/**
 * Prints a whole page through the shell around the application, which gets `shellOptions`, or through the browser's
 * print dialog. What is printed runs no scripts. `name` says what it is, as in "Receipt".
 */
export async function printHtml(page: string, { name = 'Page', shellOptions = {} } = {}): Promise<void> {
  const html = await withScripts(page)
  if (await printHtmlNatively(html, shellOptions)) return
  const frame = document.createElement('iframe')
  frame.title = `${name} print`
  frame.sandbox.add('allow-same-origin', 'allow-modals')
  frame.style.cssText = 'position:fixed;width:0;height:0;border:0;visibility:hidden'
  frame.srcdoc = html
  try {
    const loading = new Promise(resolve => {
      frame.onload = resolve
      document.body.append(frame)
    })
    await withTimeLimit(loading, PATIENCE_MS, `The ${name.toLowerCase()} took too long to load.`)
    const printed = frame.contentWindow
    if (!printed?.print) throw new Error('Browser printing is unavailable in this window.')
    // Fonts are asked for by the first layout; letters that still wait for theirs would print blank.
    printed.document.body.getBoundingClientRect()
    await printed.document.fonts.ready
    printed.addEventListener('afterprint', () => setTimeout(() => frame.remove()))
    setTimeout(() => frame.remove(), FORGOTTEN_MS)
    // The dialog stops the page until it is closed; the answer is given before.
    setTimeout(() => printed.print())
  } catch (error) {
    frame.remove()
    throw error
  }
}
