/*
 * Holds the whole state of a sheet import and the rules by which each step changes it. `nextFlow`
 * lays the changes of a step over the old state without altering it, so what a step does not
 * mention is kept. Most of the care goes into what a step must clear: the further back a change
 * reaches, the more of the later results it removes.
 */
import type {
  NameKind,
  SheetImportCheck,
  SheetImportIssue,
  SheetImportOutcome,
} from '../../../../common/console/sheetImports'
import { cellText, type Mapping, type SheetReadResult } from '../../../../common/console/sheets'

/** What is chosen beside the mapping. Saved records are named by their id as text, none by an empty one. */
export interface Options {
  /** By the name in the sheet: empty for the automatic result, "create", or a saved record. */
  names: Record<NameKind, Record<string, string>>
  createsSuppliers: boolean
  omits: boolean
  defaultFrom: string
  defaultTo: string
  blankSupplier: string
}

export interface Flow extends SheetReadResult, Options {
  file: File | null
  headerRow: number | null
  mapping: Mapping
  /** By sheet row and field. */
  overrides: Record<number, Record<string, string>>
  /**
   * Row numbers of the sheet, as in the issues, not indexes into `rows`.
   */
  skipped: number[]
  /** What is running; empty when nothing is. */
  busy: string
  error: string
  check: SheetImportCheck | null
  issues: SheetImportIssue[]
  outcome: SheetImportOutcome | null
}

export type Step =
  | { type: 'reading'; file: File }
  | { type: 'read'; result: SheetReadResult; headerRow: number; mapping: Mapping; resets: Partial<Options> }
  | { type: 'sheetChanged'; to: Partial<Pick<Flow, 'sheet' | 'headerRow'>> }
  | { type: 'mapped'; field: string; column: string }
  | { type: 'destinationChanged' }
  | { type: 'chosen'; options: Partial<Options> }
  | { type: 'overridden'; row: number; field: string; text: string }
  | { type: 'skipped'; row: number; isSkipped: boolean }
  | { type: 'allSkipped' }
  | { type: 'sending'; busy: string }
  | { type: 'checked'; check: SheetImportCheck }
  | { type: 'imported'; outcome: SheetImportOutcome }
  | { type: 'failed'; error: string; sheets?: Pick<Flow, 'sheets' | 'sheet'> }

// Each holds the one before: a check never outlives what it has checked.
const NO_VERDICT = { check: null, outcome: null, error: '' }
/**
 * Leaves corrections and skipped rows in place, which is why a changed option does not cost the
 * user any edits.
 */
const NO_ISSUES = { ...NO_VERDICT, issues: [] }
/**
 * Corrections are stored by field, so they go once a field may point to another column.
 */
const NO_CORRECTIONS = { ...NO_ISSUES, overrides: {}, skipped: [] }
const NO_ROWS = { ...NO_CORRECTIONS, rows: [], columns: [] }

const NO_NAMES = { names: { accounts: {}, suppliers: {} }, createsSuppliers: true }
/**
 * Ids of saved records picked for one destination are dropped when the destination changes.
 */
const NO_SAVED_RECORDS = { ...NO_NAMES, defaultFrom: '', defaultTo: '', blankSupplier: '' }

export const START: Flow = {
  ...NO_ROWS,
  ...NO_SAVED_RECORDS,
  ...{ file: null, sheets: [], sheet: '', headerRow: 1, mapping: {}, omits: false, busy: '' },
}

export const nextFlow = (flow: Flow, step: Step): Flow => ({ ...flow, ...changesOf(flow, step) })

function changesOf(flow: Flow, step: Step): Partial<Flow> {
  switch (step.type) {
    // The sheet names survive when the same file is read again, so the user can still switch
    // sheets; another file clears them.
    case 'reading':
      return {
        ...NO_ROWS,
        file: step.file,
        busy: 'Reading file…',
        ...(step.file !== flow.file && { sheets: [] }),
      }
    case 'read':
      // Relies on `reading` having cleared the old corrections and verdict, as it does not do so
      // itself. `resets` comes after the default names and so wins over them.
      return {
        ...step.result,
        ...NO_NAMES,
        ...step.resets,
        headerRow: step.headerRow,
        mapping: step.mapping,
        busy: '',
      }
    case 'sheetChanged':
      return { ...NO_ROWS, ...step.to }
    case 'mapped':
      return { ...NO_CORRECTIONS, mapping: { ...flow.mapping, [step.field]: step.column } }
    case 'destinationChanged':
      return { ...NO_CORRECTIONS, ...NO_SAVED_RECORDS }
    case 'chosen':
      return { ...NO_ISSUES, ...step.options }
    case 'overridden': {
      // Copies the row's earlier corrections, so that fixing a second field keeps the first.
      // Spreading undefined is harmless for a row without any.
      const ofRow = { ...flow.overrides[step.row], [step.field]: step.text }
      return { ...NO_VERDICT, overrides: { ...flow.overrides, [step.row]: ofRow } }
    }
    case 'skipped': {
      // Taking the row out first prevents duplicates: with [4, 7], skipping 7 again gives [4, 7],
      // and undoing it gives [4].
      const others = flow.skipped.filter(row => row !== step.row)
      return { ...NO_VERDICT, skipped: step.isSkipped ? [...others, step.row] : others }
    }
    // `issues` stays, so the rows remain listed and single ones can be taken back. The set merges
    // rows that were already skipped.
    case 'allSkipped':
      return {
        check: null,
        outcome: null,
        skipped: [...new Set([...flow.skipped, ...flow.issues.map(({ row }) => row)])],
      }
    case 'sending':
      return { busy: step.busy, error: '' }
    case 'checked':
      return { check: step.check, issues: step.check.issues, outcome: null, busy: '' }
    case 'imported':
      return { ...NO_ISSUES, outcome: step.outcome, busy: '' }
    // `sheets` is optional; when given, the sheet names are stored despite the failure, and the
    // user can pick another one.
    case 'failed':
      return { error: step.error, busy: '', ...step.sheets }
  }
}

/** The texts of a field's column, row by row; none while it is not mapped. */
export const cellsOf = ({ rows, mapping }: Pick<Flow, 'rows' | 'mapping'>, field: string) =>
  mapping[field] ? rows.map(row => cellText(row, mapping[field])) : []
