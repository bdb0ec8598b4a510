/*
 * Defines what an import must supply for the shared panel to run it: fields, words, form values,
 * extra controls and the functions that write its result lines. Those functions receive a lookup
 * that returns counts already formatted, so they only put sentences together.
 */
import type { ComponentType } from 'react'
import type {
  SavedNames,
  SheetImportCheck,
  SheetImportOutcome,
} from '../../../../common/console/sheetImports'
import type { ImportField } from '../../../../common/console/sheets'
import { formatWholeNumber } from '../../console/format'
import type { TenantSelection } from '../../tenants/selection'
import type { Flow, Options } from './flow'

export interface ControlsProps {
  flow: Flow
  saved: SavedNames
  isLoadingNames: boolean
  /**
   * Takes only the options that change. They are merged one level deep, so `names` must be handed
   * over complete.
   */
  choose: (options: Partial<Options>) => void
}

/** All that sets one import of a spreadsheet apart from the other. */
export interface SheetImport {
  prefix: string
  fields: readonly ImportField[]
  words: Record<
    | 'name'
    | 'heading'
    | 'introduction'
    | 'mappingHeading'
    | 'mappingText'
    | 'things'
    | 'importing'
    | 'failed'
    | 'namesRefused'
    | 'namesFailed'
    | 'advice',
    string
  >
  resetsAfterRead: Partial<Options>
  /** Its own fields of the form. */
  formFields: (options: Options) => Record<string, unknown>
  /** Below the mapping. */
  Controls: ComponentType<ControlsProps>
  /** Above the buttons. */
  lastLine?: (selection: TenantSelection) => string
  question: (check: SheetImportCheck, destination: string) => string
  checkLine: (counts: Grouped<SheetImportCheck>) => string
  outcomeLine: (counts: Grouped<SheetImportOutcome>) => string
}

type Grouped<Counts> = (name: keyof Counts) => string

/**
 * Binds the counts first and takes the name later: `grouped(check)('error_count')` formats
 * `check.error_count`.
 */
export const grouped =
  <Counts>(counts: Counts): Grouped<Counts> =>
  name =>
    formatWholeNumber(counts[name])
