/*
 * Prints or downloads the vouchers of the selected batches and records them as printed. Selecting
 * batches loads the vouchers still to be printed for the preview, but printing and downloading
 * read them once more, since that preview may be out of date. Marks are sent after the output has
 * succeeded. Actions share one wrapper, `act`, which shows the result, clears the selection and
 * reloads the list of batches.
 */
import { useEffect, useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import { counted } from '../../../../common/text/counted'
import type { GiftVoucher, VoucherBatch } from '../../../../common/vouchers/voucher'
import { usePermissions } from '../../../auth/permissions'
import { flushPrintMarkQueue, markVouchersPrinted } from '../../../data/vouchers/printMarks'
import { getBatchVouchers } from '../../../data/vouchers/vouchers'
import { keepWindowDuring } from '../../../foundation/askBeforeUnload'
import { showToast } from '../../../foundation/events'
import { useServer } from '../../../foundation/reading/useServer'
import { useLive } from '../../../storage/live/useLive'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { print as printer } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { BatchList } from './batches/BatchList'
import { vouchersToPrint } from './batches/batchRules'
import { Pages } from './batches/Pages'
import { useVoucherDesign } from './design/useVoucherDesign'
import { downloadVouchersPdf, printVouchers } from './sheets/printVouchers'
import { voucherPageCount } from './sheets/voucherSheets'

/**
 * Takes the vouchers of all chosen batches as one run, not batch by batch.
 */
const countPages = (vouchers: readonly GiftVoucher[]) => counted(voucherPageCount(vouchers.length), 'page')

/**
 * Requests for all batches start together, yet the result follows the order of `batches`, because
 * `Promise.all` keeps it. If one request fails the whole read fails, so a caller never gets part
 * of a selection.
 */
async function readVouchers(batches: readonly VoucherBatch[], canReprint: boolean): Promise<GiftVoucher[]> {
  const lists = batches.map(async batch =>
    vouchersToPrint(batch, await getBatchVouchers(batch.id), canReprint),
  )
  return (await Promise.all(lists)).flat()
}

/** Prints whole batches, and keeps track of which are on paper. */
export function VoucherBatchPrintPage({ onOpenLayout }: { onOpenLayout: () => void }) {
  const { options } = useVoucherDesign()
  const canReprint = usePermissions().hasPermission('gift_vouchers', 'reprint')
  const { data, forms, reload } = useServer<{ batches: VoucherBatch[] }>('/api/v1/gift-vouchers/batches')
  const [selected, setSelected] = useState<number[]>([])
  // Undefined means that no PDF is being made. This differs from 0, which already shows the
  // progress line.
  const [pagesDone, setPagesDone] = useState<number>()
  const { isBusy, fault, run } = useTask()
  const batches = data?.batches ?? []
  // Filtering the loaded batches, not mapping the ids, drops an id that is no longer in the list.
  // It also sets the order: with 4 listed before 9, selecting 9 and then 4 still gives 4, 9.
  const chosen = batches.filter(({ id }) => selected.includes(id))
  const found = useLive([], () => readVouchers(chosen, canReprint), [chosen, canReprint])
  const vouchers = found.data ?? []
  const pages = countPages(vouchers)

  // Sends marks left in the queue from earlier, then reloads so that the list can reflect them. If
  // that fails, the list already being loaded stays in use and nothing is reported. `void` keeps
  // the promise from being returned, as React expects a cleanup function or nothing from an
  // effect.
  useEffect(() => void flushPrintMarkQueue().then(reload, () => {}), [])

  /** `work` gives the sentence that tells what it did. */
  async function act(work: () => Promise<string>, fallback: string) {
    // When `work` throws, the toast and the clearing are skipped. The selection then stays for
    // another try, and the fault appears above the preview.
    const done = run(async () => {
      showToast(await work(), { type: 'success', duration: 6000 })
      setSelected([])
    }, fallback)
    // Waits for the work to end, so that the reload asks for the batches after the marks were sent
    // and not before.
    await keepWindowDuring(done)
    reload()
  }

  /** Another device may have printed some since the list was shown. */
  async function findPrintable(): Promise<GiftVoucher[]> {
    // Reads from the data layer again instead of using `vouchers`, which belongs to the last
    // render.
    const left = await readVouchers(chosen, canReprint)
    if (left.length > 0) return left
    // Still chosen, they would be printed again by the next press.
    setSelected([])
    throw new Refusal('These vouchers were printed or cancelled in the meantime.')
  }

  // Marks by voucher id, not by batch id, so that just those which were put out are marked. A
  // voucher left out of the run keeps its state.
  const markPrinted = (printed: readonly GiftVoucher[]) =>
    markVouchersPrinted({ voucherIds: printed.map(({ id }) => id) })

  const print = () =>
    act(async () => {
      // `findPrintable` is passed uncalled, which leaves it to `printVouchers` when to read. What
      // comes back is the list that was printed, and this list is marked, not the one in the
      // preview.
      const printed = await printVouchers(findPrintable, options)
      await markPrinted(printed)
      return `Printed ${printed.length} on ${countPages(printed)} and marked as printed`
    }, 'Could not print')

  const download = () =>
    act(async () => {
      const printed = await findPrintable()
      // Set after the vouchers were found, so a refusal shows no progress. `finally` removes the
      // progress line after a failed download as well as after a finished one.
      setPagesDone(0)
      const fileName = await downloadVouchersPdf(printed, options, setPagesDone).finally(() =>
        setPagesDone(undefined),
      )
      await markPrinted(printed)
      return `Downloaded ${printed.length} as PDF (${countPages(printed)}) and marked as printed · ${fileName}`
    }, 'Could not download the PDF')

  const setMark = (printed: boolean) =>
    act(async () => {
      // Marks by batch id, and so is not limited to the vouchers in the preview. Batches go one
      // after another; when one fails, those before it are already changed and those after it are
      // not sent.
      for (const { id } of chosen) await markVouchersPrinted({ batchId: id, printed })
      return printed ? 'Marked as printed' : 'Cleared the printed mark'
    }, 'Could not update the printed mark')

  const cannotPrint = isBusy || vouchers.length === 0
  // Looks at the batches, not at the vouchers. A batch that is printed completely may have nothing
  // left to preview, but its mark can still be cleared.
  const cannotMark = isBusy || chosen.length === 0
  const whyEmpty =
    chosen.length === 0
      ? 'Select one or more batches to see the pages.'
      : 'Nothing left to print in the selected batches.'

  return (
    <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-[400px_minmax(0,1fr)]">
      <BatchList
        {...{ batches, forms, selected, canReprint, onOpenLayout }}
        onSelect={ids => isBusy || setSelected(ids)}
      />
      <Card>
        <div className="grid grid-cols-1 gap-3">
          <div className="flex flex-wrap items-center justify-between gap-2">
            <div>
              <h2 className="text-md font-semibold">Print preview</h2>
              <p className="text-xs text-muted">
                {`${counted(chosen.length, 'batch', 'batches')} · ${counted(vouchers.length, 'voucher')} · ${pages}`}
              </p>
            </div>
            <div className="flex flex-wrap gap-2">
              <Button disabled={cannotPrint} onClick={print}>
                Print
              </Button>
              <Button
                variant="quiet"
                disabled={cannotPrint}
                busy={pagesDone !== undefined}
                onClick={download}
              >
                Download PDF
              </Button>
              <Button variant="quiet" disabled={cannotMark} onClick={() => setMark(true)}>
                Mark printed
              </Button>
              {canReprint && (
                <Button variant="quiet" disabled={cannotMark} onClick={() => setMark(false)}>
                  Clear printed
                </Button>
              )}
            </div>
          </div>
          <Message isFault>{fault}</Message>
          {pagesDone !== undefined && (
            <p className="text-sm text-muted tabular-nums">{`Making the PDF: ${pagesDone} of ${pages}`}</p>
          )}
          {vouchers.length > 0 ? (
            <Pages {...{ vouchers, options }} />
          ) : (
            <ListNotice
              {...found.forms}
              loadingText="Loading vouchers…"
              faultTitle="Could not load the vouchers"
              empty={{ icon: printer, title: whyEmpty }}
            />
          )}
        </div>
      </Card>
    </div>
  )
}
