/*
 * Carries out the two long jobs of the USB label screen: printing the selected stickers, and
 * calibrating and naming the printer. A print checks the device, stores pending counts, reads the
 * waiting stickers afresh, sends one ZPL job, records it as printed, and then tries to reach the
 * server. That order matters: a failed send records nothing, and a failed sync does not undo a
 * print. Both jobs talk to the user through messages and to their screen through RunScreen.
 */
import type { StickerTemplate } from '../../../../../common/labels/stickerTemplate'
import { Refusal } from '../../../../../common/refusal'
import { getCurrentUserContext } from '../../../../auth/scope'
import { getTemplatesLocal } from '../../../../data/labels/stickerTemplates'
import { printedBatchNumber } from '../../../../data/stickers/batchNumbers'
import { getBusinessNameForLabels } from '../../../../data/stickers/businessName'
import { getPendingBarcodeProducts, type LabelProduct } from '../../../../data/stickers/pendingStickers'
import { flushStickerCountWrites } from '../../../../data/stickers/stickerWrites'
import { withTimeLimit } from '../../../../storage/database/requests'
import { listOutbox } from '../../../../storage/outbox/outbox'
import { pushOutbox } from '../../../../sync/push/pushOutbox'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { sendLabel } from '../../../dispatch/sendLabel'
import { isUsbDeviceUsable } from '../../../dispatch/transports/usbExchange'
import { CALIBRATE } from '../../commands/printerCommands'
import { sanitizeZplLine } from '../../engine/formats'
import { oneRunAtATime } from '../../jobs/oneRunAtATime'
import { recordPrinted } from '../../jobs/printLabels'
import { messageOf, showLabelToast } from '../../jobs/showLabelToast'
import { tell } from '../../jobs/tell'
import { generateZplLocal } from '../stickerZpl'
import { toLabelPrinter, type UsbLink } from './usbLabelPrinter'

/** What a run needs of its screen. */
interface RunScreen {
  link: UsbLink
  /**
   * Given an empty link when the device cannot be used or a print is not taken. The screen then
   * reads Disconnected and its Print button is disabled until a device is linked again.
   */
  setLink: (link: UsbLink) => void
  /** What the run is busy with. */
  setStep: (step: string) => void
}

/** For a branch without templates. A roll of 50 × 25 mm has room for one cell: further ones would lie beside it. */
const BUILT_IN: Partial<StickerTemplate> = {
  ...{ page_width: 50, page_height: 25, cell_width: 46, cell_gap: 2, cells_per_page: 1 },
  ...{ page_left_margin: 2, page_top_margin: 2, darkness: 15, speed: 4 },
  ...{ product_name_y_position: 5, product_name_max_length: 30 },
  ...{ barcode_y_position: 10, barcode_height: 10, barcode_width: 2 },
  ...{ price_y_position: 20, price_font_size: 20 },
}

/**
 * The longest that a finished print waits for the push before its success is told without mention
 * of the server.
 */
const LONGEST_PUSH_MS = 8_000

/**
 * Is the whole refusal when no product can be printed, and ends the notice when only some were
 * skipped.
 */
const NOT_ENOUGH = 'Item code and sale price are required.'
/** Goods with any other label could not be sold by it, and nobody would print them a second one. */
const saysEnough = ({ item_code, barcode, selling_price }: LabelProduct) =>
  (item_code || barcode) !== '' && selling_price > 0

