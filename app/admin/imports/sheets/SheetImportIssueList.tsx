/*
 * Lets the user correct or skip the rows that validation complained about. The issues come from
 * the flow, and each edit or skip is dispatched as a step; the sheet's own rows stay unchanged,
 * with corrections kept beside them in `overrides`. Nothing is validated here: the user has to run
 * the validation again.
 */
import { useMemo, useState } from 'react'
import { cellText, type ImportField } from '../../../../common/console/sheets'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { TextField } from '../../../ui/form/TextField'
import { formatWholeNumber } from '../../console/format'
import { Fields, Folded, Note, Step } from '../parts'
import type { Flow, Step as FlowStep } from './flow'
import { issueFields } from './issueFields'

const SHOWN_AT_ONCE = 25

interface Props {
  fields: readonly ImportField[]
  flow: Flow
  dispatch: (step: FlowStep) => void
}

export function SheetImportIssueList({ fields, flow, dispatch }: Props) {
  const { issues, rows, mapping, overrides, skipped } = flow
  const [shown, setShown] = useState(SHOWN_AT_ONCE)
  // Issues name rows by their number in the sheet, which is not the index in `rows`, so a map
  // spares a search for each field.
  const rowsByNumber = useMemo(() => new Map(rows.map(row => [row.__sourceRow, row])), [rows])
  // Stays below the hooks, because React needs the same hooks in the same order at every render.
  if (issues.length === 0) return null

  // Called as a plain function on purpose: a component defined in here would be a new type at each
  // render, and its text fields would remount and lose focus while typing. An override wins over
  // the cell through `??`, so a value cleared to empty stays empty instead of falling back to the
  // sheet.
  const inputs = (row: number, offered: ImportField[]) => (
    <Fields>
      {offered.map(({ id, label }) => (
        <TextField
          key={id}
          label={label}
          autoComplete="off"
          disabled={skipped.includes(row)}
          value={overrides[row]?.[id] ?? cellText(rowsByNumber.get(row), mapping[id])}
          onChange={text => dispatch({ type: 'overridden', row, field: id, text })}
        />
      ))}
    </Fields>
  )

  // Skipping all covers each issue in the flow, not only the ones shown so far. A skipped row's
  // fields are disabled, but its corrections remain and return when the skip is undone.
  return (
    <Step title="Fix or skip problem rows">
      <Note>
        Enter a corrected value for a row, or skip it. Then select Validate all rows again. Skipped rows are
        not added to the database.
      </Note>
      <Button variant="quiet" className="justify-self-start" onClick={() => dispatch({ type: 'allSkipped' })}>
        Skip all {formatWholeNumber(issues.length)} problem rows
      </Button>
      {issues.slice(0, shown).map(({ row, messages }) => {
        const message = messages.join(' ')
        // The fields in `first` are open for editing at once, while `others` are folded away.
        const { first, others } = issueFields(message, fields, mapping)
        const isSkipped = skipped.includes(row)
        return (
          <section
            key={row}
            aria-label={`Sheet row ${row}`}
            className="grid grid-cols-1 gap-2 border-t border-line pt-2"
          >
            <div className="flex items-center justify-between gap-3">
              <h4 className="text-sm font-semibold">Sheet row {row}</h4>
              <ToggleRow
                label="Skip this row"
                checked={isSkipped}
                onChange={isSkipped => dispatch({ type: 'skipped', row, isSkipped })}
              />
            </div>
            <p className={classes('text-sm', isSkipped ? 'text-muted line-through' : 'text-bad')}>
              {message || 'This row needs a correction.'}
            </p>
            {inputs(row, first)}
            {others.length > 0 && (
              <Folded summary="Edit other values in this row">{inputs(row, others)}</Folded>
            )}
          </section>
        )
      })}
      {issues.length > shown && (
        <Button
          variant="quiet"
          className="justify-self-start"
          onClick={() => setShown(shown + SHOWN_AT_ONCE)}
        >
          Show more problem rows
        </Button>
      )}
    </Step>
  )
}
