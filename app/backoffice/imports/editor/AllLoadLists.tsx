/*
 * Shows the load lists of several businesses as one screen, built around a shelf that holds a
 * workspace for each list and knows which is chosen. Files come from the catalog, or from this
 * device's storage when the catalog is unreachable and empty; they are handed to the shelf, and
 * its lists go on to the file screen. A draft in the chosen workspace belongs to the import form
 * wrapped around that screen, and clearing the draft ends the form. The catalog is asked again at
 * intervals, but not while a job runs or a form is open.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { CatalogFile } from '../../../../common/imports/catalog'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { Chip } from '../../../ui/controls/Chip'
import { Select } from '../../../ui/controls/Select'
import type { CatalogState } from '../page/useCatalog'
import { clearImportFiles, listImportWorkbooks, userKeyOf } from '../store/fileStore'
import { FileScreen } from './FileScreen'
import { refreshSharedFiles } from './files'
import { RowImport } from './RowImport'
import type { Importer } from './request'
import { createShelf } from './shelf'
import { tellOutcome } from './tellOutcome'
import type { Workspace } from './workspace'

/**
 * Twenty seconds, counted anew each time a job ends or a form closes.
 */
const LOOK_EVERY_MS = 20_000

interface AllLoadListsProps {
  user: Importer
  catalog: CatalogState
  destinationLabel: string
  onDone: () => void
}

