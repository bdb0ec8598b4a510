/*
 * Shows the controls that decide which uploaded files the page works on and, unless the user is a
 * reader, the ways to add, set up and delete them. The library narrows the catalog to one source
 * business and hands the result to a picker that opens below its toggle. Ticks go into the
 * selection held by the row list, where null stands for every file and an empty array for none. A
 * deletion runs as a task of that same list, so both components lock their controls while it is
 * busy. Focus returns to the toggle whenever the picker closes or a deleted entry disappears.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import type { CatalogFile } from '../../../../common/imports/catalog'
import { Refusal } from '../../../../common/refusal'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { down, plus, refresh, trash } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { Message } from '../../../ui/form/Message'
import { DeleteFileQuestion } from '../card/Question'
import { statusOf } from '../sharing/requests'
import { withClient } from '../sharing/withClient'
import { deleteImportFile, userKeyOf } from '../store/fileStore'
import type { PaneProps } from './CatalogList'
import { fileKeyOf } from './useCatalog'

/** Which files the page lists, and the way to add one. */
export function FileLibrary(props: PaneProps) {
  const { catalog, list, isReader, onOpen } = props
  const { selection, sourceBusiness, deletion } = list
  const [isOpen, setOpen] = useState(false)
  const toggle = useRef<HTMLButtonElement>(null)
  const focusToggle = () => toggle.current?.focus()
  // An empty list alone proves nothing while the first answer is awaited or the last reading
  // failed. Only a catalog that was read and holds no files makes adding one the primary action.
  const isEmpty = catalog.files.length === 0 && !catalog.isAwaited && !catalog.isUnreachable
  // The select works with strings, so the numeric id is turned into one before comparing. The
  // empty choice lets every file through.
  const listed = catalog.files.filter(file => !sourceBusiness || String(file.businessId) === sourceBusiness)
  // Counts the selected files within the chosen business only. With three files selected, one of
  // them in that business, the toggle reads "1 file selected". Without a selection the count is 0,
  // but the label then says "All files" and ignores it.
  const count = listed.filter(file => selection?.includes(fileKeyOf(file))).length
  const businesses = catalog.businesses.map(({ id, business_name }) => ({
    value: String(id),
    label: business_name || `Business ${id}`,
  }))

  // Does nothing while a deletion runs, since the picker is where its outcome appears. The toggle
  // is merely aria-disabled and still receives clicks, so this check is what holds it. The fault
  // belongs to the list's task and would outlive the picker, so it is cleared here.
  function close() {
    if (deletion.isBusy) return
    setOpen(false)
    deletion.setFault('')
    focusToggle()
  }

  return (
    <div className="ui-card grid grid-cols-1 gap-3">
      <fieldset disabled={deletion.isBusy} className="grid min-w-0 grid-cols-2 gap-x-2 gap-y-3">
        {!isReader && (
          <Button variant={isEmpty ? 'primary' : 'quiet'} onClick={() => onOpen({ kind: 'upload' })}>
            <Icon of={plus} />
            Add file
          </Button>
        )}
        <Button variant="quiet" className={isReader ? 'col-span-full' : undefined} onClick={list.refresh}>
          <Icon of={refresh} />
          Refresh
        </Button>
        <Select
          label="Source business"
          className="col-span-full"
          options={[{ value: '', label: 'All businesses' }, ...businesses]}
          value={sourceBusiness}
          onChange={list.setSourceBusiness}
        />
      </fieldset>
      <Button
        ref={toggle}
        variant="quiet"
        className="justify-between"
        aria-expanded={isOpen}
        aria-disabled={deletion.isBusy}
        onClick={isOpen ? close : () => setOpen(true)}
      >
        {selection ? `${count} ${count === 1 ? 'file' : 'files'} selected` : 'All files'}
        <Icon of={down} size={16} className={isOpen ? 'rotate-180' : undefined} />
      </Button>
      {isOpen && (
        <FilePicker key={sourceBusiness} {...props} listed={listed} onClose={close} onGone={focusToggle} />
      )}
      {!isReader && (
        <Button
          // Without a connection only that screen has anything to show: the copies on this device.
          variant={catalog.isUnreachable && catalog.files.length === 0 ? 'primary' : 'ghost'}
          disabled={deletion.isBusy}
          onClick={() => onOpen({ kind: 'all' })}
        >
          Work through all files
        </Button>
      )}
    </div>
  )
}

interface FilePickerProps extends PaneProps {
  /**
   * The files of the chosen business. The whole catalog still comes in through the other props,
   * and the selection must be worked out from that.
   */
  listed: readonly CatalogFile[]
  onClose: () => void
  /** The entry that had the focus is no more. */
  onGone: () => void
}

/**
 * The library keys this component by source business, so changing the business mounts it afresh
 * and drops an open deletion question.
 */
