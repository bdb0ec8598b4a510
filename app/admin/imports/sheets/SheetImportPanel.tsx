/*
 * Draws one spreadsheet import, from the choice of business and branch to the final outcome.
 * `useSheetImport` supplies the state and the actions; the panel renders `flow` and sends changes
 * back as dispatched steps, while `description` brings the fields, words and extra controls of the
 * particular import. Cards appear as the flow fills: sheet options once there is a file, the
 * mapping once there are rows, then the check, the problem rows and the outcome.
 */
import { cellText, type ImportRow, readSheetNumber } from '../../../../common/console/sheets'
import { formatAmount } from '../../../../common/money'
import { pickFiles } from '../../../foundation/pickFiles'
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { Message } from '../../../ui/form/Message'
import { formatWholeNumber } from '../../console/format'
import {
  branchesOf,
  selectBranchById,
  selectBusinessById,
  type TenantSelection,
} from '../../tenants/selection'
import { DropZone, Fields, InSight, Note, SheetTable, Step } from '../parts'
import { SheetOptions } from '../SheetOptions'
import { CheckCard } from './CheckCard'
import { grouped, type SheetImport } from './description'
import { SheetImportIssueList } from './SheetImportIssueList'
import { type SheetImportTool, useSheetImport } from './useSheetImport'

interface Props {
  description: SheetImport
  selection: TenantSelection
}

/**
 * One constant object, so the lists keep their identity between renders. A fresh literal would
 * make `NameList` compute its memo again each time.
 */
const NO_NAMES = { accounts: [], suppliers: [] }

export function SheetImportPanel({ description, selection }: Props) {
  // The only call of the hook. `MappingCard` gets the result passed down, because a second call
  // would start a separate state.
  const tool = useSheetImport(description, selection)
  const { flow, dispatch, readImportSheet } = tool
  const { words } = description
  const { businesses, selectedBusiness, selectedBranch } = selection
  // The flow's `busy` is both flag and message: the same text that locks the panel is shown as its
  // status.
  const isBusy = flow.busy !== ''
  // A failure of the flow hides one from loading the saved names, so a single message is shown at
  // a time.
  const error = flow.error || tool.names.error

  // The disabled fieldset locks the native controls inside it during a read, check or import.
  // Reading again from the sheet options passes the same file with another sheet or heading row,
  // whereas a dropped or picked file is passed alone. The branch stays locked until a business is
  // selected.
  return (
    <fieldset aria-label={words.name} disabled={isBusy} className="grid min-w-0 grid-cols-1 gap-4">
      <Step title={words.heading}>
        <Note>{words.introduction}</Note>
        <Fields>
          <Select
            label="Business"
            placeholder="Select business"
            disabled={isBusy}
            options={businesses.map(({ id, business_name }) => ({ value: id, label: business_name }))}
            value={selectedBusiness?.id ?? null}
            onChange={id => selectBusinessById(selection, id)}
          />
          <Select
            label="Branch"
            placeholder="Select branch"
            disabled={isBusy || !selectedBusiness}
            options={branchesOf(selection).map(({ id, branch_name }) => ({ value: id, label: branch_name }))}
            value={selectedBranch?.id ?? null}
            onChange={id => selectBranchById(selection, id)}
          />
        </Fields>
      </Step>
      <DropZone
        title={flow.file?.name ?? 'Drop a CSV or Excel file here'}
        hint="CSV, TSV or XLSX · up to 20,000 rows and 40 MB"
        onFile={readImportSheet}
      >
        <Button
          variant={flow.rows.length > 0 ? 'quiet' : 'primary'}
          onClick={async () => readImportSheet((await pickFiles({ accept: '.csv,.tsv,.xlsx' }))[0])}
        >
          Choose file
        </Button>
      </DropZone>
      {flow.file && (
        <SheetOptions
          words={{ headerRow: 'Heading row', read: 'Read sheet' }}
          chosen={flow}
          disabled={isBusy}
          onChange={to => dispatch({ type: 'sheetChanged', to })}
          onRead={(sheet, headerRow) => readImportSheet(flow.file, sheet, headerRow)}
        />
      )}
      {flow.rows.length > 0 && <MappingCard {...{ description, selection, tool }} />}
      {isBusy && (
        <InSight>
          <Note role="status">{flow.busy}</Note>
        </InSight>
      )}
      {error && (
        <InSight>
          <Message isFault>{error}</Message>
        </InSight>
      )}
      {flow.check && (
        <InSight>
          <CheckCard check={flow.check} {...{ description, selection }} />
        </InSight>
      )}
      <SheetImportIssueList fields={description.fields} flow={flow} dispatch={dispatch} />
      {flow.outcome && (
        <InSight>
          <Step title="Import complete">
            <Message>{description.outcomeLine(grouped(flow.outcome))}</Message>
          </Step>
        </InSight>
      )}
    </fieldset>
  )
}

