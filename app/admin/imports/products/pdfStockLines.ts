/*
 * Reads the text of a PDF page by page and turns it into import rows. Each piece of text is passed
 * with its position to `groupPdfStockLines`, which makes the rows of that page; they are joined in
 * page order. The engine is loaded on the first use.
 */
import readerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import type { ImportRow } from '../../../../common/console/sheets'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { groupPdfStockLines } from './stockReport'

async function loadPdfEngine() {
  // Imported here and not at the top, so that only those who read a PDF download the engine.
  const engine = await import('pdfjs-dist/legacy/build/pdf.mjs').catch(cause => {
    throw new Error(`Could not load the local PDF engine: ${errorMessage(cause)}`, { cause })
  })
  // Must be set before `getDocument`, which starts the worker from this address.
  engine.GlobalWorkerOptions.workerSrc = readerAddress
  return engine
}

export async function extractPdfStockLines(
  file: Blob,
  onPage: (page: number, count: number) => void,
): Promise<ImportRow[]> {
  const data = new Uint8Array(await file.arrayBuffer())
  const opening = (await loadPdfEngine()).getDocument({ data, disableFontFace: true, isEvalSupported: false })
  try {
    const document = await opening.promise
    const lines: ImportRow[] = []
    for (let number = 1; number <= document.numPages; number++) {
      onPage(number, document.numPages)
      const page = await document.getPage(number)
      const { items } = await page.getTextContent().finally(() => page.cleanup())
      // Entries without `str` only mark structure and carry no text. Places 4 and 5 of the
      // transform are the x and y offsets.
      const placed = items.flatMap(item =>
        'str' in item ? { text: item.str, x: item.transform[4], y: item.transform[5] } : [],
      )
      lines.push(...groupPdfStockLines(placed, number))
    }
    return lines
  } finally {
    // Ends the worker's task and frees the document, also when a page fails.
    await opening.destroy()
  }
}
