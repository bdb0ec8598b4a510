/*
 * Turns a sheet into one HTML document and passes it to the print helper. Texts can be measured
 * only once they are laid out, so the document is first loaded into a hidden iframe, fitted there
 * and read back with the fitted styles in it.
 */
import { escapeHtml } from '../../../../common/text/escapeHtml'
import { printHtml } from '../../../documents/printHtml'
import { SCRIPT_FACES } from '../../../documents/scriptFaces'
import { fitTexts } from './fitTexts'
import { generateLabelPageCSS, pagesHtml, type Sheet } from './sheet'

/**
 * Only the title is escaped; styles and body go in as they are.
 */
export const sheetDocument = (title: string, styles = '', body = '') =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${escapeHtml(title)}</title>
  <style>${SCRIPT_FACES}</style><style id="sheet">${styles}</style></head><body>${body}</body></html>`

/** The whole document with its texts fitted. */
export async function generateLabelSheetHTML(sheet: Sheet): Promise<string> {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-same-origin')
  // Hidden by visibility and not by display, since without layout every width would be 0 and
  // nothing would be fitted.
  frame.style.cssText = 'position:fixed;top:0;left:-400mm;width:300mm;height:300mm;visibility:hidden'
  frame.srcdoc = sheetDocument(sheet.title, generateLabelPageCSS(sheet), pagesHtml(sheet))
  try {
    await new Promise(resolve => {
      frame.onload = resolve
      document.body.append(frame)
    })
    const page = frame.contentDocument
    if (!page) throw new Error('The labels could not be laid out. Please try again.')
    await fitTexts(page.body)
    // outerHTML leaves out the doctype, and without it the page would be laid out in quirks mode.
    return `<!doctype html>${page.documentElement.outerHTML}`
  } finally {
    frame.remove()
  }
}

export async function printSheet(sheet: Sheet): Promise<void> {
  await printHtml(await generateLabelSheetHTML(sheet), { name: 'Label sheet' })
}
