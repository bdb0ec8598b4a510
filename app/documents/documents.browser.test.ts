/*
 * Checks the document tools in a real browser, since they lean on its fonts, canvas and frames.
 * PDFs are written, rendered again by a reader and judged by their texts and by where red ink
 * lies, so a test draws in red what it wants to find. HTML is judged by the pixels of its canvas.
 * Saving and sharing run against stubs of the browser and the shell.
 */
import '../ui/ui.css'
import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import readerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import { afterEach, expect, test, vi } from 'vitest'
import { createPdf, type Pdf } from './createPdf'
import { saveFile, shareFile } from './files'
import { htmlToCanvas } from './htmlToCanvas'
import { PAGE_SCRIPTS } from './scriptFonts'

GlobalWorkerOptions.workerSrc = readerAddress
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** The texts of the first page, and the edges of all that is red on it, in millimetres. */
async function readBack(pdf: Pdf) {
  const page = await (await getDocument(pdf.output('arraybuffer')).promise).getPage(1)
  // A PDF point is 1/72 inch, so this gives 4 pixels to the millimetre, and A4 of 210 by 297 mm
  // fills 840 by 1188.
  const viewport = page.getViewport({ scale: (4 * 25.4) / 72 })
  const canvas = Object.assign(document.createElement('canvas'), { width: 840, height: 1188 })
  await page.render({ canvas, viewport }).promise
  const { data = [] } = canvas.getContext('2d')?.getImageData(0, 0, 840, 1188) ?? {}
  const [xs, ys]: [number[], number[]] = [[], []]
  for (let at = 0; at < data.length / 4; at++) {
    // White and black have as much green as red, so they are skipped, as are the faintest edges of
    // red letters.
    if (Number(data[at * 4]) - Number(data[at * 4 + 1]) < 100) continue
    xs.push((at % 840) / 4)
    ys.push(at / 840 / 4)
  }
  const texts = (await page.getTextContent()).items.flatMap(item => ('str' in item && item.str) || [])
  // Without any red the edges are infinite, and each test that reads them has a comparison that
  // then fails.
  return { texts, red: [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)] }
}

test.each([
  [{}, [100, 95, 130, 100]],
  [{ align: 'right' }, [70, 95, 100, 100]],
  [{ angle: 90 }, [95, 70, 100, 100]],
] as const)('a line that Helvetica lacks is drawn in its place and colour, %j', async (how, edges) => {
  const pdf = await createPdf()
  pdf.text('Café — Rs 1,250.00', 20, 20)
  pdf.setFontSize(20).setTextColor(255, 0, 0)
  const line = 'HH↑HH'
  // Width grows in step with size, so a line that measures 24 mm at size 20 gets size 25 to be 30
  // mm long.
  pdf.setFontSize((20 * 30) / pdf.getTextWidth(line)).text(line, 100, 100, how)
  const { texts, red } = await readBack(pdf)
  expect(texts).toEqual(['Café — Rs 1,250.00'])
  for (const [index, edge] of edges.entries()) expect(Math.abs(Number(red[index]) - edge)).toBeLessThan(2.5)
})

test('such a text is wrapped to its width, and its plain lines stay text', async () => {
  const pdf = await createPdf()
  pdf
    .setTextColor(255, 0, 0)
    .text(`Ceylon tea\n${'තේ கொழுந்து '.repeat(6)}${'→'.repeat(30)}`, 20, 20, { maxWidth: 50 })
  const { texts, red } = await readBack(pdf)
  expect(texts).toEqual(['Ceylon tea'])
  // Boxes in place of letters would all be equally wide.
  expect(pdf.getTextWidth('ණ')).toBeGreaterThan(pdf.getTextWidth('ර'))
  // It starts at 20 and may be 50 wide, so it ends near 70. The arrows have no space between them
  // and must be broken between letters.
  expect(red[2]).toBeLessThan(71)
  expect(red[3]).toBeGreaterThan(40)
})

test('HTML is drawn with the pictures that it links, and runs no script', async () => {
  const blue = new Blob(
    [
      '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><path d="M0 0h9v9H0z" fill="#00f"/></svg>',
    ],
    { type: 'image/svg+xml' },
  )
  const html = `<img src="${URL.createObjectURL(blue)}" style="display:block" onload="top.document.title='ran'">`
  const canvas = await htmlToCanvas(html, { width: 20, height: 10 })
  // Read in canvas pixels, two for each of the page: the picture, 9 wide, ends at 18, so 5 is blue
  // and 35 is bare sheet.
  const colourAt = (x: number) => [...(canvas.getContext('2d')?.getImageData(x, 5, 1, 1).data ?? [])].join()
  expect([canvas.width, colourAt(5), colourAt(35)]).toEqual([40, '0,0,255,255', '255,255,255,255'])
  expect(document.title).not.toBe('ran')
})

test('HTML is drawn with letters that the device has no font for', async () => {
  const page = (text: string) => `<p style="font:20px ${PAGE_SCRIPTS},Arial">${text}</p>`
  const drawn = async (text: string) =>
    (await htmlToCanvas(page(text), { width: 60, height: 60 })).toDataURL('image/png')
  // Boxes would all be the same.
  expect(await drawn('ක')).not.toBe(await drawn('ම'))
  expect(await drawn('க')).not.toBe(await drawn('ம'))
})

test('files go through the shell where there is one, and else the way of the browser', async () => {
  const file = new Blob(['bill'], { type: 'text/plain' })
  const download = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  await saveFile(file, 'bill.txt')
  vi.stubGlobal('navigator', {})
  await expect(shareFile(file, 'bill.txt')).rejects.toThrow('cannot share')
  vi.stubGlobal('navigator', {
    canShare: () => true,
    share: () => Promise.reject(new DOMException('', 'AbortError')),
  })
  expect(await shareFile(file, 'bill.txt')).toBe(false)

  const shell = { saveFile: async () => ({ ok: false, error: 'The disk is full' }), shareFile: vi.fn() }
  vi.stubGlobal('TavroNativeBridge', shell)
  await expect(saveFile(file, 'bill.txt')).rejects.toThrow('The disk is full')
  // The stubbed navigator would still answer false here, so true shows that the shell is asked
  // first.
  expect(await shareFile(file, 'bill.txt', { title: 'Bill 7' })).toBe(true)
  expect(shell.shareFile).toHaveBeenCalledWith(
    expect.objectContaining({ base64: 'YmlsbA==', title: 'Bill 7' }),
  )
  // The one click is from the first save; what the shell refused did not become a download.
  expect(download).toHaveBeenCalledOnce()
})
