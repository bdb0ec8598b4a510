/*
 * Times a PDF of 120 cheques against a bare document that prints the same fields as plain lines of
 * text, a page for each cheque and without any bank's layout.
 */
import { test } from 'vitest'
import { createPdf } from '../app/documents/createPdf'
import { renderChequePdf } from '../app/printing/cheques/pdf/chequePdf'
import { createChequePrintEntry } from '../common/cheques/cheque'
import { normalizeChequeBankLayout } from '../common/cheques/layout'
import { compare } from './compare'

/** As many as one payment can be divided into. */
const pages = Array.from({ length: 120 }, (_, index) => ({
  cheque: { ...createChequePrintEntry(), amount: String(123_456.78 + index) },
  layout: normalizeChequeBankLayout({ id: 1 }),
}))

/**
 * A page is added after each text, so the bare document ends with an empty one.
 */
async function barePages() {
  const pdf = await createPdf()
  for (const { cheque } of pages) pdf.text(Object.values(cheque).join('\n'), 10, 10).addPage()
  return pdf.output('blob')
}

test('a batch of cheques is ready while the press still permits sharing it', () =>
  compare('120 cheques as PDF', { ours: () => renderChequePdf(pages, false), bare: barePages }, 5))
