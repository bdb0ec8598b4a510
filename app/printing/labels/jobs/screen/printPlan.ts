/*
 * Checks whether several designs can share a page and returns the objections as ready messages; an
 * empty list means none was found. Each check reduces a design to a text and counts the distinct
 * texts.
 */
import { getPrintProtocol } from '../../../../../common/labels/printProtocols'
import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { getTemplateCellLayout } from '../../engine/layout/cellGrid'

const SIZES = [
  ...(['page_width', 'page_height', 'cell_width', 'cell_height', 'cells_per_page'] as const),
  ...(['columns_per_page', 'row_gap', 'page_top_margin', 'page_left_margin', 'cell_gap'] as const),
]

/**
 * Joined to text so that slot lists compare by content: slots 0, 1 and 2 become "0,1,2". No slots
 * give an empty text, which the check for a missing cell relies on.
 */
const slotsOf = (template: BarcodeTemplateV2) => getTemplateCellLayout(template).slots.join()

/** What speaks against printing these designs side by side. */
export function findPlanWarnings(templates: readonly BarcodeTemplateV2[], labels: number): string[] {
  // With one design or none there is at most one distinct text, so nothing can differ.
  const differIn = (of: (template: BarcodeTemplateV2) => string) => new Set(templates.map(of)).size > 1
  // Sizes are compared as numbers, so 50 and "50" agree, and a missing size counts as 0.
  const warnings = [
    differIn(template => SIZES.map(size => Number(template[size]) || 0).join()) &&
      'These designs have different page or cell sizes. Choose designs with matching sizes to print them together on one row.',
    templates[0] && !slotsOf(templates[0]) && 'Select at least one cell in template Setup.',
    differIn(slotsOf) && 'Choose designs with matching print cell selections.',
    differIn(template => getPrintProtocol(template).id) &&
      'These designs use different print modes. Select designs with the same print mode.',
    labels === 0 && 'No printable labels are selected. Check item codes and sticker counts.',
  ]
  // Checks that found nothing leave false or undefined behind, which are dropped here.
  return warnings.filter(warning => typeof warning === 'string')
}
