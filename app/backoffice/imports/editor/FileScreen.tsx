import { useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { normalizeCalculatorSettings } from '../../../../common/imports/landedCosts'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { back, plus, refresh, table, trash } from '../../../ui/controls/icons'
import { LoadingArea, Spinner } from '../../../ui/controls/Spinner'
import { Message } from '../../../ui/form/Message'
import { TextField } from '../../../ui/form/TextField'
import { Notice } from '../../../ui/lists/ListNotice'
import { Figures } from '../../../ui/page/Figures'
import { asNumber } from '../card/figures'
import { DeleteFileQuestion } from '../card/Question'
import { prepareReading } from '../shared/workbookJobs'
import type { SourceFile } from '../viewer/ExcelWorksheetViewer'
import { addWorkbookFiles, canConnectOriginal, connectOriginalWorkbook } from './addFiles'
import { ColumnMappingPanel } from './ColumnMappingPanel'
import { deleteUploadedFile, refreshSharedFiles } from './files'
import { downloadUpdatedWorkbook, saveProgressToOriginal } from './progress'
import { setColumnMapping, setExchangeRate, setOriginalRate } from './rowActions'
import { rowsOf, sortOut } from './rowsOf'
import { useBackgroundChecks } from './useBackgroundChecks'
import { WorkspaceRows } from './WorkspaceRows'
import type { OpenFile, Workspace } from './workspace'

interface FileScreenProps {
  workspace: Workspace
  file: SourceFile | null
  onBack: () => void
}

/** One shared workbook with its mapping, its rates and its rows, and the way to add more. */
export function FileScreen({ workspace, file, onBack }: FileScreenProps) {
  const { open, listed, busy, draft, error, notice, status } = useStore(workspace.store)
  const [isDeleting, setDeleting] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  const { business_id, source_business_id } = workspace.destination
  useBackgroundChecks(workspace, Boolean(open) && !busy)
  if (isDeleting && !open) setDeleting(false)
  const uploadedAt = listed?.uploaded_at
    ? formatApiDateTime(listed.uploaded_at)
    : 'Time unavailable for this earlier upload'

  return (
    <section aria-label="Import products" className="grid grid-cols-1 gap-space">
      <fieldset disabled={busy} className="flex min-w-0 flex-wrap gap-2">
        <Button variant="ghost" className="mr-auto" onClick={onBack}>
          <Icon of={back} />
          Back to all files
        </Button>
        <Button variant="quiet" onClick={() => refreshSharedFiles(workspace)}>
          <Icon of={refresh} />
          Refresh shared files
        </Button>
        <Button variant="quiet" disabled={!open} onClick={() => setDeleting(true)}>
          <Icon of={trash} />
          Delete uploaded file
        </Button>
        <Button
          variant={open ? 'quiet' : 'primary'}
          disabled={source_business_id !== business_id}
          onClick={() => {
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
            void addWorkbookFiles(
              workspace,
              [...(target.files ?? [])].map(file => ({ file })),
            )
            target.value = ''
          }}
        />
      </fieldset>
      {isDeleting && open && (
        <DeleteFileQuestion
          name={open.file.name}
          busy={busy}
          onCancel={() => setDeleting(false)}
          onConfirm={() => deleteUploadedFile(workspace).then(() => setDeleting(false))}
        />
      )}
      <p role="status" className="flex min-h-5 items-center gap-2 text-sm text-muted">
        {busy && open && <Spinner size={16} label="Working" />}
        {status || (busy && !open && 'Opening Excel file…')}
      </p>
      <Message isFault>{error}</Message>
      <Message>{notice}</Message>
      {!open && busy && <LoadingArea />}
      {!open && !busy && !error && (
        <Notice icon={table} title="No uploaded import sheets were found. Add an Excel file to begin." />
      )}
      {open && file && (
        <OpenWorkbook
          key={open.file.fileId}
          {...{ workspace, open, file, uploadedAt }}
          isLocked={busy || Boolean(draft)}
        />
      )}
    </section>
  )
}

interface OpenWorkbookProps {
  workspace: Workspace
  open: OpenFile
  file: SourceFile
  uploadedAt: string
  isLocked: boolean
}

function OpenWorkbook({ workspace, open, file, uploadedAt, isLocked }: OpenWorkbookProps) {
  const {
    columnMapping,
    sourceQuantities,
    progress,
    exchangeRate = '',
    calculator,
  } = useStore(workspace.store, state => state.settings)
  const { read, mapping, rows } = useMemo(
    () => rowsOf(open.workbook, { columnMapping, sourceQuantities }),
    [open, columnMapping, sourceQuantities],
  )
  const sorted = useMemo(() => sortOut(rows, progress ?? {}), [rows, progress])
  const { originalRate, clearanceRate } = normalizeCalculatorSettings(calculator)

  return (
    <>
      <div className="grid grid-cols-1 gap-space wide:grid-cols-2">
        <Card>
          <fieldset disabled={isLocked} className="grid min-w-0 grid-cols-1 gap-3 sm:grid-cols-2">
            <div className="col-span-full">
              <output aria-label="Selected file" className="font-semibold [overflow-wrap:anywhere]">
                {file.name}
              </output>
              <p className="text-sm text-muted">Uploaded: {uploadedAt}</p>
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
              <Button variant="quiet" onClick={() => connectOriginalWorkbook(workspace)}>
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
      <WorkspaceRows {...{ workspace, file, sorted, isLocked }} fileName={open.file.name} />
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
  onChange: (rate: string) => void
}) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <TextField
      label={label}
      inputMode="decimal"
      autoComplete="off"
      value={typed ?? rate}
      onBlur={() => setTyped(null)}
      onChange={text => {
        if (!/^\d*\.?\d*$/.test(text)) return
        setTyped(text)
        onChange(text)
      }}
    />
  )
}
