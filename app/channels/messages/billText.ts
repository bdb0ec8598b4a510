import { buildFullSmsBillMessage, buildFullWhatsAppBillMessage } from '../../../common/messages/billText'
import { billLink } from '../../../common/sale/billLink'
import { getAPIConfig } from '../../foundation/api'
import { type PrintableBill, withLines } from '../../printing/dispatch/printBillReceipt'

export async function billText(bill: PrintableBill, form: 'sms' | 'whatsapp'): Promise<string> {
  const build = form === 'sms' ? buildFullSmsBillMessage : buildFullWhatsAppBillMessage
  return build(await withLines(bill), { link: billLink(bill.sale_number, getAPIConfig().baseURL) })
}
