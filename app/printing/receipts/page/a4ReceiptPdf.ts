import { createPdf } from '../../../documents/createPdf'
import { A4_RECEIPT_MARGIN_MM, renderA4Pages } from './a4Pages'

/** The receipt as a file to keep or to send. `html` is what `generateA4ReceiptHTML` gives. */
export async function renderA4ReceiptPdf(html: string): Promise<Blob> {
  const pdf = await createPdf()
  const margin = A4_RECEIPT_MARGIN_MM
  const width = pdf.internal.pageSize.getWidth() - 2 * margin
  let pages = 0
  for await (const page of renderA4Pages(html)) {
    if (pages > 0) pdf.addPage()
    pages += 1
    const height = (page.height / page.width) * width
    pdf.addImage(page, 'PNG', margin, margin, width, height, `page-${pages}`, 'FAST')
  }
  return pdf.output('blob')
}
