/*
 * Takes in the product file in three ways: dropped, picked or pasted as text. All of them end in
 * `tool.readImportFile`, which fills the store with rows and a first review. For spreadsheet files
 * it also offers the sheet and the heading row, and reading again with other choices uses the File
 * kept in the store, so the user need not pick it twice.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { pickFiles } from '../../../foundation/pickFiles'
import { Button } from '../../../ui/controls/Button'
import { TextArea } from '../../../ui/form/TextArea'
import { DropZone, Note } from '../parts'
import { SheetOptions } from '../SheetOptions'
import type { ProductImport } from './productImport'

export function ProductFile({ tool, disabled }: { tool: ProductImport; disabled: boolean }) {
  const state = useStore(tool.store)
  // Both the switch and the text live here and not in the paste card, so hiding the card keeps
  // what was pasted.
  const [isPasting, setPasting] = useState(false)
  const [pasted, setPasted] = useState('')

  async function choose() {
    // Disabling the buttons is not enough, as a press beside them in the drop zone also comes
    // here. If nothing was picked, the first entry is undefined and `readImportFile` returns at
    // once.
    if (!disabled)
      await tool.readImportFile((await pickFiles({ accept: '.pdf,.json,.txt,.xlsx,.csv,.tsv' }))[0])
  }
  // Cells copied from a spreadsheet come as text separated by tabs. Wrapped as a .tsv file, they
  // take the same path as a real one, with the same size limit; the name matters, because
  // `readImportFile` decides by it whether this is a sheet.
  const readPasted = () =>
    tool.readImportFile(new File([pasted], 'pasted-products.tsv', { type: 'text/tab-separated-values' }))

  // The drop zone itself has no disabled state. A file dropped during a reading or an unfinished
  // import is turned away by `readImportFile`. In the sheet options a change is only stored; the
  // file is read again when the user asks for it, and that discards the current rows and their
  // confirmation.
  return (
    <>
      <DropZone
        title={state.fileName ? `Loaded: ${state.fileName}` : 'Drop CSV, Excel (XLSX) or PDF here'}
        hint="CSV / TSV / XLSX: up to 100,000 rows, 128 columns, 40 MB. PDF and JSON are also supported. Or paste copied spreadsheet rows below."
        onFile={tool.readImportFile}
        onPress={choose}
      >
        <div className="flex flex-wrap justify-center gap-2">
          <Button variant={state.review ? 'quiet' : 'primary'} disabled={disabled} onClick={choose}>
            Choose File...
          </Button>
          <Button
            variant="quiet"
            title="Choose a stock report file from your device"
            disabled={disabled}
            onClick={choose}
          >
            Load stock report file
          </Button>
          <Button
            variant="quiet"
            aria-expanded={isPasting}
            disabled={disabled}
            onClick={() => setPasting(!isPasting)}
          >
            Paste spreadsheet rows
          </Button>
        </div>
        {state.status && <Note role="status">{state.status}</Note>}
      </DropZone>
      {isPasting && (
        <div className="ui-card grid grid-cols-1 gap-3">
          <Note>Copy rows from Excel/Sheets, including the column headings, and paste here.</Note>
          <TextArea
            hideLabel
            label="Paste spreadsheet rows"
            rows={6}
            placeholder={'Code\tName\tPrice\tCost\tStock'}
            disabled={disabled}
            value={pasted}
            onChange={setPasted}
          />
          <Button
            variant="quiet"
            className="justify-self-start"
            disabled={disabled || !pasted.trim()}
            onClick={readPasted}
          >
            Read pasted rows
          </Button>
        </div>
      )}
      {state.sheetFile && (
        <SheetOptions
          words={{ headerRow: 'Column headings on row', read: 'Read selected sheet / header' }}
          chosen={state}
          disabled={disabled}
          onChange={tool.set}
          onRead={(sheet, headerRow) => tool.readImportFile(state.sheetFile, sheet, headerRow)}
        />
      )}
    </>
  )
}
