/*
 * Offers a button that asks the server to add the columns it lacks for label templates. The check
 * runs once when the button mounts, and the button stays hidden unless the answer says they are
 * missing.
 */
import { useEffect, useState } from 'react'
import { callServer, readSessionToken } from '../../../../foundation/api'
import { Button } from '../../../../ui/controls/Button'
import { useTask } from '../../../../ui/form/useTask'
import { tell } from '../../jobs/tell'

/** Only a server that says so lacks any. */
async function areColumnsMissing(): Promise<boolean> {
  // Without a session, or when reading it fails, nothing is asked and the button stays hidden.
  if (!(await readSessionToken().catch(() => null))) return false
  const answer = await callServer<{ columns_exist?: boolean } | null>('/api/v1/barcode/check-columns', {
    fallback: 'Check failed',
  })
  if (!answer.ok) console.warn('[DatabaseMigration] Check error:', answer.message)
  // A failed check counts as "not missing". A successful answer without the flag counts as
  // missing.
  return answer.ok && !answer.data?.columns_exist
}

/** Null when they were added, else why not. */
async function addBarcodeColumns(): Promise<string | null> {
  if (!(await readSessionToken().catch(() => null))) return 'User not authenticated'
  const answer = await callServer('/api/v1/barcode/add-columns', { body: {}, fallback: 'Migration failed' })
  if (!answer.ok) console.error('[DatabaseMigration] Error:', answer.message)
  return answer.ok ? null : answer.message
}

/** Shows only while the server cannot keep every field of a template. */
export function AddColumnsButton() {
  const [isNeeded, setNeeded] = useState(false)
  const { isBusy, run } = useTask()
  useEffect(() => void areColumnsMissing().then(setNeeded), [])

  async function add() {
    // After a fault the button stays, so the user can try again.
    const fault = await addBarcodeColumns()
    if (fault) return tell(fault, 'error')
    setNeeded(false)
    tell('Database columns added successfully', 'success')
  }

  return (
    isNeeded && (
      <Button variant="quiet" busy={isBusy} onClick={() => run(add)}>
        {isBusy ? 'Adding Columns...' : 'Add Database Columns'}
      </Button>
    )
  )
}
