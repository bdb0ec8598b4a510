/*
 * Holds the opened selection with its rows and loads them on request, showing a loading state
 * first and the result after it.
 */
import { useRef, useState } from 'react'
import type { SessionUser } from '../../../auth/types'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { type LoadedRows, loadRows, type Selection, VIEWER_LOAD_MORE_STEP } from './contents'

export interface OpenRows extends Partial<LoadedRows> {
  selection: Selection
  cap: number
  isLoading: boolean
}

/** The rows of what was chosen last. They stand still while somebody reads them: nothing follows the database. */
export function useRows(user: SessionUser, onFault: (fault: string) => void) {
  const [shown, setShown] = useState<OpenRows | null>(null)
  const lastAsked = useRef(0)

  async function open(selection: Selection | null, cap = VIEWER_LOAD_MORE_STEP) {
    // Each request takes a number, and closing does too. A slow answer to request 1 is dropped
    // once request 2 has begun.
    const asked = ++lastAsked.current
    onFault('')
    if (!selection) return setShown(null)
    const isMore = cap > VIEWER_LOAD_MORE_STEP
    // Former rows stay in sight only while more are loaded. At the default cap the view starts
    // empty.
    setShown(former => ({ ...(isMore && former), selection, cap, isLoading: true }))
    const loaded = await loadRows(selection, user, cap).catch(error => onFault(errorMessage(error)))
    if (asked === lastAsked.current) setShown({ ...loaded, selection, cap, isLoading: false })
  }

  return { shown, open }
}
