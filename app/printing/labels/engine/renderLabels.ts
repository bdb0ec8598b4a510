import { getPrintProtocol } from '../../../../common/labels/printProtocols'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { runInSlices } from '../../../storage/database/pacing'
import { valuesOf } from './elementValue'
import { getPageDots, requireOnePageLayout } from './layout/cellGrid'
import type { TextOf } from './layout/element'
import { LABEL_DOTS_PER_MM } from './layout/units'
import { writeTickets } from './output/escpos'
import { imageCells } from './output/imageCells'
import { renderCellZpl } from './output/zplFields'
import { writePages } from './output/zplPages'
import { prepareCell } from './paintCell'
import { requirePrintableDesigns } from './printableDesigns'
import { buildV2TestPrintEntries, templatesOf, type V2LabelQueueEntry } from './queue'

/** A job as `sendLabel` takes it. Of the two texts one is empty. */
interface RenderedLabels {
  protocol: string
  zpl: string
  escpos: string
  paper_width: number
}

/**
 * Turns stickers into what their printer understands, in the send mode of the first one's template, while the page
 * goes on answering. Throws a `Refusal` that says what to change. `shownText` fills the pictures of the image mode
 * in place of the labels' values.
 */
export async function renderLabels(
  entries: readonly V2LabelQueueEntry[],
  businessName: string,
  shownText?: TextOf,
): Promise<RenderedLabels> {
  const templates = templatesOf(entries)
  requirePrintableDesigns(templates)
  const { id: protocol, isZpl } = getPrintProtocol(templates[0])
  const paper_width = getPageDots(templates[0] ?? {}).width / LABEL_DOTS_PER_MM
  const job = { protocol, zpl: '', escpos: '', paper_width }
  if (isZpl) requireOnePageLayout(templates)

  const isImage = protocol === 'zpl_image'
  const textsOf = ({ label }: V2LabelQueueEntry) => valuesOf(label, businessName)
  const paintedOf = (entry: V2LabelQueueEntry) => (isImage && shownText) || textsOf(entry)
  // In every mode: the pieces of a text box are placed by their measured widths.
  await Promise.all(
    templates.map(template => {
      const own = entries.filter(entry => entry.template === template)
      return prepareCell(template, own.map(paintedOf), 'printer')
    }),
  )

  if (!isZpl) return { ...job, escpos: await runInSlices(writeTickets(entries, textsOf)) }
  const pictureOf = isImage ? imageCells(paintedOf) : undefined
  const pages = writePages(entries, isImage, (entry, origin) =>
    renderCellZpl(entry.template, textsOf(entry), origin, pictureOf?.(entry)),
  )
  return { ...job, zpl: await runInSlices(pages) }
}

/** One page of samples. The designer hands in the texts of its canvas, so that the paper shows what it shows. */
export async function renderTestLabels(
  template: BarcodeTemplateV2,
  businessName = 'My Company',
  shownText?: TextOf,
): Promise<RenderedLabels> {
  return renderLabels(buildV2TestPrintEntries(template), businessName, shownText)
}
