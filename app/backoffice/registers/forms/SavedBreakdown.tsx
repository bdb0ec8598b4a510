/*
 * Shows the notes and coins saved with an earlier close as a reminder beside a new count, without
 * filling in any field.
 */
import { countTotalOf, getSessionNotesBreakdown } from '../../../../common/register/registerReport'
import type { RegisterSession } from '../../../data/registers/session'
import { amountRow, countRows, FigureRows, FigureSection } from '../FigureRows'

/** The notes and coins of the register's last close, if they were counted. */
export function SavedBreakdown({ register }: { register: RegisterSession }) {
  const count = getSessionNotesBreakdown(register, 'closing')
  const rows = countRows(count)
  // The total row is added further down, so the test looks at the counted rows alone; otherwise a
  // register without a count would show a bare total.
  if (rows.length === 0) return null
  return (
    <FigureSection title="Previously saved cash breakdown">
      <FigureRows
        rows={[...rows, amountRow('Saved breakdown total', countTotalOf(count), { rank: 'total' })]}
      />
      <p className="text-muted text-sm">
        This was saved with the previous close. Enter the actual cash you count now.
      </p>
    </FigureSection>
  )
}
