import type { PaperWidth } from '../../../common/receipt/paper'
import { normalizeReceiptSettings, type ReceiptSettings } from '../../../common/receipt/receiptSettings'
import { firstText } from '../../../common/text/cleanText'
import { authService } from '../../auth/authService'
import { localBusinesses } from '../../auth/businessList'
import { loadScripts, PAGE_SCRIPTS } from '../../documents/scriptFonts'
import { holdUpdatesDuring } from '../../foundation/saleInProgress'
import { isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import type { PrintResult } from '../dispatch/printResult'
import { printPage } from '../dispatch/transports/printDialog'
import type { PrintOptions } from '../dispatch/transports/transport'
import { transportTo } from '../dispatch/transports/transportTo'
import { chosenReceiptPrinter, whyNoPrinter } from '../printers/chosenReceiptPrinter'
import { CENTRE, INITIALISE, joinBytes, toBytes } from '../receipts/escpos/commands'
import { logoCommand } from '../receipts/escpos/logo'
import { getBusinessReceiptSettings } from '../receipts/template/businessReceiptSettings'
import { encodeRelayCommands, type PrintAction, type PrintData } from '../remote/printJob'
import { sendRemotePrint } from '../remote/sendRemotePrint'

/** A short print beside the receipt: in the printer's own letters, and as a page for the print dialog. */
export interface Slip {
  text(paper: PaperWidth, settings?: ReceiptSettings): string
  page(paper: PaperWidth, settings?: ReceiptSettings): string
  isSlow?: PrintOptions['isSlow']
}

export const feed = (lines: number) => `\x1bd${String.fromCharCode(lines)}`

/** `body` is HTML. The printer's driver leaves a margin of its own on each side. */
export const slipPage = (title: string, paper: PaperWidth, body: string) => `<!doctype html>
<html><head><meta charset="utf-8"><title>${title}</title><style>
@page { size: ${paper}mm auto; margin: 0 }
body { margin: 2mm auto; width: ${paper - 10}mm; color: #000; font: 9px/1.3 ${PAGE_SCRIPTS}, "Courier New", monospace; text-align: center }
pre { font: inherit; text-align: left; white-space: pre-wrap }
svg { margin: 3mm auto }
</style></head><body>${body}</body></html>`

export function slipBytes(slip: Slip, settings: ReceiptSettings, paper: PaperWidth): Uint8Array {
  const logo = logoCommand(settings, paper)
  const head = logo ? [toBytes(CENTRE + feed(1)), logo, toBytes(feed(1))] : []
  return joinBytes([toBytes(INITIALISE), ...head, toBytes(slip.text(paper, settings))])
}

/** How a slip travels to another device, where it is more than the finished `commands`. */
type AsRemoteJob = (commands: string, paper: PaperWidth) => [PrintAction, PrintData]

export interface SlipOptions {
  /** Somebody pressed "Print": where no printer was chosen, the print dialog opens, as for receipts. */
  isPressed?: boolean
}

/** Prints on the receipt printer, whatever road leads to it. Never throws. */
export const sendSlip = (slip: Slip, options: SlipOptions, asRemoteJob?: AsRemoteJob) =>
  holdUpdatesDuring(send(slip, options, asRemoteJob))

/** As on receipts, a shop that never changed them has its name all the same. */
async function readSettings(): Promise<ReceiptSettings> {
  const [template, user, businesses] = await Promise.all([
    getBusinessReceiptSettings({ preferCache: true }),
    authService.getUser(),
    localBusinesses().catch(() => []),
  ])
  const settings = normalizeReceiptSettings(template)
  const business = businesses.find(({ id }) => id === user?.business_id)
  return { ...settings, business_name: settings.business_name || firstText(business?.business_name) }
}

async function send(slip: Slip, { isPressed }: SlipOptions, asRemoteJob?: AsRemoteJob): Promise<PrintResult> {
  try {
    const [printer, settings] = await Promise.all([chosenReceiptPrinter(), readSettings(), loadScripts()])
    if (!printer && !isPressed && !isWindowsDeviceApp()) return { success: false, message: whyNoPrinter() }
    const paper = settings.paper_width ?? printer?.paperWidth ?? 80
    if (printer?.transport === 'remote' && asRemoteJob) {
      const commands = encodeRelayCommands(slipBytes(slip, settings, paper))
      return await sendRemotePrint(printer.userId, ...asRemoteJob(commands, paper))
    }
    const transport = printer && transportTo(printer)
    if (transport)
      return await transport.print(slipBytes(slip, settings, paper), { isAsked: true, isSlow: slip.isSlow })
    return await printPage(slip.page(paper, settings), { paperWidth: paper })
  } catch (error) {
    console.error('[Print] The slip was not printed:', error)
    return {
      success: false,
      message: (error instanceof Error && error.message) || 'Could not print the slip.',
    }
  }
}
