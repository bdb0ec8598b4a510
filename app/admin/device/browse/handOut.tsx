/*
 * Takes data out of the page: the loaded rows as a JSON file, the summary as text on the
 * clipboard.
 */
import { showToast } from '../../../foundation/events'
import { copyText } from '../../../ui/controls/copyText'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { saveJson } from '../saveJson'
import type { OpenRows } from './useRows'

/** All that are loaded, whatever the filter keeps. */
export async function exportRows({
  selection: { type, name },
  rows = [],
  total = 0,
}: OpenRows): Promise<void> {
  const title = `Export only the ${rows.length.toLocaleString()} row(s) currently loaded in this view (${total.toLocaleString()} in table)?`
  // Asks only when part of the table is missing, as with 3,500 of 9,000 rows.
  if (total > rows.length && !(await confirmDialog({ title, confirm: 'Export' }))) return
  // Each run of unusual characters becomes one underscore, so `a b/c` is saved as `a_b_c`.
  await saveJson(rows, `offline-${type}-${name.replace(/[^\w-]+/g, '_')}.json`)
}

export async function copySummary(summary: string): Promise<void> {
  // If copying fails, the dialog below shows the text to be selected by hand.
  if (await copyText(summary)) return showToast('Summary copied to clipboard.', { type: 'success' })
  const text = <pre className="select-all whitespace-pre-wrap text-sm">{summary}</pre>
  await confirmDialog({ title: 'Copy this text:', text, cancel: null })
}
