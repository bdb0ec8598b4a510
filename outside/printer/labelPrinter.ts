import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'

const DOTS_PER_MM = 8

/**
 * The renderer loses the last sign of a Code 128 where it stands alone or follows an escaped ">", as in a shop's first
 * item codes. Its automatic mode does not.
 */
const keepLastSign = (page: string) =>
  page.replace(
    /(\^BC[^^]*)\^FD((?:[^^]*>0)?[^^])\^FS/g,
    (_, command: string, data: string) => `${command},A^FD${data.replaceAll('>0', '>')}^FS`,
  )

/**
 * Does with ZPL what a label printer does: a PNG for every page that comes out, a pixel a dot. The renderer is not
 * ours and knows nothing of what we meant. It is large, and so is loaded only for the first label.
 */
export async function drawLabels(zpl: string): Promise<Buffer[]> {
  const { api } = await (await import('zpl-renderer-js')).ready
  const pages: Buffer[] = []
  for (const page of zpl.match(/\^XA.*?\^XZ/gs) ?? []) {
    // A format without fields only sets the printer up.
    if (!/\^F[OT]/.test(page)) continue
    const numberAfter = (command: string) => Number(new RegExp(`\\^${command}(\\d+)`).exec(page)?.[1])
    const [width, height] = [numberAfter('PW') || 812, numberAfter('LL') || 406]
    const drawn = await api.zplToBase64Async(
      keepLastSign(page),
      width / DOTS_PER_MM,
      height / DOTS_PER_MM,
      DOTS_PER_MM,
    )
    pages.push(...Array<Buffer>(numberAfter('PQ') || 1).fill(Buffer.from(drawn, 'base64')))
  }
  return pages
}

let scanner: ReturnType<typeof startScanner> | undefined

async function startScanner() {
  const { prepareZXingModule, readBarcodes } = await import('zxing-wasm/reader')
  const wasm = await readFile(createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm'))
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer } })
  return readBarcodes
}

/** Every printed page as a PNG in base64, with the codes that a scanner finds on it from left to right. */
export async function scanLabels(zpl: string): Promise<{ png: string; codes: string[] }[]> {
  scanner ??= startScanner()
  const read = await scanner
  const pages = []
  for (const png of await drawLabels(zpl)) {
    const found = await read(new Uint8Array(png))
    found.sort((a, b) => a.position.topLeft.x - b.position.topLeft.x)
    pages.push({ png: png.toString('base64'), codes: found.map(({ text }) => text) })
  }
  return pages
}
