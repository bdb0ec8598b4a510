/*
 * Runs a sheet import from the chosen file to the finished import, for whichever kind of sheet the
 * description defines. A file is parsed first, its columns are matched automatically, a dry run
 * checks the rows, and only a checked flow can be imported, after a confirmation. Each step posts
 * through one helper, which dispatches a failure itself and returns null so that its caller just
 * stops. The state lives in the flow reducer, while the saved names are read separately for the
 * selected business and branch.
 */
import { useEffect, useReducer, useRef } from 'react'
import {
  checkSheetMapping,
  type SavedNames,
  type SheetImportCheck,
  type SheetImportOutcome,
} from '../../../../common/console/sheetImports'
import {
  autoMapColumns,
  isSheetName,
  MOST_SHEET_BYTES,
  NO_SHEET,
  SHEET_TOO_LARGE,
  type SheetReadResult,
} from '../../../../common/console/sheets'
import { useReading } from '../../../foundation/reading/useReading'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { withQuery } from '../../console/requests'
import { askPatiently, dataOf, messageOf } from '../../tenants/askPatiently'
import type { TenantSelection } from '../../tenants/selection'
import { formOf } from '../formOf'
import type { SheetImport } from './description'
import { nextFlow, START } from './flow'

const BACK_OFFICE = '/api/v1/backoffice/'
const SIGNED_OUT = 'Sign in as platform super admin.'

export type SheetImportTool = ReturnType<typeof useSheetImport>

export function useSheetImport(
  description: SheetImport,
  { selectedBusiness: business, selectedBranch: branch }: TenantSelection,
) {
  const { prefix, fields, words } = description
  const [flow, dispatch] = useReducer(nextFlow, START)
  // Falsy until both a business and a branch are selected. Spreading it into a form then adds no
  // ids.
  const destination = business && branch && { business_id: business.id, branch_id: branch.id }
  // A string compares by value, so the effect and the reading below react to changed ids and not
  // to a new object for the same tenant: business 3 and branch 7 give `3 7`.
  const place = `${business?.id} ${branch?.id}`
  useEffect(() => dispatch({ type: 'destinationChanged' }), [place])

  const names = useReading<SavedNames>(place, {
    async read(signal) {
      if (!destination) return {}
      try {
        const path = withQuery(`${BACK_OFFICE}transactions/import-accounts`, destination)
        const answer = await askPatiently<SavedNames>(path, { signal }, SIGNED_OUT)
        // A refusal gets the description's own sentence. Other failures make `dataOf` throw, and
        // the catch below prefers the message of that error to `namesFailed`.
        return answer.failure === 'refused' ? { error: words.namesRefused } : { data: dataOf(answer) }
      } catch (error) {
        return { error: messageOf(error, words.namesFailed) }
      }
    },
    follow: () => () => {},
  })

  const posting = useRef<AbortController>(null)
  // Leaving the component aborts the request that was posted last.
  useEffect(() => () => posting.current?.abort(), [])

  async function post<Answer>(operation: string, form: Record<string, unknown>, fallback: string) {
    posting.current = new AbortController()
    let said: Partial<SheetReadResult> = {}
    try {
      const call = { body: formOf(form), signal: posting.current.signal }
      const answer = await askPatiently<Answer>(BACK_OFFICE + prefix + operation, call, SIGNED_OUT)
      // Kept before `dataOf` can throw, so that the catch can still find the sheet names in a
      // failed answer. `Object` turns null or undefined into an empty object, which makes the
      // property reads there possible.
      said = Object(answer.data)
      return dataOf(answer, `Request failed (${answer.status}).`)
    } catch (error) {
      // A workbook whose first sheet cannot be read still offers its others.
      const sheets = said.sheets && { sheets: said.sheets, sheet: said.sheet ?? '' }
      dispatch({ type: 'failed', error: messageOf(error, fallback), sheets })
      return null
    }
  }

  async function readImportSheet(file: File | null | undefined, sheet = '', headerRow = 1): Promise<void> {
    // The checks run from cheap to costly: an unsuitable name or size is reported before any
    // upload starts.
    if (!file || flow.busy) return
    if (!isSheetName(file.name)) return dispatch({ type: 'failed', error: NO_SHEET })
    if (file.size > MOST_SHEET_BYTES) return dispatch({ type: 'failed', error: SHEET_TOO_LARGE })
    dispatch({ type: 'reading', file })
    const form = { file, header_row: headerRow, sheet: sheet || undefined }
    const result = await post<SheetReadResult>('parse', form, 'Could not read this file.')
    if (!result) return
    const mapping = autoMapColumns(fields, result.columns)
    dispatch({ type: 'read', result, headerRow, mapping, resets: description.resetsAfterRead })
  }

  // Validation and import differ only in `dry_run` and the busy text, so the rows are judged under
  // the same settings with which they are imported.
  function submit<Answer>(isDryRun: boolean) {
    dispatch({ type: 'sending', busy: isDryRun ? 'Validating rows…' : words.importing })
    // The dispatch above does not alter this `flow`, which belongs to the render that called
    // `submit`.
    const { file, mapping, sheet, headerRow, omits, overrides, skipped } = flow
    const sheetFields = { file, mapping, ...destination, sheet, header_row: headerRow, dry_run: isDryRun }
    // Spread last, so these keys win over equal ones from the description's `formFields`.
    const corrections = { skip_non_positive: omits, row_overrides: overrides, skip_rows: skipped }
    return post<Answer>(
      'import',
      { ...sheetFields, ...description.formFields(flow), ...corrections },
      words.failed,
    )
  }

  async function validate(): Promise<void> {
    const check = await submit<SheetImportCheck>(true)
    if (check) dispatch({ type: 'checked', check })
  }

  async function importRows(): Promise<void> {
    // The question needs the counts of a check, so without one nothing is asked or sent.
    if (!flow.check) return
    const text = description.question(flow.check, `${business?.business_name} / ${branch?.branch_name}`)
    if (!(await confirmDialog({ title: words.name, text, confirm: 'Import' }))) return
    const outcome = await submit<SheetImportOutcome>(false)
    if (!outcome) return
    dispatch({ type: 'imported', outcome })
    // What it has created is a saved name from now on.
    names.forms.onRetry()
  }

  // Recomputed on each render, so a changed mapping takes effect on `mayValidate` at once.
  // Importing needs a valid check with at least one new row: a valid one with 0 new rows does not
  // qualify.
  const mappingFaults = checkSheetMapping(fields, flow.mapping, flow.columns)
  return {
    ...{ flow, dispatch, names, mappingFaults, readImportSheet, validate, importRows },
    isLoadingNames: Boolean(destination) && names.forms.status === 'loading',
    mayValidate: mappingFaults.length === 0 && names.data !== undefined,
    mayImport: Boolean(flow.check?.valid && flow.check.new > 0),
  }
}
