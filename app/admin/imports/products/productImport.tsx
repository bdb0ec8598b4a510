/*
 * Holds the state of one product import and the steps that change it: read a file, map its
 * columns, confirm, send in batches, then finish or reset. A reading fills the rows and calls
 * `remap`, which builds the review; a confirmed review becomes the checkpoint's product list, and
 * `runImportBatches` moves that checkpoint on. `status`, `checkpoint` and `isImporting` serve as
 * locks, so that a reading and an import cannot overlap. After a pause or a failure the checkpoint
 * stays, and the same call that started the import continues it.
 */
import { createStore } from 'zustand'
import {
  type ImportRow,
  isSheetName,
  type Mapping,
  MOST_SHEET_BYTES,
  SHEET_TOO_LARGE,
  type SheetImportColumn,
} from '../../../../common/console/sheets'
import type { TenantBranch, TenantBusiness } from '../../../../common/console/tenants'
import { formatQuantity, formatRupeesCompact } from '../../../../common/money'
import { runInSlices } from '../../../storage/database/pacing'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { formatWholeNumber } from '../../console/format'
import { messageOf } from '../../tenants/askPatiently'
import { type ImportCheckpoint, runImportBatches, sendRefreshNotice } from './batches'
import { readProductFile } from './readProductFile'
import { buildMappedProducts, type ImportReview, type NegativeStock } from './review'

export interface ProductImportState {
  fileName: string
  /**
   * Null for files that are not sheets, which hides the sheet options.
   */
  sheetFile: File | null
  sheets: string[]
  sheet: string
  headerRow: number | null
  /** What is being read; empty when nothing is. */
  status: string
  error: string
  rows: ImportRow[]
  columns: SheetImportColumn[]
  mapping: Mapping
  negativeStock: NegativeStock
  /** The last one that is ready. While `isReviewing` it is that of an earlier mapping. */
  review: ImportReview | null
  isReviewing: boolean
  /**
   * Holds for the current mapping only: `remap` and a new file take it back.
   */
  isConfirmed: boolean
  checkpoint: ImportCheckpoint | null
  /**
   * A copy of the checkpoint's offset. Batches change the checkpoint in place, so setting this
   * number is what makes the page redraw.
   */
  saved: number
  isImporting: boolean
  isPauseWanted: boolean
  outcome: {
    count: number
    businessName: string
    branchName: string
    totalQty: number
    refreshed: boolean
  } | null
}

/**
 * What a new file or a reset clears. The choice for negative stock is not among it and so carries
 * over to the next file.
 */
const NO_ROWS = {
  rows: [],
  columns: [],
  review: null,
  isConfirmed: false,
  checkpoint: null,
  saved: 0,
  outcome: null,
  error: '',
}

export type ProductImport = ReturnType<typeof createProductImport>

