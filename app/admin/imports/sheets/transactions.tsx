/*
 * Describes the transaction import to the shared sheet import hook and renders its extra controls:
 * default accounts, account and supplier names, and the omission of non-positive amounts. The hook
 * takes the endpoint prefix, the fields and the texts from the description, and calls `formFields`
 * with the current flow whenever it validates or imports. What the user picks in Controls goes
 * through `choose` into that flow, and from there into the next request. The counts of a check
 * then fill the question that is asked before the import.
 */
import { isNonPositive, TRANSACTION_IMPORT_FIELDS } from '../../../../common/console/sheetImports'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { formatWholeNumber } from '../../console/format'
import { Fields, Note } from '../parts'
import type { ControlsProps, SheetImport } from './description'
import { cellsOf } from './flow'
import { NameList } from './NameList'

/**
 * The hook joins `prefix` and the operation without a separator, so `transactions/` and `import`
 * give `transactions/import`; the slash belongs to the value.
 */
export const TRANSACTION_IMPORT: SheetImport = {
  prefix: 'transactions/',
  fields: TRANSACTION_IMPORT_FIELDS,
  words: {
    name: 'Import transactions',
    heading: 'Import Transactions',
    introduction:
      'Choose a business and branch, read a spreadsheet, match its columns, then validate every row before import. Nothing is written until you confirm.',
    mappingHeading: 'Match file columns to Transactions table',
    mappingText:
      'Type, Date, Amount and Status are required. Exact saved names are matched; missing account and supplier names are created as written in the sheet. New accounts use the Asset type. Repeated uploads of the same file skip rows already imported.',
    things: 'transactions',
    importing: 'Importing transactions…',
    failed: 'Transaction import failed.',
    namesRefused: 'Could not load accounts for this branch.',
    namesFailed: 'Could not load accounts.',
    advice: 'Correct or skip the rows below, then validate again.',
  },
  resetsAfterRead: {},
  // The validation and the import both send these, so a check describes the import that follows
  // it. Missing accounts are requested in every case, whereas missing suppliers follow the flow's
  // `createsSuppliers`. The two defaults go on as they stand, an empty string included when `No
  // default` is chosen.
  formFields: options => ({
    default_from: options.defaultFrom,
    default_to: options.defaultTo,
    account_aliases: options.names.accounts,
    supplier_aliases: options.names.suppliers,
    create_missing_accounts: true,
    create_missing_suppliers: options.createsSuppliers,
  }),
  Controls,
  // Built from the last check, before anything is imported: `new` is what will be added, and the
  // `_to_create` counts are still intentions. The outcome line below reads `accounts_created` and
  // `suppliers_created` instead, which belong to the finished import.
  question: (check, destination) =>
    `Import ${formatWholeNumber(check.new)} transactions into ${destination}? ${check.skipped_issue_rows} problem rows and ${check.skipped_non_positive} non-positive rows will be omitted. ${check.accounts_to_create} accounts and ${check.suppliers_to_create} suppliers will be created from the sheet.`,
  checkLine: n =>
    `${n('rows')} rows · ${n('new')} new · ${n('already_imported')} already imported · ${n('skipped_issue_rows')} problem rows skipped · ${n('skipped_non_positive')} non-positive omitted · ${n('accounts_to_create')} accounts to create · ${n('suppliers_to_create')} suppliers to create`,
  outcomeLine: n =>
    `${n('imported')} transactions added; ${n('already_imported')} were already imported; ${n('skipped_issue_rows')} problem rows and ${n('skipped_non_positive')} non-positive rows were omitted; ${n('accounts_created')} accounts and ${n('suppliers_created')} suppliers created.`,
}

/**
 * Hoisting lets TRANSACTION_IMPORT above refer to this function while the module loads; a const in
 * its place would throw there.
 */
function Controls(props: ControlsProps) {
  const { flow, saved, isLoadingNames, choose } = props
  // Both default selects share this list. The ids become strings to match the values kept in the
  // flow, so account 12 is `'12'`, and the empty value stands for having no default.
  const accounts = [
    { value: '', label: 'No default' },
    ...saved.accounts.map(({ id, name }) => ({ value: String(id), label: name })),
  ]
  // Counts over the cells of the column now mapped to `amount`. At 0 the toggle is not rendered,
  // though `omits` in the flow keeps its value and is still sent.
  const nonPositive = cellsOf(flow, 'amount').filter(isNonPositive).length
  return (
    <>
      <Fields>
        <Select
          label="Default From account if blank"
          options={accounts}
          value={flow.defaultFrom}
          onChange={defaultFrom => choose({ defaultFrom })}
        />
        <Select
          label="Default To account if blank"
          options={accounts}
          value={flow.defaultTo}
          onChange={defaultTo => choose({ defaultTo })}
        />
      </Fields>
      <NameList {...props} kind="accounts">
        An exact name uses the saved account; a missing name creates a new Asset account. Choose a saved
        account to override either result. If multiple saved accounts have the exact name, choose one.
      </NameList>
      {isLoadingNames && <Note role="status">Loading saved accounts and suppliers…</Note>}
      <NameList {...props} kind="suppliers">
        Exact names use saved suppliers. Missing names are created from the sheet. Choose a saved supplier to
        override either result; duplicate exact names need a choice.
      </NameList>
      {nonPositive > 0 && (
        <ToggleRow
          label={`Omit ${formatWholeNumber(nonPositive)} rows with zero or negative amounts. The Transactions table accepts positive amounts only; omitted rows remain in the file for separate review.`}
          checked={flow.omits}
          onChange={omits => choose({ omits })}
        />
      )}
    </>
  )
}
