/*
 * Shows how many rows a business or a branch holds and deletes them once its name has been typed
 * and a dialog confirmed. The count is read as soon as the block is shown, and the name field and
 * button appear only when it has arrived. The deletion then runs as a task that includes the
 * owner's `onDeleted`, so the owner's reloading and closing are part of the same wait. Count and
 * deletion share one path, which keeps them on the same target.
 */
import { type ReactNode, useState } from 'react'
import type { DeletePreview, HardDeleteResult } from '../../../common/console/tenants'
import { useReading } from '../../foundation/reading/useReading'
import { Button } from '../../ui/controls/Button'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { formatWholeNumber } from '../console/format'
import { askPatiently, dataOf, messageOf } from './askPatiently'
import { RowCountTable } from './RowCountTable'
import { TENANTS } from './useTenantLists'

/**
 * Keyed by scope. `path` is the URL segment and the rest is shown to the user, so a new scope
 * needs an entry here before `target` can name it.
 */
const WORDS = {
  business: {
    path: 'businesses',
    counting: 'Counting business records…',
    total: 'total rows for this business (all branches)',
    prompt: 'Type the exact business name to delete everything:',
    placeholder: 'Exact business name',
    action: 'Permanently delete business',
  },
  branch: {
    path: 'branches',
    counting: 'Counting branch records…',
    total: 'total rows for this branch',
    prompt: 'Type the exact branch name to delete:',
    placeholder: 'Exact branch name',
    action: 'Permanently delete branch',
  },
}

interface Props {
  /**
   * `name` must arrive trimmed, because the typed text is trimmed before the two are compared.
   */
  target: { scope: keyof typeof WORDS; id: number; name: string }
  zeros: { showsZeros: boolean; setShowsZeros: (shows: boolean) => void }
  /** The result of a deletion is in sight: no other is offered before it was read. */
  isHeld?: boolean
  /**
   * Awaited inside the deletion task, which ends only when this promise settles.
   */
  onDeleted: (result: HardDeleteResult) => Promise<void>
  /** Its heading. */
  children: ReactNode
}

/** Counts what would go, and only then offers the deletion. A count is never shown beside another target. */
export function WipeBlock({ target, zeros, isHeld, onDeleted, children }: Props) {
  const words = WORDS[target.scope]
  // Also the key of the reading, so another target means another count. Branch 12 gives
  // `branches/12` below TENANTS, to which `/delete-preview` and `/hard-delete` are added.
  const path = `${TENANTS}/${words.path}/${target.id}`
  const [typed, setTyped] = useState('')
  const deletion = useTask()
  const { data: preview, error } = useReading<DeletePreview>(path, {
    // The count can be aborted through `signal`. The deletion below passes none, so leaving the
    // block does not abort it.
    read: signal =>
      askPatiently<DeletePreview>(`${path}/delete-preview`, { signal })
        .then(answer => ({ data: dataOf(answer) }))
        .catch(error => ({ error: messageOf(error, 'Preview failed') })),
    follow: () => () => {},
  })
  // Undefined until the count arrives. A business's only branch cannot be wiped alone: the field
  // and the button are disabled and the message points to the business wipe.
  const isBlocked = preview?.only_branch_of_business

  // Reached only through a button that needs a non-empty name and an exact, case-sensitive match
  // after trimming: for `Main`, the input ` Main ` passes and `main` does not.
  async function hardDeleteSelected() {
    const isSure = await confirmDialog({
      title: `PERMANENTLY delete this ${target.scope} and ALL related database rows?`,
      text: (
        <div className="grid gap-2 [overflow-wrap:anywhere]">
          <p>{`"${target.name}" (id ${target.id})`}</p>
          <p>Records to remove: {preview?.total ?? '?'}</p>
          <p>This cannot be undone.</p>
        </div>
      ),
      confirm: 'Delete',
      danger: true,
    })
    if (!isSure) return
    await deletion.run(async () => {
      // Equals `target.name` here, and gives the server the name that was typed along with the id
      // in the path.
      const body = { confirm_name: typed.trim() }
      // The unwrapping comes first, so `onDeleted` runs only for a successful answer; a failed one
      // throws inside the task.
      await onDeleted(dataOf(await askPatiently<HardDeleteResult>(`${path}/hard-delete`, { body })))
    }, 'Delete failed')
  }

  // A branch shows its heading at once, which keeps `Clear branch` within reach while the count is
  // loading or has failed. A business has its own heading in the pane above, so its text waits for
  // the count. Tables with 0 rows are listed only while the switch is on.
  return (
    <div className="grid grid-cols-1 gap-3 border-t border-line pt-4">
      {(preview || target.scope === 'branch') && children}
      <Message isFault>{error}</Message>
      {!preview && !error && (
        <p role="status" className="text-muted">
          {words.counting}
        </p>
      )}
      {preview && (
        <>
          <Message isFault>
            {isBlocked &&
              'This is the only branch of the business. Press “Clear branch” to wipe the whole business instead (branch-only wipe is blocked).'}
          </Message>
          <p>
            <strong className="tabular-nums">{formatWholeNumber(preview.total)}</strong> {words.total}
          </p>
          <ToggleRow
            as="switch"
            label="Show zero-count tables"
            checked={zeros.showsZeros}
            onChange={zeros.setShowsZeros}
          />
          <RowCountTable
            title="Records"
            counts={Object.entries(preview.tables ?? {}).filter(([, count]) => count > 0 || zeros.showsZeros)}
          />
        </>
      )}
      {preview && !isHeld && (
        <>
          <TextField
            label={
              <>
                {words.prompt}{' '}
                <strong className="whitespace-pre-wrap [overflow-wrap:anywhere]">{target.name}</strong>
              </>
            }
            placeholder={words.placeholder}
            autoComplete="off"
            disabled={deletion.isBusy || isBlocked}
            value={typed}
            onChange={setTyped}
          />
          <Message isFault>{deletion.fault}</Message>
          <Button
            variant="danger"
            className="justify-self-start"
            busy={deletion.isBusy}
            disabled={isBlocked || !target.name || typed.trim() !== target.name}
            onClick={hardDeleteSelected}
          >
            {deletion.isBusy ? 'Deleting…' : words.action}
          </Button>
        </>
      )}
    </div>
  )
}
