import { NETWORK_PRINT_PATH } from '../../../../common/printers/networkPrinter'
import { isServerId } from '../../../../common/records/ids'
import { callServer } from '../../../foundation/api'
import { pushOutbox } from '../../../sync/push/pushOutbox'
import { DRAWER_PULSE } from '../../receipts/escpos/commands'
import { NO_ANSWER, type PrintResult } from '../printResult'
import { toBase64 } from './byteText'
import type { PrinterOn, Transport } from './transport'

const FAILED = 'Network print failed'

/** The device lays the job out, so that the paper is the same on every road. */
async function send(printer_id: string, bytes: Uint8Array, cash_drawer = false): Promise<PrintResult> {
  // A printer that was added a moment ago is still on its way to the server.
  if (!isServerId(printer_id)) await pushOutbox()
  const body = { printer_id, cash_drawer, command: toBase64(bytes) }
  const answer = await callServer<PrintResult | null>(NETWORK_PRINT_PATH, { body, fallback: FAILED })
  if (answer.failure === 'timeout') return { success: false, message: NO_ANSWER }
  if (!answer.ok) return { success: false, message: answer.message }
  return { success: answer.data?.success === true, message: answer.data?.message || FAILED }
}

export const networkTransport = ({ id }: PrinterOn<'network'>): Transport => ({
  print: bytes => send(id, bytes),
  openDrawer: () => send(id, DRAWER_PULSE, true),
})
