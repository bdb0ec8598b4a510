/*
 * Reads the settings of a USB label printer and turns the replies into labelled fields plus the
 * raw text. It first sends three questions in one exchange: identity, a JSON query for the
 * settings, and the full configuration. If the JSON answer tells nothing useful, each setting is
 * asked for singly, and those answers join the same map before the fields are built. Faults come
 * back as a result with a message.
 */
import { findDevice } from '../../dispatch/transports/usb'
import { exchangeUsbText, type UsbReplies } from '../../dispatch/transports/usbExchange'
import type { UsbDevice } from '../../dispatch/transports/webUsb'
import type { LabelPrinter } from '../../printers/chosenLabelPrinter'
import { messageOf } from '../jobs/showLabelToast'
import {
  buildPrinterSettingFields,
  cleanPrinterReply,
  collectJsonSettings,
  PRINTER_SETTING_LABELS,
  type PrinterSettingField,
  readGetvarReply,
} from './printerReplies'

/**
 * `partial` means that a read timed out, so the fields may be incomplete even though the reading
 * counts as a success.
 */
export type PrinterSettingsReadResult =
  | { success: false; message: string }
  | { success: true; fields: PrinterSettingField[]; raw: string; partial: boolean }

/**
 * The order matters: single replies are matched to these names by position.
 */
const NAMES = [...PRINTER_SETTING_LABELS.keys()]
/**
 * An empty object followed by one that maps every name to null, the null standing for a value to
 * be filled in.
 */
const PRINTER_SETTINGS_QUERY = `{}${JSON.stringify(Object.fromEntries(NAMES.map(name => [name, null])))}`
/** A printer that names none of these has not understood the query. */
const TELLING = ['print.tone', 'ezpl.print_width', 'zpl.print_width']

const failed = (message: string) => ({ success: false, message }) as const

/** Asks a USB printer how it is set. Never throws. */
export async function readPrinterSettings(printer: LabelPrinter | null): Promise<PrinterSettingsReadResult> {
  if (!printer) return failed('Select a barcode printer in Printer Settings first.')
  if (printer.transport !== 'usb') {
    return failed(
      'This printer connection does not return replies. Use a USB printer for readback or print a ZPL configuration label.',
    )
  }
  try {
    const device = await findDevice(printer.usbId, { isAsked: true, role: 'barcode' })
    // findDevice gives either a device or a result with `success` in it. The await keeps a
    // rejection of ask inside this try; returning the bare promise would let it escape the catch.
    return 'success' in device ? failed('Barcode printer is not connected.') : await ask(device)
  } catch (error) {
    return failed(messageOf(error, 'Could not read the printer.'))
  }
}

async function ask(device: UsbDevice): Promise<PrinterSettingsReadResult> {
  const questions = ['~HI', PRINTER_SETTINGS_QUERY, '^XA^HH^XZ']
  let { replies, timedOut } = await exchangeUsbText(device, questions, { perReadMs: 700, maxReadMs: 3_500 })
  const [identity = '', answer = '', configuration = ''] = replies.map(reply => cleanPrinterReply(reply))
  const settings = collectJsonSettings(answer)

  // Asking singly is skipped after a timeout, since a printer that has stopped answering would
  // only make the user wait through fifteen more questions.
  if (!timedOut && !TELLING.some(name => settings.has(name))) {
    // A failure in this second round counts as no replies, so what the first round brought is not
    // lost.
    const singly = await exchangeUsbText(
      device,
      NAMES.map(name => `! U1 getvar "${name}"`),
      { perReadMs: 500, maxReadMs: 1_500 },
    ).catch((): UsbReplies => ({ replies: [], timedOut: false }))
    timedOut = singly.timedOut
    for (const [index, name] of NAMES.entries()) {
      const value = readGetvarReply(singly.replies[index])
      if (value) settings.set(name, value)
    }
  }

  const fields = buildPrinterSettingFields(identity, settings, configuration)
  const raw = Object.entries({
    Identity: identity,
    'Settings reply': answer,
    'Full configuration': configuration,
  })
    .flatMap(([title, text]) => (text ? `${title}\n${text}` : []))
    .join('\n\n')
  // Raw text alone is enough for success, so that a reply from which no field could be read can
  // still be shown.
  if (fields.length > 0 || raw) return { success: true, fields, raw, partial: timedOut }
  return failed(
    timedOut
      ? 'No USB reply from the printer. The read timed out; check that it supports ZPL status replies over this USB connection, then reconnect and try again.'
      : 'The printer did not send any settings back.',
  )
}
