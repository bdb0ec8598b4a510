/*
 * Lets the user match each import field to a column of the sheet. Samples gathered from the rows
 * label the choices, and the fields are sorted into those still to select, clearance fields that
 * can fall back on a calculated amount, and confirmed ones. A choice goes to the owner as a
 * complete new mapping, and the groups are worked out afresh when it comes back through the props.
 * Because a selector can change groups that way, the panel also looks after the keyboard focus.
 */
import { type ReactNode, type Ref, useEffect, useMemo, useRef } from 'react'
import {
  type ColumnSample,
  collectColumnSamples,
  isMappingConfirmed,
} from '../../../../common/imports/columnMapping'
import type { LoadListRow } from '../../../../common/imports/loadList'
import {
  COLUMN_MAPPING_FIELDS,
  type ColumnMapping,
  type MappingField,
} from '../../../../common/imports/mappingFields'
import { Card } from '../../../ui/controls/Card'
import { Select } from '../../../ui/controls/Select'
import { SourceValues } from '../card/RowDetails'

interface ColumnMappingPanelProps {
  /** As they were read. */
  rows: readonly LoadListRow[]
  mapping: ColumnMapping
  /**
   * Appears only in the sentence about the default; nothing is calculated with it here.
   */
  clearanceRate: number
  disabled: boolean
  /**
   * Gets the whole mapping, not just the changed field, so the owner can put it in place of the
   * old one.
   */
  onChange: (mapping: ColumnMapping) => void
}

type Described = (typeof COLUMN_MAPPING_FIELDS)[number]

/**
 * A column without samples gives the empty text, which the fallbacks "Empty" and "No sample value"
 * rely on.
 */
const samplesOf = ({ samples }: ColumnSample) => samples.join(' | ')

/** Says in which column of the supplier's sheet each field lies, and asks where that could not be told. */
export function ColumnMappingPanel({
  rows,
  mapping,
  clearanceRate,
  disabled,
  onChange,
}: ColumnMappingPanelProps) {
  // Gathering walks the rows, so it is repeated only when the owner passes another rows array, not
  // at every render.
  const columns = useMemo(() => collectColumnSamples(rows), [rows])
  const confirmedSummary = useRef<HTMLElement>(null)
  const hasMoved = useRef(false)
  // The selector has left for a folded section, and would take the focus with it.
  useEffect(() => {
    // Waits for the new mapping to be rendered, as the confirmed section may not exist before its
    // first field arrives. The flag is then lowered, so that a later change from elsewhere does
    // not pull the focus away.
    if (hasMoved.current) confirmedSummary.current?.focus()
    hasMoved.current = false
  }, [mapping])

  // The mapping may name a column the sheet does not have. Nothing is found then, and the selector
  // shows "Choose column / not identified".
  const columnFor = (field: MappingField) => columns.find(({ column }) => column === mapping[field])
  const confirmed = COLUMN_MAPPING_FIELDS.filter(({ field }) => isMappingConfirmed(field, mapping, columns))
  // A clearance field counts here when it has no column, or one without a single sample, because
  // the amount can then be calculated. It is not reported as needing a selection.
  const defaults = COLUMN_MAPPING_FIELDS.filter(
    ({ field }) => field.startsWith('clearance') && !columnFor(field)?.samples.length,
  )
  // Whatever is in neither group still has to be selected. With 10 fields, 6 confirmed and 2 other
  // defaults, the title reads "2 to select".
  const open = COLUMN_MAPPING_FIELDS.filter(one => !confirmed.includes(one) && !defaults.includes(one))
  // Samples are cut to 100 characters to keep the options short; the help under a selector shows
  // them in full.
  const options = [
    { value: '', label: 'Choose column / not identified' },
    ...columns.map(one => ({
      value: one.column,
      label: `${one.column} · ${one.label} · ${samplesOf(one).slice(0, 100) || 'Empty'}`,
    })),
  ]

  function choose(field: MappingField, column: string) {
    // The chosen column itself is noted under __confirmed, not a mere yes, and the notes of the
    // other fields are kept.
    const next = { ...mapping, [field]: column, __confirmed: { ...mapping.__confirmed, [field]: column } }
    // True only when this choice turns an unconfirmed field into a confirmed one. Swapping the
    // column of a field that stays confirmed leaves its selector where it is, so the focus needs
    // no help. It is set before onChange, since the effect reads it after the resulting render.
    hasMoved.current =
      !isMappingConfirmed(field, mapping, columns) && isMappingConfirmed(field, next, columns)
    onChange(next)
  }

  const selectors = (fields: readonly Described[]) => (
    <div className="grid grid-cols-1 items-start gap-3 [overflow-wrap:anywhere] sm:grid-cols-2 wide:grid-cols-3">
      {fields.map(({ field, label }) => {
        const found = columnFor(field)
        return (
          <Select
            key={field}
            {...{ label, options, disabled }}
            value={found?.column ?? ''}
            help={
              found
                ? `${found.column} · ${found.label}: ${samplesOf(found) || 'No sample value'}`
                : 'Not identified — select a source column.'
            }
            onChange={column => choose(field, column)}
          />
        )
      })}
    </div>
  )

  return (
    <Card
      collapsible
      defaultOpen={open.length > 0}
      title={`Field mapping · ${open.length > 0 ? `${open.length} to select` : 'Complete'}`}
    >
      <div className="grid grid-cols-1 gap-3">
        <p className="text-sm text-muted">
          Select the original Excel column for each field. Each option shows its letter, field name and sample
          values. Changes are saved for this file.
        </p>
        {open.length > 0 ? (
          <>
            <h3 className="font-semibold">Needs selection ({open.length})</h3>
            {selectors(open)}
          </>
        ) : (
          <p>No field selections are needed.</p>
        )}
        {defaults.length > 0 && (
          <Fold title={`Clearance defaults (${defaults.length})`}>
            <p className="text-sm text-muted">
              When the clearance amount is missing, it is calculated as T.CBM × Rs.{' '}
              {clearanceRate.toLocaleString('en-US')} per CBM.
            </p>
            {selectors(defaults)}
          </Fold>
        )}
        {confirmed.length > 0 && (
          <Fold ref={confirmedSummary} title={`Confirmed mappings (${confirmed.length})`}>
            {selectors(confirmed)}
          </Fold>
        )}
        <Fold title="View original Excel data (first 3 items)">
          {rows.slice(0, 3).map(row => (
            <SourceValues
              key={row.id}
              title={`Row ${row.row} · ${row.code}`}
              fields={row.sourceRows[0]?.fields ?? []}
              termOf={({ column, label }) => `${column} · ${label}`}
            />
          ))}
        </Fold>
      </div>
    </Card>
  )
}

function Fold({ title, children, ref }: { title: string; children: ReactNode; ref?: Ref<HTMLElement> }) {
  // The ref goes to the summary because that can take the focus even while the section is folded,
  // which the selectors inside cannot.
  return (
    <details className="border-t border-line pt-2">
      <summary ref={ref} className="cursor-pointer rounded-small py-2 font-semibold">
        {title}
      </summary>
      <div className="mt-2 grid grid-cols-1 gap-3">{children}</div>
    </details>
  )
}
