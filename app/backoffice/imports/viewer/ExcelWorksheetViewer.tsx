/*
 * Opens the worksheet behind a product row in a dialog and highlights the rows it came from. The
 * dialog reads the sheet through `SourceFile` and turns it into a model, which is first drawn
 * hidden. Once the table has a layout, an effect fits it to the width, scrolls to the first
 * highlighted row and then reveals it. The download takes its own way and fetches the workbook
 * only when asked.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import type { LoadListRow, WorksheetRow } from '../../../../common/imports/loadList'
import { saveFile } from '../../../documents/files'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { Dialog } from '../../../ui/layers/Dialog'
import type { PhotoLoader } from './RowPhoto'
import { startSheetZoom } from './sheetZoom'
import { WorksheetTable } from './WorksheetTable'
import { buildWorksheetModel, type WorksheetModel } from './worksheetModel'

/** The workbook that a row comes from, on the server or on this device. */
export interface SourceFile {
  name: string
  loadPhoto: PhotoLoader
  getWorkbook: () => Promise<File>
  getWorksheet: (sheetName: string) => Promise<{ rows: readonly WorksheetRow[] }>
}

interface Viewed {
  row: LoadListRow
  file: SourceFile
}

/** "View in Excel": the whole sheet around a row, as the supplier sent it. */
export function ExcelWorksheetViewer({ disabled, ...viewed }: Viewed & { disabled?: boolean }) {
  // As it was at the press: a card that is drawn again leaves the open sheet alone.
  const [shown, setShown] = useState<Viewed | null>(null)
  return (
    <>
      <Button variant="quiet" disabled={disabled} onClick={() => setShown(viewed)}>
        View in Excel
      </Button>
      {shown && <WorksheetDialog {...shown} onClose={() => setShown(null)} />}
    </>
  )
}

/**
 * In pixels, between the table head and the highlighted row.
 */
const ROOM_ABOVE_ROW = 8

function WorksheetDialog({ row, file, onClose }: Viewed & { onClose: () => void }) {
  // Undefined while the sheet is being read, null when that failed.
  const [model, setModel] = useState<WorksheetModel | null>()
  const [isPositioned, setPositioned] = useState(false)
  const task = useTask()
  const area = useRef<HTMLElement>(null)
  const table = useRef<HTMLTableElement>(null)
  // The list must stay the same object between draws: a new one would run the positioning effect
  // again and throw away the zoom and the scroll position of the reader. A row without source rows
  // highlights its own number.
  const highlighted = useMemo(
    () => (row.sourceRows.length > 0 ? row.sourceRows.map(source => source.row) : [row.row]),
    [row],
  )
  const code = row.sourceCode ?? row.code
  const sheetName = row.sheetName || 'Worksheet'
  // A drawn but unpositioned sheet still counts as loading. After a failure nothing more is
  // awaited, so that the message stands without the loading text.
  const isLoading = model === undefined || (model !== null && !isPositioned)

  // Taken out so that the reading effect depends on this function and not on the whole `task`.
  const { setFault } = task
  useEffect(() => {
    file.getWorksheet(sheetName).then(
      ({ rows }) => setModel(buildWorksheetModel(rows)),
      error => {
        setModel(null)
        setFault(`Could not read the worksheet: ${errorMessage(error)}`)
      },
    )
  }, [file, sheetName, setFault])

  // Runs after the table is in the document, since everything here is measured. The zoom comes
  // first, because it changes each position that the scrolling is computed from.
  useEffect(() => {
    const [frame, sheet] = [area.current, table.current]
    if (!model || !frame || !sheet) return
    const zoom = startSheetZoom(frame, sheet)
    zoom.fitToWidth()
    // The table draws blocks with highlighted rows even when they are far away, so the row can be
    // found before anything was scrolled. Where the sheet lacks the row, the view starts at the
    // top.
    const target = sheet.querySelector(`[data-row="${highlighted[0]}"]`)?.getBoundingClientRect()
    // With the frame at 100 and a head of 40, 140 is covered. A row at 600 then scrolls an
    // unscrolled frame by 600 - 140 - 8 = 452 and ends up at 148, just below the head.
    const covered = frame.getBoundingClientRect().top + (sheet.tHead?.getBoundingClientRect().height ?? 0)
    frame.scrollTo(0, target ? frame.scrollTop + target.top - covered - ROOM_ABOVE_ROW : 0)
    setPositioned(true)
    // As the cleanup of the effect, this takes the touch listeners away before another model is
    // positioned or the dialog goes.
    return zoom.stop
  }, [model, highlighted])

  const download = () =>
    task.run(async () => {
      // Caught inside the task, so that the message says which action failed.
      try {
        const workbook = await file.getWorkbook()
        await saveFile(workbook, workbook.name)
      } catch (error) {
        setFault(`Could not open the workbook download: ${errorMessage(error)}`)
      }
    })

  const footer = (
    <>
      <span className="mr-auto self-center text-sm text-muted">Read-only</span>
      <Button variant="quiet" busy={task.isBusy} onClick={download}>
        {task.isBusy ? 'Preparing…' : 'Download original Excel'}
      </Button>
    </>
  )
  return (
    <Dialog
      size="full"
      title={`Original Excel worksheet for ${code}`}
      closeName="Close Excel view"
      focusesClose
      footer={footer}
      onClose={onClose}
    >
      <div className="flex h-[calc(100dvh-12.5rem)] flex-col gap-3">
        <div className="[overflow-wrap:anywhere]">
          <p className="font-semibold">
            {code} · {row.product_name}
          </p>
          <p className="text-sm text-muted">
            {file.name || 'Original workbook'} · {sheetName} · Highlighted rows: {highlighted.join(', ')}
          </p>
        </div>
        <Message isFault>{task.fault}</Message>
        <div className="relative min-h-0 flex-1">
          <section
            ref={area}
            aria-label="Original worksheet"
            aria-busy={isLoading}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
            tabIndex={0}
            className="size-full touch-pan-x touch-pan-y overflow-x-auto overflow-y-scroll overscroll-contain rounded-control border border-line"
          >
            {model && (
              <WorksheetTable
                {...{ model, highlighted, sheetName }}
                ref={table}
                loadPhoto={file.loadPhoto}
                isHidden={!isPositioned}
              />
            )}
          </section>
          {isLoading && (
            <p role="status" className="absolute inset-0 grid place-items-center text-muted">
              Loading worksheet…
            </p>
          )}
        </div>
      </div>
    </Dialog>
  )
}
