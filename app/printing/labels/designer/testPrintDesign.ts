/*
 * Prints one page of sample labels from the design in memory, without saving it. The design is
 * checked first, then the printer is found, the labels are rendered and the job is sent; each step
 * relies on those before it. An expected obstacle is thrown as a `Refusal`, and the single catch
 * turns that or an unexpected error into a message, so callers need no error handling.
 */
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { Refusal } from '../../../../common/refusal'
import { getBusinessNameForLabels } from '../../../data/stickers/businessName'
import { sendLabel } from '../../dispatch/sendLabel'
import { chosenLabelPrinter } from '../../printers/chosenLabelPrinter'
import { getPrintableSlots } from '../engine/layout/cellGrid'
import { renderTestLabels } from '../engine/renderLabels'
import { previewTextsOf } from './model/previewText'
import { exceedsPage, requireCellSize } from './model/sheet'
import { tell, tellFault } from './tell'

const BEYOND_PAGE = 'Cells extend beyond the page. Increase Page W / Page H or use Fit page to cells.'

/** One page of samples of the design as it stands, saved or not. Says itself how it went. */
export async function testPrintDesign(design: BarcodeTemplateV2): Promise<void> {
  try {
    requireCellSize(design)
    // Called for its refusal alone, when no cell is selected; the result is not needed here.
    getPrintableSlots(design)
    if (exceedsPage(design)) throw new Refusal(BEYOND_PAGE)
    const printer = await chosenLabelPrinter()
    if (!printer) throw new Refusal('Set barcode printer in Printer Settings first.')
    const job = await renderTestLabels(design, await getBusinessNameForLabels(), previewTextsOf(design))
    // The two outputs are joined because a job may fill just one of them, depending on the
    // protocol.
    if (!(job.zpl + job.escpos).trim())
      throw new Refusal('Could not generate test label. Add at least one enabled element.')
    tell('Sending test label…')
    const sent = await sendLabel(job, { printer })
    // Without a message from the printer side the empty text makes `tellFault` fall back to "Test
    // print failed".
    if (!sent.success) throw new Refusal(sent.message ?? '')
    tell('Test label sent — check your printer')
  } catch (error) {
    // A refusal is an answer to the user and is not logged; anything else is.
    if (!(error instanceof Refusal)) console.error('[BarcodeSettingsV2] test print:', error)
    tellFault(error, 'Test print failed')
  }
}
