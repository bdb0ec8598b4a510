/*
 * Describes the supplier bill import to the shared sheet import hook and renders the controls that
 * this import adds. The hook posts to paths under `prefix`, matches a parsed sheet's columns to
 * `fields`, and spreads the result of `formFields` into the validation and the import request. The
 * question built from a check puts its counts before the user while nothing has been imported yet.
 * Controls derives its counts from the current flow on each render and reports choices through
 * `choose`, so it keeps no state of its own.
 */
import { isBlankOrNonPositive, SUPPLIER_BILL_IMPORT_FIELDS } from '../../../../common/console/sheetImports'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { formatWholeNumber } from '../../console/format'
import { Fields, Note } from '../parts'
import type { ControlsProps, SheetImport } from './description'
import { cellsOf } from './flow'
import { NameList, savedOptions } from './NameList'

/**
 * The trailing slash of `prefix` matters, because the hook appends the operation directly:
 * `supplier-bills/` and `parse` give `supplier-bills/parse`.
 */
export const SUPPLIER_BILL_IMPORT: SheetImport = {
  prefix: 'supplier-bills/',
  fields: SUPPLIER_BILL_IMPORT_FIELDS,
  words: {
    name: 'Import supplier bills',
    heading: 'Import Supplier Bills',
    introduction:
      'Choose a business and branch, match columns from the sheet, and validate every row. Bills are written only after you confirm.',
    mappingHeading: 'Match file columns to Supplier Bills',
    mappingText:
      'Bill ID, Supplier name, Bill amount and Bill date are required. Existing Bill IDs are checked so repeated uploads cannot add duplicate bills.',
    things: 'bills',
    importing: 'Importing supplier bills…',
    failed: 'Supplier bill import failed.',
    namesRefused: 'Could not load suppliers for this branch.',
    namesFailed: 'Could not load suppliers.',
    advice: 'Correct or skip them below, then validate again.',
  },
  resetsAfterRead: { blankSupplier: '', omits: false },
  // Runs for the dry run and the real import alike, so both carry the same choices. An unchosen
  // blank supplier is an empty string in the flow and becomes undefined here, so that no empty
  // text is handed on as an id.
  formFields: options => ({
    supplier_aliases: options.names.suppliers,
    create_missing_suppliers: options.createsSuppliers,
    blank_supplier_id: options.blankSupplier || undefined,
  }),
  Controls,
  // Either half may still be unselected and then shows its own prompt: a business named North
  // without a branch reads `Import destination: North / Choose branch`.
  lastLine: ({ selectedBusiness, selectedBranch }) =>
    `Import destination: ${selectedBusiness?.business_name || 'Choose business'} / ${selectedBranch?.branch_name || 'Choose branch'}`,
  // A check may lack `existing_differences`; it then counts as 0, which keeps the sentence whole.
  question: (check, destination) =>
    `Import ${formatWholeNumber(check.new)} supplier bills into ${destination}? ${check.already_imported} existing bill IDs will be left unchanged, including ${check.existing_differences ?? 0} with different dates or amounts. ${check.skipped_issue_rows} problem rows and ${check.skipped_non_positive} invalid amount rows will be omitted; ${check.suppliers_to_create} suppliers will be created.`,
  checkLine: n =>
    `${n('rows')} rows · ${n('new')} new · ${n('already_imported')} existing IDs · ${n('skipped_issue_rows')} problem rows skipped · ${n('skipped_non_positive')} invalid amount rows omitted · ${n('suppliers_to_create')} suppliers to create`,
  outcomeLine: n =>
    `${n('imported')} bills added; ${n('already_imported')} already imported; ${n('skipped_issue_rows')} problem rows and ${n('skipped_non_positive')} invalid amount rows omitted; ${n('suppliers_created')} suppliers created.`,
}

/**
 * An empty cell is no path. Text that starts with an HTTP scheme, or with `["http` as a JSON list
 * of links does, counts as links; `photos/a.jpg` is neither, so it is a path.
 */
const isFilePath = (picture: string) => picture !== '' && !/^(https?:\/\/|\["http)/i.test(picture)

/**
 * Must stay a function declaration: SUPPLIER_BILL_IMPORT refers to it while the module loads,
 * which works only because declarations are hoisted.
 */
function Controls(props: ControlsProps) {
  const { flow, saved, isLoadingNames, choose } = props
  // This count and the two below decide which controls appear. Mapping another column changes them
  // on the next render, so a control can vanish while its choice remains in the flow.
  const nameless = cellsOf(flow, 'supplier_name').filter(name => !name).length
  const invalid = cellsOf(flow, 'amount').filter(isBlankOrNonPositive).length
  const paths = cellsOf(flow, 'pictures').filter(isFilePath).length
  return (
    <>
      {isLoadingNames && <Note role="status">Loading saved suppliers…</Note>}
      <NameList {...props} kind="suppliers">
        Exact names use saved suppliers; missing names are created as written in the sheet. Choose a saved
        supplier to change the automatic result. Duplicate exact names need a choice.
      </NameList>
      {nameless > 0 && (
        <Fields>
          <Select
            label={`Supplier for ${formatWholeNumber(nameless)} rows with a blank supplier name`}
            options={[
              { value: '', label: 'Select a supplier before import' },
              ...savedOptions(saved.suppliers),
            ]}
            value={flow.blankSupplier}
            onChange={blankSupplier => choose({ blankSupplier })}
          />
        </Fields>
      )}
      {invalid > 0 && (
        <ToggleRow
          label={`Omit ${formatWholeNumber(invalid)} blank, zero or negative amount rows. They remain in the file for separate review.`}
          checked={flow.omits}
          onChange={omits => choose({ omits })}
        />
      )}
      {paths > 0 && (
        <Note>
          {formatWholeNumber(paths)} picture entries are file paths. The images are not in this workbook, so
          those paths cannot be attached. Public HTTP image links can be imported.
        </Note>
      )}
      <Note>
        Starting Date, Number of Payments, Bank, Status, Due Period, Cheque Status and Edited By are not
        Supplier Bills table columns. They are left in the source file.
      </Note>
    </>
  )
}
