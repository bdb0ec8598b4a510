/*
 * Lays out the import screen for one chosen workspace, either alone or as part of a shelf of
 * several. The workspace's store supplies its state and messages, while listings made from the
 * open workbooks supply the rows and totals. Actions such as adding, refreshing, deleting or
 * setting a rate are given the workspace, and their outcome comes back through its store. With a
 * shelf, the rows and totals span its lists, but the mapping, rates and progress are those of the
 * chosen file.
 */
import { type ReactNode, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { normalizeCalculatorSettings } from '../../../../common/imports/landedCosts'
import { toPlainFigure } from '../../../../common/text/typedAmount'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { back, plus, refresh, table, trash } from '../../../ui/controls/icons'
import { LoadingArea, Spinner } from '../../../ui/controls/Spinner'
import { Message } from '../../../ui/form/Message'
import { TypedFigureField } from '../../../ui/form/TypedFigureField'
import { Notice } from '../../../ui/lists/ListNotice'
import { Figures } from '../../../ui/page/Figures'
import { asNumber } from '../card/figures'
import { DeleteFileQuestion } from '../card/Question'
import { prepareReading } from '../workbook/workbookJobs'
import { addWorkbookFiles, canConnectOriginal, connectOriginalWorkbook, type ShowAdded } from './addFiles'
import { ColumnMappingPanel } from './ColumnMappingPanel'
import { deleteUploadedFile, refreshSharedFiles } from './files'
import { FOR_LOAD_LISTS } from './forLoadLists'
import { downloadUpdatedWorkbook, saveProgressToOriginal } from './progress'
import { setColumnMapping, setExchangeRate, setOriginalRate } from './rowActions'
import { sortOut } from './rowsOf'
import { useBackgroundChecks } from './useBackgroundChecks'
import { type Listing, useListings } from './useListings'
import { WorkspaceRows } from './WorkspaceRows'
import type { Workspace } from './workspace'

interface FileScreenProps {
  workspace: Workspace
  onBack: () => void
  /** Left out: the one file alone. */
  shelf?: {
    /**
     * May be empty, which together with no reading and no fault leads to the notice that no sheets
     * were found.
     */
    lists: readonly Workspace[]
    /** Where another file is chosen, and what is said of them all. */
    chooser: ReactNode
    caption: string
    /**
     * Keeps that notice back and shows the loading area while no workbook is open.
     */
    isReading: boolean
    /** Why nobody knows whether there are any. */
    fault?: string
    /**
     * Handed on both when files are added and when the original workbook is connected.
     */
    show: ShowAdded
    onRefresh: () => void
    /**
     * Called only when the workspace has no open workbook after the deletion.
     */
    onDeleted: () => void
    onUse: (list: Workspace) => void
    /** Given while only this device's copies can be had. */
    onClear?: () => void
  }
}

/** A shared workbook with its mapping and its rates, the rows of all open ones, and the way to add more. */
export function FileScreen({ workspace, onBack, shelf }: FileScreenProps) {
  const { open, listed, busy, draft, error, notice, status } = useStore(workspace.store)
  const [isDeleting, setDeleting] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  // Keeps the same array from render to render, so that the listings hook does not get a new one
  // each time when there is no shelf.
  const own = useMemo(() => [workspace], [workspace])
  const listings = useListings(shelf?.lists ?? own)
  // The totals and the rows below come from this one sorting, so the figures match the items
  // shown.
  const sorted = useMemo(() => sortOut(listings), [listings])
  // Undefined when the chosen workspace has no listing; the rates, progress and mapping are then
  // left out, while the rows of other lists still appear.
  const listing = listings.find(one => one.workspace === workspace)
  // Files can be added only where these two are the same, so a list from another business disables
  // "Add file".
  const { business_id, source_business_id } = workspace.destination
  // An open draft locks the rates, mapping and rows just as a running job does, so that they do
  // not change under the form. The toolbar goes by busy alone.
  const isLocked = busy || Boolean(draft)
  // The checks are switched off while a job runs, and on again when it ends with a workbook open.
  useBackgroundChecks(workspace, Boolean(open) && !busy)
  // Takes the question back when the workbook goes away by another route; otherwise it would pop
  // up again for the next file opened. Setting state during render is fine here, because the next
  // pass finds isDeleting false and stops.
  if (isDeleting && !open) setDeleting(false)

  async function deleteFile() {
    await deleteUploadedFile(workspace)
    setDeleting(false)
    // Asks the store again, because the open of this render is still the value from before the
    // deletion. A workbook that is still there means nothing was deleted, and the shelf is not
    // told.
    if (!workspace.get().open) shelf?.onDeleted()
  }

  // With no workbook open, the loading area shows while something is busy or being read. "No
  // uploaded import sheets were found" has to wait until work, reading, faults and existing lists
  // are all ruled out, or it would be said too early.
  return (
    <section aria-label="Import products" className="grid grid-cols-1 gap-space">
      <fieldset disabled={busy} className="flex min-w-0 flex-wrap gap-2">
        <Button variant="ghost" className="mr-auto" onClick={onBack}>
          <Icon of={back} />
          Back to all files
        </Button>
        <Button variant="quiet" onClick={shelf?.onRefresh ?? (() => refreshSharedFiles(workspace))}>
          <Icon of={refresh} />
          Refresh shared files
        </Button>
        {shelf?.onClear ? (
          <Button variant="quiet" disabled={shelf.lists.length === 0} onClick={shelf.onClear}>
            <Icon of={trash} />
            Clear files
          </Button>
        ) : (
          <Button variant="quiet" disabled={!open} onClick={() => setDeleting(true)}>
            <Icon of={trash} />
            Delete uploaded file
          </Button>
        )}
        <Button
          variant={open ? 'quiet' : 'primary'}
          disabled={source_business_id !== business_id}
          onClick={() => {
            // Comes before the click, so that preparing is under way while the user is still
            // choosing files.
            prepareReading()
            chooser.current?.click()
          }}
        >
          <Icon of={plus} />
          Add file
        </Button>
        <input
          ref={chooser}
          hidden
          type="file"
          aria-label="Choose Excel files"
          accept=".xlsx"
          multiple
          onChange={({ target }) => {
            // The files are copied into an array first, since resetting the input below empties
            // its own list.
            void addWorkbookFiles(
              workspace,
              [...(target.files ?? [])].map(file => ({ file })),
              shelf?.show,
            )
            // Without this, choosing the same file a second time would fire no change event, and
            // nothing would happen.
            target.value = ''
          }}
        />
      </fieldset>
      {shelf?.chooser}
      {isDeleting && open && (
        <DeleteFileQuestion
          name={open.source.name}
          busy={busy}
          onCancel={() => setDeleting(false)}
          onConfirm={deleteFile}
        />
      )}
      <p role="status" className="flex min-h-5 items-center gap-2 text-sm text-muted">
        {busy && open && <Spinner size={16} label="Working" />}
        {status || (busy && !open && 'Opening Excel file…')}
      </p>
      <Message isFault>{error || shelf?.fault}</Message>
      <Message>{notice}</Message>
      {!open && (busy || shelf?.isReading) && <LoadingArea />}
      {!open && !busy && !shelf?.fault && !shelf?.isReading && !shelf?.lists.length && (
        <Notice
          icon={table}
          title="No uploaded import sheets were found. Add an Excel file to begin."
          text={FOR_LOAD_LISTS}
        />
      )}
      {listing && (
        <OpenWorkbook
          key={listing.open.file.fileId}
          {...{ listing, isLocked }}
          caption={shelf?.caption}
          show={shelf?.show}
          uploadedAt={
            listed?.uploaded_at
              ? formatApiDateTime(listed.uploaded_at)
              : 'Time unavailable for this earlier upload'
          }
        />
      )}
      {listings.length > 0 && (
        <>
          <Figures
            label="Load list totals"
            figures={[
              { label: 'Items left', value: asNumber(sorted.items.length) },
              { label: 'Imported units', value: asNumber(sorted.importedUnits) },
              { label: 'Remaining units', value: asNumber(sorted.remainingUnits), isMain: true },
            ]}
          >
            {sorted.removed > 0 && (
              <p className="text-sm text-muted">{sorted.removed} removed from this load list</p>
            )}
          </Figures>
          {shelf?.isReading && (
            <p role="status" className="text-sm text-muted">
              Reading items from Excel files…
            </p>
          )}
          <WorkspaceRows userId={workspace.user.id} {...{ sorted, isLocked }} onUse={shelf?.onUse} />
        </>
      )}
    </section>
  )
}

/**
 * Belongs to the chosen file alone; the rows of the lists are shown outside it.
 */
interface OpenWorkbookProps {
  listing: Listing
  /**
   * Ready to show: either a formatted time or the words that it is not available.
   */
  uploadedAt: string
  caption?: string
  isLocked: boolean
  show?: ShowAdded
}

/**
 * The caller keys this by file id, so choosing another file mounts it anew and half-typed rates do
 * not carry over. It keeps no state of its own: each change goes to the workspace and returns with
 * the next listing.
 */
function OpenWorkbook({ listing, uploadedAt, caption, isLocked, show }: OpenWorkbookProps) {
  const { workspace, open, settings, read, mapping } = listing
  // A file without a saved exchange rate gives an empty field rather than an undefined value.
  const { exchangeRate = '', calculator } = settings
  const { originalRate, clearanceRate } = normalizeCalculatorSettings(calculator)

  // Writing to the original needs a file handle, so that button stays disabled without one.
  // Downloading a copy does not depend on the handle, and the connect button appears only where
  // canConnectOriginal allows it.
  return (
    <>
      <div className="grid grid-cols-1 gap-space wide:grid-cols-2">
        <Card>
          <fieldset disabled={isLocked} className="grid min-w-0 grid-cols-1 gap-3 sm:grid-cols-2">
            <div className="col-span-full">
              <output aria-label="Selected file" className="font-semibold [overflow-wrap:anywhere]">
                {open.source.name}
              </output>
              <p className="text-sm text-muted">Uploaded: {uploadedAt}</p>
              {caption && <p className="text-sm text-muted">{caption}</p>}
            </div>
            <RateField
              label="Exchange rate after all costs"
              rate={exchangeRate}
              onChange={rate => setExchangeRate(workspace, rate)}
            />
            <RateField
              label="Original exchange rate"
              rate={originalRate}
              onChange={rate => setOriginalRate(workspace, rate)}
            />
          </fieldset>
        </Card>
        <Card title="Excel progress">
          <p className="mb-3 text-sm text-muted">
            {open.file.handle
              ? 'Original Excel connected. Saved product quantities and codes are written back when file access is allowed.'
              : 'Progress is saved on this device. Connect the original Excel file for write-back, or download an updated copy.'}
          </p>
          <fieldset disabled={isLocked} className="flex min-w-0 flex-wrap gap-2">
            {canConnectOriginal() && (
              <Button variant="quiet" onClick={() => connectOriginalWorkbook(workspace, show)}>
                Connect original Excel for updates
              </Button>
            )}
            <Button
              variant="quiet"
              disabled={!open.file.handle}
              onClick={() => saveProgressToOriginal(workspace)}
            >
              Save progress to original Excel
            </Button>
            <Button variant="quiet" onClick={() => downloadUpdatedWorkbook(workspace)}>
              Download updated Excel
            </Button>
          </fieldset>
        </Card>
      </div>
      <ColumnMappingPanel
        rows={read}
        mapping={mapping}
        clearanceRate={Number(clearanceRate)}
        disabled={isLocked}
        onChange={next => setColumnMapping(workspace, next)}
      />
    </>
  )
}

/** Saved at every key. While it has the focus it shows what is typed, whatever comes from elsewhere. */
function RateField({
  label,
  rate,
  onChange,
}: {
  label: string
  rate: string
  /**
   * Gets the plain form of the text at every key, not just when the field is left.
   */
  onChange: (rate: string) => void
}) {
  // Null means that nobody is typing, and the saved rate shows. An emptied field holds the empty
  // text, which is not null, so the old rate does not spring back while the user clears it to type
  // another.
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <TypedFigureField
      label={label}
      kind="rate"
      value={typed ?? rate}
      onBlur={() => setTyped(null)}
      onChange={text => {
        // The field keeps the text exactly as typed while its plain form is saved, so a
        // half-finished figure is not rewritten under the cursor. Leaving the field drops the text
        // and shows the saved rate.
        setTyped(text)
        onChange(toPlainFigure(text))
      }}
    />
  )
}
