import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'

/** In Node the reader of PDFs brings a canvas of its own, which its types leave out. */
interface CanvasFactory {
  create(width: number, height: number): { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D }
}

/** What a scanner finds on the first page of a PDF, printed at 200 dots to the inch. */
export async function readPdfCodes(path: string): Promise<string[]> {
  const wasm = await readFile(fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm')))
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer } })
  const file = await getDocument({ data: new Uint8Array(await readFile(path)), verbosity: 0 }).promise
  const page = await file.getPage(1)
  const viewport = page.getViewport({ scale: 200 / 72 })
  const { canvas, context } = (file.canvasFactory as CanvasFactory).create(viewport.width, viewport.height)
  await page.render({ canvas, viewport }).promise
  const codes = await readBarcodes(context.getImageData(0, 0, canvas.width, canvas.height))
  return codes.map(({ text }) => text)
}