function FilePicker(props: FilePickerProps) {
  const { user, catalog, list, files, listed, isReader, onOpen, onClose, onGone } = props
  const { selection, deletion } = list
  // The file whose deletion is being asked about, with the button that opened the question, so
  // that the focus can go back there on cancel.
  const [asked, setAsked] = useState<{ key: string; button: HTMLElement } | null>(null)

  // Opens the question for a file, or closes it with null. The focus moves before the state is
  // cleared, because the button is known only from the question still open. Either way the fault
  // of an earlier attempt goes.
  function ask(next: typeof asked) {
    if (!next) asked?.button.focus()
    deletion.setFault('')
    setAsked(next)
  }

  function choose(file: CatalogFile, isChosen: boolean) {
    // A null selection is first written out as the keys of the whole catalog, not just the listed
    // files, so that unticking one keeps those hidden by the business filter. With 1:a, 1:b and
    // 2:c all selected, unticking 1:a leaves 1:b and 2:c. Ticking it again appends it, and the
    // filter beforehand prevents a duplicate.
    const others = (selection ?? catalog.files.map(fileKeyOf)).filter(key => key !== fileKeyOf(file))
    list.setSelection(isChosen ? [...others, fileKeyOf(file)] : others)
  }

  // The server goes first: until it has agreed, nothing on this device changes. Then the cached
  // worksheets, the stored copy, the catalog entry and the selection follow.
  async function deleteSharedFile(file: CatalogFile) {
    // Thrown outside the try block, so it reaches the task that runs this function and the
    // question stays open.
    if (file.revision == null) throw new Refusal('Refresh the file list before deleting this file.')
    try {
      await withClient(user.id, file, client => client.remove(file.fileId, file.revision))
      files.forget(file)
      // The file is already gone from the server, so a failure to remove the local copy is only
      // logged. Otherwise the catalog would go on listing a deleted file.
      await deleteImportFile(userKeyOf(user.id, file.businessId), file.fileId).catch(console.warn)
      catalog.forget(file)
      // Null stays null, so "all files" still means all. Removing the last selected key leaves an
      // empty array, which selects nothing rather than everything.
      list.setSelection(selection?.filter(key => key !== fileKeyOf(file)) ?? null)
    } catch (error) {
      deletion.setFault(`Could not delete the uploaded file: ${errorMessage(error)}`)
      // With 404 or 409 the entry shown no longer matches what the server has, so the catalog is
      // read again and the question closes. After other errors the question stays open and the
      // deletion can be confirmed once more.
      const isOutdated = [404, 409].includes(statusOf(error))
      if (!isOutdated) return
      catalog.reload()
    }
    setAsked(null)
    onGone()
  }

  // Escape closes one layer at a time: the question first, then the picker. Stopping the event
  // keeps handlers further out from closing something as well. While a deletion is busy the call
  // falls through to onClose, which ignores it.
  function closeInnermost(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    if (asked && !deletion.isBusy) ask(null)
    else onClose()
  }

  return (
    <fieldset
      aria-label="Uploaded Excel files"
      disabled={deletion.isBusy}
      className="grid min-w-0 grid-cols-1 gap-3"
      onKeyDown={closeInnermost}
    >
      <div className="flex flex-wrap justify-between">
        <Button variant="ghost" size="sm" onClick={() => list.setSelection(null)}>
          Select all files
        </Button>
        <Button variant="ghost" size="sm" onClick={() => list.setSelection([])}>
          Clear selection
        </Button>
      </div>
      <Message isFault>{deletion.fault}</Message>
      {catalog.isKnown && listed.length === 0 && (
        <p className="text-sm text-muted">No uploaded files for this view.</p>
      )}
      {listed.map(file => (
        <div key={fileKeyOf(file)} className="grid grid-cols-1 gap-2 border-t border-line pt-3">
          <label className="flex gap-2.5">
            <input
              type="checkbox"
              className="ui-check mt-0.5"
              checked={selection?.includes(fileKeyOf(file)) ?? true}
              onChange={event => choose(file, event.target.checked)}
            />
            <span className="grid min-w-0 text-xs text-muted [overflow-wrap:anywhere]">
              <span className="text-sm font-semibold text-ink">{file.name}</span>
              <span>
                {file.businessName} · {file.remainingItems} items
              </span>
              {file.uploaded_at ? formatApiDateTime(file.uploaded_at) : 'Upload time unavailable'}
            </span>
          </label>
          {!isReader && (
            <div className="flex items-center justify-between">
              <Button
                variant="quiet"
                size="sm"
                aria-label={`File settings & mapping for ${file.name}`}
                onClick={() => onOpen({ kind: 'settings', file })}
              >
                Settings &amp; mapping
              </Button>
              <span title="Delete uploaded file">
                <IconButton
                  name={`Delete ${file.name} from ${file.businessName}`}
                  icon={trash}
                  iconSize={20}
                  onClick={event => ask({ key: fileKeyOf(file), button: event.currentTarget })}
                />
              </span>
            </div>
          )}
          {asked?.key === fileKeyOf(file) && (
            <DeleteFileQuestion
              name={`${file.name} · ${file.businessName}`}
              busy={deletion.isBusy}
              onCancel={() => ask(null)}
              onConfirm={() => deletion.run(() => deleteSharedFile(file))}
            />
          )}
        </div>
      ))}
      <Button variant="quiet" onClick={onClose}>
        Done
      </Button>
    </fieldset>
  )
}
