/*
 * Lists the page size, sticker size, grid, margins, gaps, darkness and speed of the first chosen
 * template, or a hint when none is chosen. It only displays: the grid comes from
 * getTemplateCellLayout, and lengths pass through mm.
 */
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { readNumber } from '../../../../common/text/numbers'
import { Facts } from '../../../ui/lists/Facts'
import { getTemplateCellLayout } from '../engine/layout/cellGrid'

/**
 * Only null counts as missing, so a length read as 0 shows as "0 mm". Margins and gaps fall back
 * to 0 before they get here, while page and sticker sizes can show "Not set".
 */
const mm = (length: unknown) => (readNumber(length) === null ? 'Not set' : `${readNumber(length)} mm`)

/** What the first chosen design tells the printer, to hold against what the printer says of itself. */
export function LabelPageSetup({
  templates,
  maxSpeed,
}: {
  templates: readonly BarcodeTemplateV2[]
  maxSpeed: number
}) {
  const [template] = templates
  if (!template) {
    return (
      <p className="text-sm text-muted">
        Select a saved template to see its page setup. Edit it in Barcode Design → Setup.
      </p>
    )
  }
  const { columns, rows } = getTemplateCellLayout(template)
  // With a design speed of 6 and a maxSpeed of 4 the note reads "(limited to 4 IPS for this
  // printer)". At equal speeds, or with the Infinity that the panel passes when no printer is
  // chosen, it stays empty.
  const limit = template.speed > maxSpeed ? ` (limited to ${maxSpeed} IPS for this printer)` : ''
  return (
    <>
      <p className="text-sm text-muted [overflow-wrap:anywhere]">
        {template.template_name || 'Selected template'}
        {templates.length > 1 && ` (first of ${templates.length} selected)`}
        {' · These values come from Barcode Design and are sent with the label.'}
      </p>
      <Facts
        facts={[
          ['Page', `${mm(template.page_width)} × ${mm(template.page_height)}`],
          ['Sticker', `${mm(template.cell_width)} × ${mm(template.cell_height)}`],
          ['Layout', `${columns} columns × ${rows} rows`],
          [
            'Left / top margin',
            `${mm(template.page_left_margin ?? 0)} / ${mm(template.page_top_margin ?? 0)}`,
          ],
          ['Column / row gap', `${mm(template.cell_gap ?? 0)} / ${mm(template.row_gap ?? 0)}`],
          [
            'Design darkness / speed',
            `${template.darkness ?? 'Not set'} / ${template.speed ?? 'Not set'} IPS${limit}`,
          ],
        ]}
      />
    </>
  )
}
