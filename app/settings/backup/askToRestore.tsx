/*
 * Asks whether a restore may replace this device's data, and resolves to the answer of the dialog.
 * Where unsent changes would go with it, they are listed in the question, so that the user decides
 * knowing the cost.
 */
import type { OutboxEntry } from '../../storage/database/schema'
import { titleOfChange } from '../../sync/status/WaitingChange'
import { confirmDialog } from '../../ui/layers/confirmDialog'

/**
 * Keeps the dialog short after a long time offline: of 11 changes, 8 are named and "and 3 more"
 * follows.
 */
const MOST_NAMED = 8

/** `lost` are the unsent changes that the file does not hold. */
export const askToRestore = (lost: readonly OutboxEntry[]) =>
  confirmDialog({
    title: 'Restore backup now?',
    text: (
      <div className="grid grid-cols-1 gap-3">
        <p>This will replace all current offline local data with the selected backup file.</p>
        {lost.length > 0 && <LostChanges lost={lost} />}
      </div>
    ),
    confirm: 'Restore',
    danger: true,
  })

function LostChanges({ lost }: { lost: readonly OutboxEntry[] }) {
  // Ends in "has" or "have", because the sentence goes on below with "not reached the server".
  const what =
    lost.length === 1 ? '1 change on this device has' : `${lost.length} changes on this device have`
  return (
    <>
      <p className="font-semibold text-bad">{what} not reached the server, and would be lost for good:</p>
      <ul className="list-disc pl-5 wrap-anywhere">
        {lost.slice(0, MOST_NAMED).map(entry => (
          <li key={entry.id}>{titleOfChange(entry)}</li>
        ))}
        {lost.length > MOST_NAMED && <li>and {lost.length - MOST_NAMED} more</li>}
      </ul>
      <p>To lose nothing, cancel and let this device sync first.</p>
    </>
  )
}