/**
 * Holds the mapping, the import's own controls, a preview and the two buttons. It is rendered only
 * when there is at least one row, which the sample values below rely on.
 */
function MappingCard({ description, selection, tool }: Props & { tool: SheetImportTool }) {
  // `Controls` keeps its capital letter because JSX takes a lower-case name for an HTML element.
  const { fields, words, Controls, lastLine } = description
  const { flow, dispatch } = tool
  const { rows, columns, mapping, check } = flow
  // Each column is offered with the start of its value in the first row, at most 32 characters, so
  // that columns with unclear headings can be told apart.
  const choices = columns.map(({ id, label }) => ({
    value: id,
    label: `${label} · ${cellText(rows[0], id).slice(0, 32)}`,
  }))
  // Fields without a column are left out of the preview. An unmapped field may be absent or hold
  // an empty text, and both fail this test.
  const previewed = fields
    .filter(({ id }) => mapping[id])
    .map(({ id, label }) => ({
      title: label,
      number: id === 'amount',
      cell(row: ImportRow) {
        const text = cellText(row, mapping[id])
        // NaN stands for "show the text as it is". Other fields take it directly, and an amount
        // that cannot be read as a number ends there too, so the user sees the raw cell instead of
        // a formatted figure. An empty cell becomes a dash.
        const amount = id === 'amount' ? readSheetNumber(text) : Number.NaN
        return Number.isNaN(amount) ? text || '—' : formatAmount(amount)
      },
    }))

  // The emphasis moves with the state: validating is the primary button until importing is
  // allowed, then the two swap. The number on the import button comes from the check, so it is
  // missing until there is one. Picking the empty option dispatches an empty column, which unmaps
  // the field.
  return (
    <Step title={words.mappingHeading}>
      <Note>
        {formatWholeNumber(rows.length)} rows found. {words.mappingText}
      </Note>
      <Fields>
        {fields.map(({ id, label, required }) => (
          <Select
            key={id}
            label={required ? `${label} *` : label}
            options={[{ value: '', label: required ? 'Select file column' : 'Do not import' }, ...choices]}
            value={mapping[id] ?? ''}
            onChange={column => dispatch({ type: 'mapped', field: id, column })}
          />
        ))}
      </Fields>
      <Controls
        flow={flow}
        saved={tool.names.data ?? NO_NAMES}
        isLoadingNames={tool.isLoadingNames}
        choose={options => dispatch({ type: 'chosen', options })}
      />
      <h4 className="border-t border-line pt-3 text-sm font-semibold">Mapped preview · first 5 rows</h4>
      <SheetTable
        label="Mapped preview"
        rows={rows.slice(0, 5)}
        columns={[{ title: 'Sheet row', cell: row => String(row.__sourceRow) }, ...previewed]}
      />
      <Message isFault>{tool.mappingFaults.join(' ')}</Message>
      {lastLine && <Note>{lastLine(selection)}</Note>}
      <div className="flex flex-wrap gap-2">
        <Button
          variant={tool.mayImport ? 'quiet' : 'primary'}
          disabled={!tool.mayValidate}
          onClick={tool.validate}
        >
          Validate all rows
        </Button>
        <Button
          variant={tool.mayImport ? 'primary' : 'quiet'}
          disabled={!tool.mayImport}
          onClick={tool.importRows}
        >
          Import {check && formatWholeNumber(check.new)} {words.things}
        </Button>
      </div>
    </Step>
  )
}