/** The items of every load list within reach in one list, with the mapping, rates and progress of a chosen file. */
export function AllLoadLists({ user, catalog, destinationLabel, onDone }: AllLoadListsProps) {
  // Made once and kept while the component is mounted; a changed user prop does not make another
  // shelf.
  const [shelf] = useState(() => createShelf(user))
  const { lists, chosen, isReading } = useStore(shelf.store)
  const { busy, draft } = useStore(chosen.store)
  // Both conditions are needed: an unreachable catalog that still has files goes on being used,
  // and the device's own list steps in only when there is nothing else.
  const isCutOff = catalog.isUnreachable && catalog.files.length === 0
  const [stored, setStored] = useStoredFiles(user, isCutOff)
  const files = isCutOff ? stored : catalog.files
  // Taken out so that the effect below depends on the function alone, not on the whole catalog
  // object.
  const { reload } = catalog

  // The shelf's close is handed to React as it stands, so it has to work without being called on
  // the shelf.
  useEffect(() => {
    shelf.open()
    return shelf.close
  }, [shelf])
  // What take returns goes back to React as the effect's cleanup, so braces around this call would
  // lose it.
  useEffect(() => shelf.take(files), [shelf, files])
  useEffect(() => {
    // A reload in the middle of a job or a form could change the lists under it. The effect runs
    // again when either ends, which starts the timer anew.
    if (busy || draft) return
    // The timer goes on in a hidden tab, but the look is skipped there; the same holds when the
    // connection returns.
    const look = () => !document.hidden && reload()
    const timer = setInterval(look, LOOK_EVERY_MS)
    window.addEventListener('online', look)
    return () => {
      clearInterval(timer)
      window.removeEventListener('online', look)
    }
  }, [busy, draft, reload])

  function choose(list: Workspace) {
    // A list already open, or one of the user's own business, can be chosen offline. Another
    // business's unopened list needs the connection; without it the choice stays where it is and
    // the message goes to the list on screen.
    if (list.get().open || navigator.onLine || list.destination.source_business_id === user.business_id)
      return shelf.choose(list)
    chosen.set({ error: 'Connect to the internet to open another business’s shared sheets.' })
  }

  async function clear() {
    // The list on screen is emptied only after the storage has been cleared. If that fails, the
    // files stay listed and the caller shows the error.
    await clearImportFiles(userKeyOf(user.id, user.business_id))
    setStored([])
    shelf.desk.set({
      error: '',
      notice: 'Selected files cleared. Products, stock and import history are unchanged.',
    })
  }

  // Clearing the draft also lets the regular look at the catalog start again.
  const closeForm = () => chosen.set({ draft: null })
  function finishImport() {
    // The screen says it at its top, which may be far from the item.
    tellOutcome(chosen)
    closeForm()
  }
  // Judged only once reading is over, since until then a list that is not open may simply not have
  // had its turn.
  const isIncomplete = !isReading && lists.some(list => !list.get().open)
  const labelOf = ({ request }: Workspace) =>
    [request.file?.name, request.file?.businessName, request.file?.uploaded_at]
      .filter(Boolean)
      .map((part, at) => (at === 2 ? formatApiDateTime(part) : part))
      .join(' · ')

  return (
    <RowImport workspace={chosen} {...{ destinationLabel }} onSaved={finishImport} onCancel={closeForm}>
      <FileScreen
        workspace={chosen}
        onBack={onDone}
        shelf={{
          lists,
          isReading: isReading || catalog.isAwaited,
          fault: isCutOff && lists.length === 0 ? catalog.fault : undefined,
          caption: `${lists.length} ${isCutOff ? 'selected' : 'server files'} · Products from every file appear below.`,
          chooser: lists.length > 0 && (
            <div className="grid grid-cols-1 gap-2">
              {isCutOff ? (
                <Select
                  label="Selected file"
                  options={lists.map((list, at) => ({ value: at, label: list.request.file?.name ?? '' }))}
                  value={lists.indexOf(chosen)}
                  disabled={busy}
                  onChange={at => choose(lists[at] ?? chosen)}
                />
              ) : (
                <fieldset
                  aria-label="Excel files from accessible businesses"
                  disabled={busy}
                  className="flex max-h-44 min-w-0 flex-wrap gap-2 overflow-y-auto"
                >
                  {lists.map(list => (
                    <Chip
                      key={`${list.userKey}:${list.request.file?.fileId}`}
                      name={labelOf(list)}
                      on={list === chosen}
                      onClick={() => choose(list)}
                    >
                      <span className="truncate">{labelOf(list)}</span>
                    </Chip>
                  ))}
                </fieldset>
              )}
              {isIncomplete && (
                <p role="status" className="text-sm text-muted">
                  Some businesses’ files could not be loaded. Refresh shared files to try again.
                </p>
              )}
            </div>
          ),
          async show(list, file) {
            // Another list takes its place, and some of the files may have been refused.
            tellOutcome(list)
            // Awaited before the reload, so the catalog is asked again only when the shelf has
            // finished with the new file.
            await shelf.show(file)
            reload()
          },
          onRefresh() {
            reload()
            shelf.retry()
            // Of the lists, only the chosen one is refreshed directly here, and only if its
            // workbook is open.
            if (chosen.get().open) void refreshSharedFiles(chosen)
          },
          onDeleted() {
            tellOutcome(chosen)
            reload()
          },
          onUse: shelf.choose,
          onClear: isCutOff
            ? () => clear().catch(error => chosen.set({ error: errorMessage(error) }))
            : undefined,
        }}
      />
    </RowImport>
  )
}

/** What lies on this device of the own business's files, for when the server cannot say which there are. */
function useStoredFiles({ id, business_id, branch_id }: Importer, isWanted: boolean) {
  const [files, setFiles] = useState<CatalogFile[]>([])
  useEffect(() => {
    // Files found earlier stay in the state when they are no longer wanted; the caller ignores
    // them until it is cut off again.
    if (!isWanted) return
    const place = { businessId: business_id, branchId: branch_id, businessName: '' }
    // Fills the shape of a catalog file where only the id and name are taken from storage. These
    // zeros are not counts, so 0 items does not mean an empty file.
    const unknown = { revision: 0, uploaded_at: '', items: 0, remainingItems: 0, rows_digest: '' }
    listImportWorkbooks(userKeyOf(id, business_id)).then(
      found => setFiles(found.map(({ fileId, name }) => ({ fileId, name, ...place, ...unknown }))),
      console.warn,
    )
  }, [isWanted, id, business_id, branch_id])
  // The setter goes out too, so that clearing can empty the list without reading the storage
  // again.
  return [files, setFiles] as const
}
