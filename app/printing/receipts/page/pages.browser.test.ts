/*
 * Runs the sheet and roll receipts in a real browser, from sample data to a PDF or a print frame.
 * The tests look at what comes out: the number of sheets, the size of the file, the text in the
 * frame and the width of drawn letters. Hostile markup in names and letters of several scripts go
 * through the same path.
 */
import { expect, test, vi } from 'vitest'
import { normalizeReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { sampleItem, sampleReceipt } from '../../../../common/receipt/samples'
import { aboutServer } from '../../../foundation/aboutServer'
import { sendReceipt } from '../../dispatch/sendReceipt'
import { generateA4ReceiptHTML } from './a4Receipt'
import { renderA4ReceiptPdf } from './a4ReceiptPdf'

/**
 * Measures one letter as drawn, by a range around its first occurrence in the page's text.
 */
function widthOf(letter: string, page: Document): number {
  const texts = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT)
  // Stops at the first text node with the letter. If there is none, the walker stays on the last
  // node and `setStart` throws, so the test fails.
  while (texts.nextNode()?.nodeValue?.includes(letter) === false);
  const [text, range] = [texts.currentNode, page.createRange()]
  const at = String(text.nodeValue).indexOf(letter)
  range.setStart(text, at)
  range.setEnd(text, at + 1)
  return range.getBoundingClientRect().width
}

const foreign = '<img src=x onerror=alert(1)>'

test('a long bill becomes a PDF of several sheets', async () => {
  const items = Array.from({ length: 60 }, (_, index) => sampleItem({ name: `${foreign} & Söhne ${index}` }))
  const html = generateA4ReceiptHTML(sampleReceipt({ items }), normalizeReceiptSettings(null))
  const pdf = await renderA4ReceiptPdf(html)
  // The line break in the pattern keeps out `/Type /Pages`, the parent object that would otherwise
  // be counted too.
  expect((await pdf.text()).match(/\/Type \/Page\n/g)).toHaveLength(3)
  expect(document.querySelector('iframe[sandbox]')).toBeNull()
})

test('the first PDF of a bill in Sinhala has all that the next one has', async () => {
  const items = [sampleItem({ name: 'සහල් அரிசி' })]
  const html = generateA4ReceiptHTML(sampleReceipt({ items }), normalizeReceiptSettings(null))
  // A first file made before its fonts were ready would differ in size from the second.
  const first = await renderA4ReceiptPdf(html)
  expect(first.size).toBe((await renderA4ReceiptPdf(html)).size)
})

test.each([
  [null, 'size: 80mm', 'Bill: #K7P2QX'],
  [{ use_a4_receipt: true }, 'size: A4', 'Scan to view bill'],
])(
  'without a printer of its own the till prints through the dialog, by template %j',
  async (template, size, text) => {
    // Without a public address the A4 receipt has no link, and "Scan to view bill" would be
    // missing.
    aboutServer.write({ public_url: 'https://pos.example.lk' })
    const receipt = sampleReceipt({ customerName: foreign, items: [sampleItem({ name: 'Green\ntea ර ණ' })] })
    const result = await sendReceipt(receipt, template, { isAsked: true })
    expect(result).toEqual({ success: true, message: 'Print dialog opened' })

    const frame = document.querySelector<HTMLIFrameElement>('iframe[title="Receipt print"]')
    const page = frame?.contentWindow as Window // just opened
    const print = vi.spyOn(page, 'print').mockImplementation(() => {})
    expect(page.document.documentElement.innerHTML).toContain(size)
    expect(page.document.body.textContent).toContain(text)
    // The markup appears in the text content only if it was escaped; a parsed image would leave no
    // text.
    expect(page.document.body.textContent).toContain(foreign)
    expect(page.document.body.textContent).toMatch(/Green\stea/)
    await vi.waitFor(() => expect(print).toHaveBeenCalledOnce())
    // Boxes in place of letters would all be equally wide.
    expect(widthOf('ණ', page.document)).toBeGreaterThan(widthOf('ර', page.document) * 1.2)
    // With `print` replaced the browser sends no such event, so the test sends it to see the frame
    // removed.
    page.dispatchEvent(new Event('afterprint'))
    await vi.waitFor(() => expect(frame?.isConnected).toBe(false))
  },
)
