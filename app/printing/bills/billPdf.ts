import { normalizeReceiptSettings } from '../../../common/receipt/receiptSettings'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { saveFile, shareFile } from '../../documents/files'
import { type PrintableBill, withLines } from '../dispatch/printBillReceipt'
import { getBillPublicShortUrl } from '../receipts/billQr'
import { generateA4ReceiptHTML } from '../receipts/page/a4Receipt'
import { renderA4ReceiptPdf } from '../receipts/page/a4ReceiptPdf'
import { buildReceiptPayloadFromSale } from '../receipts/payload/buildReceiptPayload'
import { getBusinessReceiptSettings } from '../receipts/template/businessReceiptSettings'

/** "Nimal - 1250.00 - 10.05.2024 - 15-45-07.pdf": a name that every file system takes. */
export function buildBillPdfFileName(
  receipt: { customerName?: string | null; total: number },
  time: unknown,
): string {
  const words = (receipt.customerName ?? '')
    .normalize('NFC')
    .replace(/[<>:"/\\|?*\p{Cc}\s]+/gu, ' ')
    .replace(/^[. ]+/, '')
  const name = [...words]
    .slice(0, 48)
    .join('')
    .replace(/[. ]+$/, '')
  const clock = { hour: '2-digit', minute: '2-digit', second: '2-digit', hour12: false } as const
  const date = formatApiDateTime(time ?? new Date(), clock)
  return `${[
    name || 'Receipt',
    Number.isFinite(receipt.total) ? receipt.total.toFixed(2) : 'Amount unavailable',
    date === 'N/A'
      ? 'Date unavailable'
      : date.replace(' · ', ' - ').replace(/ 24:/, ' 00:').replaceAll(':', '-'),
  ].join(' - ')}.pdf`
}

async function generateBillPdf(bill: PrintableBill) {
  const [sale, template] = await Promise.all([
    withLines(bill),
    getBusinessReceiptSettings({ preferCache: true }),
  ])
  const receipt = await buildReceiptPayloadFromSale(sale, template)
  const blob = await renderA4ReceiptPdf(generateA4ReceiptHTML(receipt, normalizeReceiptSettings(template)))
  return { blob, fileName: buildBillPdfFileName(receipt, sale.created_at) }
}

export async function downloadBillPdf(bill: PrintableBill): Promise<void> {
  const { blob, fileName } = await generateBillPdf(bill)
  await saveFile(blob, fileName)
}

/** False when the person closed the share sheet again. */
export async function shareBillPdf(bill: PrintableBill): Promise<boolean> {
  const { blob, fileName } = await generateBillPdf(bill)
  const title = `Bill ${bill.sale_number ?? ''}`.trim()
  const link = getBillPublicShortUrl(bill.sale_number)
  return shareFile(blob, fileName, {
    title,
    text: link ? `View this bill online:\n${link}` : title,
    cannotShare: 'This device cannot share a PDF. Use Download PDF.',
  })
}
