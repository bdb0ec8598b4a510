/*
 * Holds the entry of one open dialog in a reducer and wraps it with faults, busy state, field
 * bindings and submit. The opening values are built once from the surroundings, what the device
 * remembers and, for a plain new transaction, the draft. Every later change passes through the
 * reducer, and an effect then hands the old and new entry to the remembered settings. Whether
 * anything changed is told by comparing the entry's identity with the opened one.
 */
import { useEffect, useReducer, useRef, useState } from 'react'
import { newLocalId } from '../../../../common/records/ids'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { useTask } from '../../../ui/form/useTask'
import { useUnsavedWork } from '../../../ui/layers/unsavedWork'
import type { Values } from './entry/entry'
import { type Fault, type FaultPlace, findFault } from './entry/findFault'
import { type Opening, openEntry, withDraft } from './entry/openEntry'
import { type Action, reduceEntry } from './entry/reduceEntry'
import { rememberedFor } from './remembered'
import { photosToStore, saveEntry, type Workplace } from './saveEntry'

const NOT_UPLOADED =
  'The images could not be uploaded. Try again with a connection, or remove them and add them later.'

export type EntryForm = ReturnType<typeof useEntry>

/** The entry as a form: what every part of the dialog reads and acts on. */
export function useEntry(around: Workplace, given: Pick<Opening, 'initialAmount' | 'photoCount'>) {
  const { hasDraft } = around
  const [remembered] = useState(() => rememberedFor(around.shop, hasDraft))
  const [opened] = useState(() => {
    const usual = { division: remembered.division(), lastAccounts: remembered.lastAccounts() }
    const fresh = openEntry(around, { today: formatBusinessDateYmd(), ...usual, ...given })
    return fresh.mode === 'general' && !given.initialAmount
      ? withDraft(fresh, remembered.draft(), around)
      : fresh
  })
  // Made once for each opening, so a second submit after a failure carries the same id as the
  // first.
  const [formId] = useState(newLocalId)
  const [entry, dispatch] = useReducer(reduceEntry, opened)
  const [fault, setFault] = useState<Fault | null>(null)
  const task = useTask()
  // The draft of a new transaction has no photos.
  const isKept = entry.mode === 'general' && hasDraft && entry.photos.length === 0 && !entry.scan
  // Work counts as unsaved only if it differs from the opened entry and the draft does not hold
  // all of it. Adding a photo or a scan therefore turns the guard on even for a draft.
  const letGo = useUnsavedWork(entry !== opened && !isKept && entry)

  // The entry last passed to note. Starting from the opened one means that merely opening the
  // dialog writes nothing.
  const noted = useRef(opened)
  useEffect(() => {
    if (entry !== noted.current) remembered.note(noted.current, entry)
    noted.current = entry
  }, [entry, remembered])

  // Any edit clears both the form's fault and the task's, so a message does not outlive the state
  // it was about. The plain dispatch leaves them standing.
  function act(action: Action) {
    setFault(null)
    task.setFault('')
    dispatch(action)
  }
  const faultAt = (place: FaultPlace) => (fault?.at === place ? fault.message : undefined)

  return {
    entry,
    around,
    act,
    dispatch,
    faultAt,
    run: task.run,
    fault: task.fault,
    isBusy: task.isBusy,
    isChanged: entry !== opened,
    field: <Name extends keyof Values>(name: Name) => ({
      value: entry.values[name],
      onChange: (value: Values[Name]) => act({ do: 'enter', values: { [name]: value } }),
      fault: faultAt(name),
    }),
    // Faults are looked for first, and nothing is uploaded or saved while there is one. The flag
    // is set after saveEntry has finished, so a failed upload or a thrown error leaves it false:
    // the dialog's work stays guarded and the draft is kept.
    async submit(): Promise<boolean> {
      const found = findFault(entry, around)
      setFault(found)
      if (found) return false
      const failure = around.edited ? 'Failed to save transaction' : 'Failed to create transaction'
      let isSaved = false
      await task.run(async () => {
        const photos = await photosToStore(entry)
        if (!photos) return setFault({ at: 'photos', message: NOT_UPLOADED })
        await saveEntry({ ...entry, photos }, around, formId)
        isSaved = true
      }, failure)
      if (isSaved) letGo()
      if (isSaved && entry.mode === 'general') remembered.dropDraft()
      return isSaved
    },
  }
}