export function createProductImport() {
  const store = createStore<ProductImportState>(() => ({
    ...NO_ROWS,
    ...{ fileName: '', sheetFile: null, sheets: [], sheet: '', headerRow: 1, status: '' },
    ...{ mapping: {}, negativeStock: 'keep', isReviewing: false, isImporting: false, isPauseWanted: false },
  }))
  const { getState: get, setState: set } = store
  let reading = new AbortController()
  // Counts the calls of `remap`, so that a late result can be told from the latest one.
  let reviews = 0

  async function remap(changes: Partial<ProductImportState>): Promise<void> {
    const turn = ++reviews
    // Stored before the state is read below, so the review is built from the new choices. The
    // confirmation goes at once, not when the review is ready; otherwise an outdated one could
    // still be imported in between.
    set({ ...changes, isReviewing: true, isConfirmed: false, outcome: null })
    const { rows, mapping, negativeStock } = get()
    // Runs in slices to keep the page responsive, which means other changes can happen before it
    // ends.
    const review = await runInSlices(buildMappedProducts(rows, mapping, negativeStock))
    // Two quick changes get turns 1 and 2; when the first one ends, 1 is no longer the latest and
    // its review is dropped. The rows are compared too, because a new file replaces them before
    // its own `remap` is called.
    if (turn === reviews && rows === get().rows) set({ review, isReviewing: false })
  }

  async function readImportFile(file: File | null | undefined, sheet = '', headerRow = 1): Promise<void> {
    // Rows must not change under an unfinished import, and a second reading must not mix with the
    // first.
    if (!file || get().checkpoint || get().status) return
    // Refused before anything is cleared, so the file loaded earlier stays usable.
    if (file.size > MOST_SHEET_BYTES) return set({ error: SHEET_TOO_LARGE })
    const sheetFile = isSheetName(file.name) ? file : null
    // The old rows and review go before the reading starts, so a failed reading leaves nothing of
    // the previous file to import. The status set here also locks out further readings.
    set({ ...NO_ROWS, fileName: file.name, sheetFile, headerRow, status: 'Analyzing document...' })
    reading = new AbortController()
    try {
      // The reader reports its progress straight into the store through `tell`. `remap` is awaited
      // as well, so the lock holds until the first review is ready.
      await remap(await readProductFile(file, { sheet, headerRow, signal: reading.signal, tell: set }))
    } catch (error) {
      set({ error: messageOf(error, 'Failed to parse file') })
    }
    // Reached after success and failure alike; without it no further file could be read.
    set({ status: '' })
  }

  // Gives the first reason why the import cannot go on, or '' when there is none. It is asked on
  // continuing too, as the selection may have changed since the start.
  function hindrance(business: TenantBusiness, branch: TenantBranch): string {
    const { rows, isConfirmed, review, checkpoint } = get()
    if (branch.business_id !== business.id)
      return 'The selected branch does not belong to this business. Please select its branch again.'
    if (rows.length === 0) return 'No products to import. Please upload or extract a document first.'
    if (!isConfirmed || review?.errors.length)
      return 'Review and confirm a valid column mapping before importing.'
    // Comparing the branch is enough, since the check above has tied it to its business.
    const hasMoved = checkpoint && checkpoint.target.branch_id !== branch.id
    return hasMoved ? 'Return to the original business and branch to continue this import.' : ''
  }

  async function startOrContinueImport(
    business: TenantBusiness | null,
    branch: TenantBranch | null,
  ): Promise<void> {
    const { review, isImporting, status, negativeStock, checkpoint: held } = get()
    // A second press during a run would send the same batches twice.
    if (isImporting || status) return
    if (!business) return set({ error: 'Please select a Business first.' })
    if (!branch) return set({ error: 'Please select a Branch first.' })
    const error = hindrance(business, branch)
    if (error || !review) return set({ error })
    const names = { businessName: business.business_name, branchName: branch.branch_name }
    // A continued import was confirmed at its start and is not asked about again.
    if (!held && !(await confirmImport(review, names, negativeStock))) return

    const target = { business_id: business.id, branch_id: branch.id }
    // A held checkpoint is taken up as it is, with its offset and batch ids. The batch that got no
    // clear answer is thus sent again under the same id, not as a new one.
    const checkpoint = held ?? { products: review.products, offset: 0, ids: new Map(), target }
    set({
      checkpoint,
      saved: checkpoint.offset,
      isImporting: true,
      isPauseWanted: false,
      error: '',
      outcome: null,
    })
    // A pause gives false: no outcome is set and the checkpoint stays for Continue. A failure
    // keeps it too. If the second batch of 500 out of 1200 fails, the message gives 500 of 1200 as
    // confirmed, and the next run begins at product 501.
    try {
      if (
        await runImportBatches(
          checkpoint,
          () => get().isPauseWanted,
          () => set({ saved: checkpoint.offset }),
        )
      ) {
        // A failed notice gives false and does not throw, so products already saved are not
        // reported as a failed import.
        const refreshed = await sendRefreshNotice(checkpoint)
        const outcome = { count: checkpoint.offset, ...names, totalQty: review.totals.quantity, refreshed }
        // Both in one step: the page goes from progress to outcome, and the file and mapping are
        // unlocked.
        set({ outcome, checkpoint: null })
      }
    } catch (error) {
      const counts = [checkpoint.offset, checkpoint.products.length].map(formatWholeNumber).join(' / ')
      set({
        error: `${messageOf(error, 'Import failed')} Confirmed: ${counts}. Keep this page open and use Continue import.`,
      })
    }
    // Runs after an end, a pause or a failure, so that Continue and Reset become available.
    set({ isImporting: false })
  }

  async function reset(): Promise<void> {
    const text = `${formatWholeNumber(get().saved)} products are confirmed saved. The last attempted batch may also have saved. Resetting loses this retry checkpoint. Continue import is safer after a connection failure.`
    // Clearing the checkpoint also drops its batch ids. Importing the same file afterwards is a
    // new import with new ids, which is why the user is asked first.
    if (await confirmDialog({ title: 'Reset anyway?', text, confirm: 'Reset', danger: true }))
      set({ ...NO_ROWS, fileName: '', sheetFile: null })
  }

  /** The batch on its way is completed; no other follows. */
  function close(): void {
    // The loop looks at this before each batch. A request already sent cannot be taken back, but
    // its answer is still counted.
    set({ isPauseWanted: true })
    reading.abort()
  }

  return { store, set, remap, readImportFile, startOrContinueImport, reset, close }
}

function confirmImport(
  { products, totals, negativeStockCount }: ImportReview,
  { businessName, branchName }: { businessName: string; branchName: string },
  negativeStock: NegativeStock,
): Promise<boolean> {
  // The figures come from the same review whose products are sent. Declining gives false, and the
  // import returns before it has changed any state.
  return confirmDialog({
    title: 'Import products',
    text: (
      <div className="[overflow-wrap:anywhere]">
        <p className="mb-3">
          Import {products.length} mapped products with total stock of {formatQuantity(totals.quantity)} units
          into {businessName} (Branch: {branchName})?
        </p>
        <p>Mapped Cost Value: {formatRupeesCompact(totals.cost)}</p>
        <p>Mapped Sale Value: {formatRupeesCompact(totals.sale)}</p>
        <p>
          Negative stock: {negativeStock === 'zero' ? 'change to 0' : 'keep as in file'} (
          {formatWholeNumber(negativeStockCount)} rows).
        </p>
      </div>
    ),
    confirm: 'Import',
  })
}
