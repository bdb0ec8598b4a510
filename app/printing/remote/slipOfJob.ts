import type { PaperWidth } from '../../../common/receipt/paper'
import type { ReceiptSettings } from '../../../common/receipt/receiptSettings'
import type { XReportPayload } from '../../../common/register/registerReport'
import { toBytes } from '../receipts/escpos/commands'
import { exchangeTokenSlip } from '../slips/exchangeTokenSlip'
import { type SalarySlipData, salarySlip } from '../slips/salarySlip'
import { type Slip, slipBytes } from '../slips/slip'
import { xReportSlip } from '../slips/xReportSlip'
import { decodeRelayCommands, type PrintData } from './printJob'
import type { ReceivedJob } from './receiveJobs'

/** The bytes of a slip: the sender's own where he has sent them, else made here from his data. Null with neither. */
export function slipOfJob(
  { action, print_data: data }: ReceivedJob,
  settings: ReceiptSettings,
  paper: PaperWidth,
): Uint8Array | null {
  if (action === 'print_report') return toBytes(String(data.content || data.escpos || data.text || ''))
  const commands = decodeRelayCommands(data.commands)
  if (commands) return commands
  const slip = slipOf(action, data)
  return slip && slipBytes(slip, settings, paper)
}

// The casts name what the senders of these slips put in; anything else fails in the slip, and the sender is told.
function slipOf(action: string, data: PrintData): Slip | null {
  if (action === 'print_salary_slip' && data.slipData) return salarySlip(data.slipData as SalarySlipData)
  if (action === 'print_xreport' && data.reportData) return xReportSlip(data.reportData as XReportPayload)
  if (action !== 'print_exchange_token' || !data.tokenId) return null
  return exchangeTokenSlip({
    token_id: String(data.tokenId),
    token_number: String(data.tokenNumber ?? ''),
    original_bill_number: String(data.originalBillNumber ?? ''),
    products: Array.isArray(data.products) ? data.products : [],
    amount: Number(data.totalDiscount) || 0,
  })
}