/** Prints with the branch's default template. Tells how it went, and answers whether it went well. */
export async function printSelectedStickers(
  selected: readonly LabelProduct[],
  screen: RunScreen,
): Promise<boolean> {
  const { device, printer } = screen.link
  if (!device || !(await isUsbDeviceUsable(device))) {
    screen.setLink({})
    tell(
      device
        ? 'Printer not accessible. Please reconnect.'
        : 'Printer not connected. Please connect printer first.',
      'error',
    )
    return false
  }
  try {
    screen.setStep('Generating labels...')
    // Counts typed just before must be stored first, because the products are read again from
    // storage below. Otherwise the labels could follow the old numbers.
    await flushStickerCountWrites()
    // Reading, sending and recording belong to one run, so that a second run does not read the
    // same stickers as still waiting while the first is printing them.
    const total = await oneRunAtATime(async () => {
      const shop = await getCurrentUserContext()
      const keys = new Set(selected.map(({ key }) => key))
      // The selection supplies only keys, and the counts and prices come from the fresh read. If 5
      // were selected, 1 is no longer waiting and 1 has no price, then 4 are waiting, 3 print and
      // 1 is skipped.
      const waiting = (await getPendingBarcodeProducts()).filter(({ key }) => keys.has(key))
      const products = waiting.filter(saysEnough)
      const skipped = waiting.length - products.length
      if (products.length === 0 && skipped > 0) throw new Refusal(NOT_ENOUGH)
      // The first template listed is used, and BUILT_IN only when the list is empty.
      const [template = BUILT_IN] = await getTemplatesLocal()
      const job = generateZplLocal(products, template, await getBusinessNameForLabels())
      screen.setStep('Printing...')
      const sent = await sendLabel(
        { zpl: job.zpl_data },
        { printer: toLabelPrinter(device, printer), isAsked: false },
      )
      // Thrown before anything is recorded, so the stickers stay in the waiting list. The catch
      // below turns it into the message and the answer false.
      if (!sent.success) {
        screen.setLink({})
        throw new Refusal('Print failed. Printer may have disconnected. Please reconnect and try again.')
      }
      // Only after the printer has taken the job, with the user context read before it was sent.
      await recordPrinted(job.product_counts, printedBatchNumber(new Date()), shop)
      if (skipped > 0) showLabelToast(`Skipped ${skipped} item(s). ${NOT_ENOUGH}`, 'error', 5_000)
      return job.total_stickers
    })
    if (navigator.onLine) screen.setStep('Syncing status changes to server...')
    // Decides only the wording. Offline, or with a push that failed, the run still answers true,
    // since the labels are out.
    const isSynced = navigator.onLine && (await reachesServer())
    tell(`Printed ${total} stickers ${isSynced ? 'and synced to server' : 'successfully'}`, 'success')
    return true
  } catch (error) {
    tell(`Failed: ${messageOf(error, 'Failed to generate ZPL data')}`, 'error', 5_000)
    return false
  }
}

/** A push ends without complaint also when it reached nobody: the outbox says what became of it. */
async function reachesServer(): Promise<boolean> {
  try {
    const { errors } = await withTimeLimit(pushOutbox(), LONGEST_PUSH_MS, 'The server is slow to answer.')
    // Both must hold: a push without errors, and no entry still pending in the outbox.
    return errors.length === 0 && (await listOutbox('pending', { strict: true })).length === 0
  } catch (error) {
    console.warn('Print successful but sync failed. Changes will sync automatically.', error)
    return false
  }
}

/**
 * A label with fixed text in ZPL: it prints these words as they stand and does not ask the printer
 * for its settings.
 */
const SETTINGS_LABEL = [
  ...['^XA', '^PON', '^CI28', '~SD15', '^MD15'],
  ...['^FO10,10^A0N,25,25^FDDarkness: 15^FS', '^FO10,45^A0N,25,25^FDSize: 50x25mm^FS', '^XZ'],
].join('\n')

/** A printer keeps 16 letters of its name, and takes what follows a comma for a description. */
const toPrinterName = (name: string) => sanitizeZplLine(name.replaceAll(',', ' ')).slice(0, 16).trim()

/**
 * Sends three commands one after another, each after a wait for the one before. Nothing is sent
 * until the user has agreed to the name shown in the question.
 */
export async function calibrateAndNamePrinter({ link, setLink, setStep }: RunScreen): Promise<void> {
  if (!link.device) return tell('USB printer not connected', 'error')
  // Cut before the question is put, so that the user sees the name as the printer will get it:
  // "Tea,Spice and More" becomes "Tea Spice and Mo".
  const name = toPrinterName(await getBusinessNameForLabels())
  const text = `This will: 1. Calibrate media, 2. Set printer name to "${name}". Continue?`
  if (!(await confirmDialog({ title: 'Calibrate the printer?', text, confirm: 'Continue' }))) return
  const options = { printer: toLabelPrinter(link.device, link.printer), isAsked: false }
  // A printer that is still feeding drops what it is sent.
  const steps = [
    ['Calibrating media...', CALIBRATE, 5_000],
    ['Setting printer name...', `^XA\n^KN${name}\n^XZ`, 1_000],
    ['Printing settings info...', SETTINGS_LABEL, 0],
  ] as const
  // The waits are 5 seconds after calibrating, 1 after naming and none after the last label. A
  // step that fails ends the run, but what earlier steps did to the printer remains.
  for (const [step, zpl, takesMs] of steps) {
    setStep(step)
    const { success, message } = await sendLabel({ zpl, printerCommand: true }, options)
    if (!success) return tell(`Calibration failed: ${message}`, 'error')
    await new Promise(resolve => setTimeout(resolve, takesMs))
  }
  // The link keeps its device and printer record, and the screen shows the new name as its status.
  setLink({ ...link, status: name })
  tell('Calibration complete!', 'success', 2_000)
}
