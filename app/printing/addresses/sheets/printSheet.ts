import sinhala from '@fontsource/noto-sans-sinhala/files/noto-sans-sinhala-sinhala-400-normal.woff2?inline'
import sinhalaBold from '@fontsource/noto-sans-sinhala/files/noto-sans-sinhala-sinhala-700-normal.woff2?inline'
import tamil from '@fontsource/noto-sans-tamil/files/noto-sans-tamil-tamil-400-normal.woff2?inline'
import tamilBold from '@fontsource/noto-sans-tamil/files/noto-sans-tamil-tamil-700-normal.woff2?inline'
import { escapeHtml } from '../../../../common/text/escapeHtml'
import { printHtml } from '../../../documents/printHtml'
import { fitTexts } from './fitTexts'
import { generateLabelPageCSS, pagesHtml, type Sheet } from './sheet'

const faces = (family: string, range: string, ...files: [regular: string, bold: string]) =>
  files
    .map(
      (file, isBold) =>
        `@font-face{font-family:"${family}";font-weight:${isBold ? 700 : 400};src:url(${file});unicode-range:${range}}`,
    )
    .join('')

/** The fonts lie in the page itself: a shell prints it far from our files, and must get the letters that were measured. */
const FONTS =
  faces('Noto Sans Sinhala', 'U+0D80-0DFF,U+200C-200D', sinhala, sinhalaBold) +
  faces('Noto Sans Tamil', 'U+0B80-0BFF', tamil, tamilBold)

export const sheetDocument = (title: string, styles = '', body = '') =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${escapeHtml(title)}</title>
  <style>${FONTS}</style><style id="sheet">${styles}</style></head><body>${body}</body></html>`

/** The whole document with its texts fitted. */
export async function generateLabelSheetHTML(sheet: Sheet): Promise<string> {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-same-origin')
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
    return `<!doctype html>${page.documentElement.outerHTML}`
  } finally {
    frame.remove()
  }
}

export async function printSheet(sheet: Sheet): Promise<void> {
  await printHtml(await generateLabelSheetHTML(sheet), { name: 'Label sheet' })
}
