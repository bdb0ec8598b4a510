/*
 * Builds the ZPL commands for a label printer, sends them, and keeps speed and darkness as
 * defaults for this device. Commands pass through one sender that shows a failure itself and
 * returns a boolean, so callers stop on false without a second message. Defaults are stored only
 * after a successful send, so a failed one leaves them untouched. Resolving the values to show and
 * clearing the defaults send nothing.
 */
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { twoDigits } from '../../dispatch/labels/rewriteZpl'
import { sendLabel } from '../../dispatch/sendLabel'
import type { LabelPrinter } from '../../printers/chosenLabelPrinter'
import {
  getBarcodePrintDefaults,
  getBarcodePrinterMaxSpeed,
  isWindowsPrinter,
  setBarcodePrintDefaults,
} from '../../printers/labelPrinterProfile'
import { messageOf, showLabelToast } from '../jobs/showLabelToast'

// Each of these tells how it went. A printer confirms nothing, so none says more than that the command was sent.

interface CommandValues {
  speed: number
  darkness: number
}

/** What is saved for the printer, else what the design says. */
export function resolveCommandValues(printer: LabelPrinter, template?: BarcodeTemplateV2): CommandValues {
  const saved = getBarcodePrintDefaults(printer)
  // A missing speed may safely turn into NaN or, from null, into 0: both fall below the checks
  // that follow and end as 2.
  const speed = Number(saved.speed ?? template?.speed)
  // Number(null) is 0, which is a valid darkness, so a value missing in both places is turned into
  // NaN on purpose and ends as 15.
  const darkness = Number(saved.darkness ?? template?.darkness ?? Number.NaN)
  // Too high a speed is capped, but other bad values are replaced: with a limit of 5, speed 8
  // gives 5 and 2.5 gives 2, while darkness 31 gives 15 and not 30.
  return {
    speed: Number.isInteger(speed) && speed >= 2 ? Math.min(speed, getBarcodePrinterMaxSpeed(printer)) : 2,
    darkness: Number.isInteger(darkness) && darkness >= 0 && darkness <= 30 ? darkness : 15,
  }
}

/**
 * The sender's own message wins over `failure`, which is the text for when it has none.
 */
async function send(zpl: string, failure: string, printer?: LabelPrinter): Promise<boolean> {
  const { success, message } = await sendLabel({ zpl, printerCommand: true }, { printer })
  if (!success) showLabelToast(message || failure, 'error')
  return success
}

interface PlainCommand {
  zpl: string
  question?: string
  done: string
  failure: string
}

export const CALIBRATE = '~JC'

/**
 * The keys are the names that sendPrinterCommand accepts. An entry with a question waits for the
 * user's consent before anything is sent.
 */
const PLAIN_COMMANDS = {
  configuration: {
    zpl: '~WC',
    done: 'Configuration label command sent',
    failure: 'Could not send configuration label command',
  },
  calibrate: { zpl: CALIBRATE, done: 'Calibration command sent', failure: 'Calibration failed' },
  reset: {
    zpl: '~JR',
    question: 'Send ZPL reset command to printer now?',
    done: 'Reset command sent',
    failure: 'Reset command failed',
  },
  'factory-reset': {
    zpl: '^XA^JUF^XZ',
    question: 'Factory reset will restore printer defaults. Continue?',
    done: 'Factory reset command sent',
    failure: 'Factory reset failed',
  },
}

/** Without a printer, to the device's chosen one. */
export async function sendPrinterCommand(
  name: keyof typeof PLAIN_COMMANDS,
  printer?: LabelPrinter,
): Promise<void> {
  // The wider type lets `question` be read from entries that have none.
  const { zpl, question, done, failure }: PlainCommand = PLAIN_COMMANDS[name]
  // The confirming button says "Reset" for whichever entry asks, so a question about something
  // else would need its own wording here.
  if (question && !(await confirmDialog({ title: question, confirm: 'Reset', danger: true }))) return
  if (await send(zpl, failure, printer)) showLabelToast(done, 'success')
}

/** A Windows driver sets both anew with every job, so there the value is also kept for the labels to come. */
export async function setPrinterValue(
  printer: LabelPrinter,
  name: keyof CommandValues,
  value: number,
): Promise<void> {
  const isWindows = isWindowsPrinter(printer)
  // Speed 4 gives ^XA^PR4^XZ. ZPL's ~SD takes a two-digit figure, and ^MD is an adjustment
  // relative to it, so the ^MD0 added for Windows keeps the darkness from being shifted.
  const [zpl, failure, done] =
    name === 'speed'
      ? [`^XA^PR${value}^XZ`, 'Could not send speed command', `Speed command sent: ${value} IPS.`]
      : [
          `~SD${twoDigits(value)}${isWindows ? '\n^XA^MD0^XZ' : ''}`,
          'Could not send darkness command',
          `Darkness command sent: ${value}.`,
        ]
  if (!(await send(zpl, failure, printer))) return
  // For Windows, the saved defaults are spread before the one changed value, so setting the speed
  // keeps a saved darkness and the other way round. A false result means the command went out but
  // nothing was stored.
  if (!isWindows) showLabelToast(`${done} Print a configuration label to verify.`)
  else if (
    setBarcodePrintDefaults(printer, { ...getBarcodePrintDefaults(printer), enabled: true, [name]: value })
  ) {
    showLabelToast(
      'Command sent and saved for future Windows ZPL labels. Print a configuration label to verify.',
    )
  } else
    showLabelToast('Command sent, but this device could not save the setting for future labels.', 'error')
}

export async function saveCommandDefaults(
  printer: LabelPrinter,
  { speed, darkness }: CommandValues,
): Promise<void> {
  // One job carries both values, so they go out or fail together. Speed 4 and darkness 15 give
  // ~SD15, then ^XA^PR4^XZ on the next line, with ^MD0 before ^PR4 for Windows.
  const zpl = `~SD${twoDigits(darkness)}\n^XA${isWindowsPrinter(printer) ? '^MD0' : ''}^PR${speed}^XZ`
  if (!(await send(zpl, 'Could not send printer settings', printer))) return
  // Storing can fail by returning false or by throwing. Either way the printer already has the
  // commands, so the fault is only reported.
  try {
    if (setBarcodePrintDefaults(printer, { enabled: true, speed, darkness })) {
      showLabelToast(
        'Commands sent; these values will be used for all ZPL label designs on this device. Verify on a configuration label.',
      )
    } else showLabelToast('Commands sent, but this browser could not save defaults', 'error')
  } catch (error) {
    showLabelToast(messageOf(error, 'Could not save printer settings'), 'error')
  }
}

/**
 * The nulls matter as much as `enabled`: resolveCommandValues looks at the values alone, and only
 * null or undefined lets the design's own come through.
 */
export function clearCommandDefaults(printer: LabelPrinter): void {
  if (setBarcodePrintDefaults(printer, { enabled: false, speed: null, darkness: null })) {
    showLabelToast('Label designs will use their own speed and darkness again')
  } else showLabelToast('Could not clear saved defaults', 'error')
}
