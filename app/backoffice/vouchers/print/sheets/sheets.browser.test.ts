/*
 * Runs the voucher printing code in a real browser and judges what comes out. The first test
 * renders a PDF, rasterises its pages and reads the QR codes back, so it covers the blank card
 * picture and the drawn shapes together. The other two work on the HTML sheets: one inspects the
 * markup and the styles as text, the other lays the cards out and measures them. The PDF reader
 * and the barcode reader need their worker and wasm addresses set before the first scan, which
 * happens as the module loads.
 */
import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import readerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import { expect, onTestFinished, test } from 'vitest'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import wasmAddress from 'zxing-wasm/reader/zxing_reader.wasm?url'
import { cleanPrintSettings } from '../../../../../common/vouchers/printSettings'
import { layOutHtml } from '../../../../documents/htmlToCanvas'
import { applySampleLayout } from '../design/fields'
import { DEFAULT_LAYOUT, SAMPLE_LAYOUTS } from '../design/sampleLayouts'
import { renderVoucherPdf } from './voucherPdf'
import { buildVoucherSheets } from './voucherSheets'

GlobalWorkerOptions.workerSrc = readerAddress
prepareZXingModule({ overrides: { locateFile: () => wasmAddress } })

/** The codes on each page, at the 200 dots to the inch of a plain printer. */
async function scan(pdf: Blob): Promise<string[][]> {
  // A PDF measures in points, 72 to the inch, so a scale of 200 / 72 gives 200 pixels to the inch:
  // the 297 mm side of a sheet becomes about 2339 pixels.
  const file = await getDocument(await pdf.arrayBuffer()).promise
  const pages: string[][] = []
  for (let number = 1; number <= file.numPages; number++) {
    const page = await file.getPage(number)
    const viewport = page.getViewport({ scale: 200 / 72 })
    const canvas = Object.assign(document.createElement('canvas'), {
      width: viewport.width,
      height: viewport.height,
    })
    await page.render({ canvas, viewport }).promise
    const pixels = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height)
    const codes = pixels ? await readBarcodes(pixels, { formats: ['QRCode'] }) : []
    // The reader may find the codes in another order than they stand on the page, so they are
    // sorted. The expected codes differ first in their digit and rise, so they are sorted already.
    pages.push(codes.map(({ text }) => text).sort())
  }
  return pages
}

test.each([
  ['big-amount-flip', { qrStyle: 'rounded' }],
  ['center-logo', { qrStyle: 'rounded' }],
  ['center-logo', { qrStyle: 'dots' }],
  ['big-amount-flip', { qrStyle: 'dots', qrColor: '#065f46' }],
  ['ticket', { qrStyle: 'square', qrPlate: false, gap: 12, margin: 20 }],
])('every code of a PDF scans: %s, %j', { timeout: 60_000 }, async (layoutId, style) => {
  // Seven codes, one more than a sheet holds: the PDF must have six on its first page and one on
  // its second.
  const codes = [...'2345678'].map(digit => `GV-${digit}K7M-X${digit}QD-9WH${digit}`)
  const vouchers = codes.map(code => ({ code, initial_value: 5000, expiry_date: null, customer_name: null }))
  const elements = applySampleLayout([], SAMPLE_LAYOUTS.find(({ id }) => id === layoutId) ?? DEFAULT_LAYOUT)
  const design = cleanPrintSettings({ style, elements })
  const pdf = await renderVoucherPdf(vouchers, { design, storeName: 'Perera Stores', logo: '' })
  expect(await scan(pdf)).toEqual([codes.slice(0, 6), codes.slice(6)])
})

test('sheets hold six cards, each picture once, and no markup from a name', () => {
  // Two amounts give two backgrounds for seven cards, and just the first voucher has an expiry
  // date, so a single "Valid until" text is expected below.
  const vouchers = Array.from({ length: 7 }, (_, index) => ({
    code: `GV-AAAA-BBBB-000${index}`,
    initial_value: index < 3 ? 500 : 1000,
    expiry_date: index ? null : '2027-12-31',
    customer_name: '<b>Nimal',
  }))
  const design = cleanPrintSettings({ byAmount: { 500: 'mint' } })
  // This logo tries to end both the url and the style element it is put into. The styles must come
  // out without a closing style tag.
  const job = buildVoucherSheets(vouchers, { design, storeName: 'Perera', logo: "https://a.lk/')}</style>" })
  const [first = '', second = ''] = job.sheets.map(sheet => sheet())
  expect([first, second].map(sheet => sheet.match(/gv-card/g)?.length)).toEqual([6, 1])
  expect(job.css.match(/\.vbg\d+/g)).toEqual(['.vbg0', '.vbg1'])
  expect(job.css).not.toContain('</style')
  expect(first.match(/Valid until[^<]*/g)).toEqual(['Valid until 31.12.2027 · For: &lt;b&gt;Nimal'])
})

test('no layout cuts off a large amount, a long name or the longest footer', async () => {
  // Wide letters, a seven digit amount and a long name fill each field as far as it is likely to
  // go.
  const voucher = {
    code: 'GV-WWWW-WWWW-WWWW',
    initial_value: 9_999_999,
    expiry_date: '2027-12-31',
    customer_name: 'Nimali Wickramasinghe Jayawardena',
  }
  const storeName = 'Wickramasinghe & Sons Family Supermarket (Pvt) Ltd'
  const jobs = SAMPLE_LAYOUTS.map(layout => {
    const design = cleanPrintSettings({
      elements: applySampleLayout([], layout),
      footer: 'Valid at all our branches. '.repeat(7),
    })
    return buildVoucherSheets([voucher], { design, storeName, logo: '' })
  })
  // The jobs differ in their elements alone, so the styles of the first serve the cards of all
  // layouts.
  const html = `<style>${jobs[0]?.css}</style>${jobs.map(job => job.sheets[0]?.()).join('')}`
  const { page, remove } = await layOutHtml(html, { width: 1123, height: 794 })
  onTestFinished(remove)
  const cutOff = [...page.querySelectorAll('.gv-field')].filter(field => {
    // A range around the contents gives the size of the text itself, which can be larger than the
    // field that holds it.
    const text = page.createRange()
    text.selectNodeContents(field)
    const [inner, box] = [text.getBoundingClientRect(), field.getBoundingClientRect()]
    // A font's own height reaches a little beyond its line.
    return inner.width > box.width + 1 || inner.height > box.height + 3
  })
  expect(cutOff.map(field => field.textContent)).toEqual([])
})
