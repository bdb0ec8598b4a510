/*
 * Goes through the templates of one job before anything is rendered and throws at the first broken
 * rule: first the shared send mode, then for each template its page fit and its need of a ZPL
 * mode.
 */
import { getPrintProtocol } from '../../../../common/labels/printProtocols'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { Refusal } from '../../../../common/refusal'
import { validateTemplatePageFit } from './layout/cellGrid'

/** Refuses designs that cannot be printed as they are, or not in one job. */
export function requirePrintableDesigns(templates: readonly BarcodeTemplateV2[]): void {
  // An empty list gives a set of size 0 and passes.
  if (new Set(templates.map(getPrintProtocol)).size > 1) {
    throw new Refusal('Selected templates use different send modes. Print one mode at a time.')
  }
  for (const template of templates) {
    validateTemplatePageFit(template)
    // A 0, false or unset field asks for no grid.
    const hasGrid = template.columns_per_page || template.print_cells || template.cell_border_enabled
    if (hasGrid && !getPrintProtocol(template).isZpl) {
      throw new Refusal(
        'Page grids, cell borders and selected cells require a ZPL print mode. Select ZPL image in template Setup.',
      )
    }
  }
}
