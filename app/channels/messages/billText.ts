/*
 * Builds the text of a bill for SMS or WhatsApp: it waits for `withLines`, then gives the result
 * and the bill's public link to the builder for that form.
 */
import { buildFullSmsBillMessage, buildFullWhatsAppBillMessage } from '../../../common/messages/billText'
import { type PrintableBill, withLines } from '../../printing/dispatch/printBillReceipt'
import { getBillPublicShortUrl } from '../../printing/receipts/billQr'

export async function billText(bill: PrintableBill, form: 'sms' | 'whatsapp'): Promise<string> {
  const build = form === 'sms' ? buildFullSmsBillMessage : buildFullWhatsAppBillMessage
  return build(await withLines(bill), { link: getBillPublicShortUrl(bill.sale_number) })
}
