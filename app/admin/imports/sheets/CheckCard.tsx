/*
 * Shows what the validation of a sheet found. Bills that already exist in another branch take over
 * the whole card; otherwise it gives the summary line, followed by warnings about differing bills,
 * omitted rows and row errors where there are any. It only displays the check and changes nothing.
 */
import type { SheetImportCheck } from '../../../../common/console/sheetImports'
import { Message } from '../../../ui/form/Message'
import { formatWholeNumber } from '../../console/format'
import type { TenantSelection } from '../../tenants/selection'
import { Folded, Note, Step } from '../parts'
import { grouped, type SheetImport } from './description'

interface Props {
  check: SheetImportCheck
  description: SheetImport
  selection: TenantSelection
}

export function CheckCard({ check, description, selection }: Props) {
  // A conflict concerns the destination rather than single rows, so the advice to fix rows is not
  // shown beside it.
  if (check.target_conflicts) return <ConflictCard check={check} selection={selection} />
  const count = grouped(check)
  // Errors and rows are counted apart, because one row can carry several messages: seven errors
  // may lie in three rows. `Boolean` matters for the differences, since React would print a bare
  // 0. When 120 rows were omitted and 50 are listed, the note says that the list is cut.
  return (
    <Step title={check.valid ? 'Ready to import' : 'Fix these rows before importing'}>
      <Note role="status">{description.checkLine(count)}</Note>
      {Boolean(check.existing_differences) && (
        <Message isFault>
          {count('existing_differences')} existing bills have a different date or amount in this file.
          Existing records will be left unchanged. Review the date column carefully: Excel may have converted
          day/month values.
        </Message>
      )}
      {check.skipped_rows.length > 0 && (
        <Folded summary="Review omitted sheet rows">
          <Note>
            {check.skipped_rows.join(', ')}
            {check.skipped_non_positive > check.skipped_rows.length && ' (first 50 shown)'}
          </Note>
        </Folded>
      )}
      {check.error_count > 0 && (
        <Message isFault>
          {count('error_count')} issue(s) across {formatWholeNumber(check.issues.length)} rows.{' '}
          {description.words.advice}
        </Message>
      )}
    </Step>
  )
}

function ConflictCard({ check, selection: { businesses, branches } }: Omit<Props, 'description'>) {
  // Businesses and branches are looked up by id in the selection's lists; one that is not found,
  // or has an empty name, is shown by its number. The key joins both ids, as one business can
  // appear with several branches.
  return (
    <Step role="alert" title="These bills are already in another branch">
      <p className="text-sm text-bad">
        {formatWholeNumber(check.target_conflicts)} Bill IDs from this file already exist outside the selected
        business and branch. The selected import destination has not changed. If the destination below is
        wrong, change Business and Branch at the top, then validate again.
      </p>
      <ul className="[overflow-wrap:anywhere]">
        {check.other_targets?.map(({ business_id, branch_id, count }) => (
          <li key={`${business_id} ${branch_id}`}>
            {businesses.find(({ id }) => id === business_id)?.business_name || `Business #${business_id}`} /{' '}
            {branches.find(({ id }) => id === branch_id)?.branch_name || `Branch #${branch_id}`} ·{' '}
            {formatWholeNumber(count)} existing bills
          </li>
        ))}
      </ul>
      <Note>No bills were imported by this validation.</Note>
    </Step>
  )
}
