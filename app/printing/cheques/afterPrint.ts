import { formatChequeAmount } from '../../../common/cheques/amountInWords'
import { printMarksOf } from '../../../common/cheques/printMarks'
import { counted } from '../../../common/text/counted'
import { formatNumericDate } from '../../../common/time/dateDisplay'
import type { SessionUser } from '../../auth/types'
import { readMarkedCheques } from '../../data/ledger/ownCheques'
import { onAppEvent } from '../../foundation/events'
import { inOneWindow } from '../../foundation/inOneWindow'
import { lsColon } from '../../foundation/slot'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { type ChequeBatchRow, isAsInLedger, transactionKeysOf } from './batch/rows'
import { keptOnDevice, type MarkedCheques } from './kept'
import { toReadyCheque } from './readyCheque'

/**
 * What other devices have done with cheques that this one has marked, in all batches of its `own`; null while the server
 * has not answered.
 */
export async function compareWithLedger(
  { items, batchId }: MarkedCheques,
  own: readonly string[] = [batchId],
) {
  const cheques = await readMarkedCheques(transactionKeysOf(items))
  if (!cheques) return null
  const ofLedger = items.filter(row => row.fromTransaction)
  const listed = cheques.map(toReadyCheque)
  return {
    /** On how many another one was first. */
    taken: cheques.filter(row => !own.includes(printMarksOf(row)[0] ?? batchId)).length,
    /** The payment was corrected, deleted or called off. */
    changed: ofLedger.filter(row => !listed.some(cheque => isAsInLedger(row, cheque))),
  }
}

/**
 * A mark may reach the server long after the print, when the person is elsewhere in the application and others have
 * printed the same cheque, or changed its payment.
 */
export function followPrintedCheques({ id, branch_id }: SessionUser) {
  const { unheard } = keptOnDevice(id, branch_id)
  const postponed = new Set<string>()
  let isStopped = false
  async function hear() {
    const own = unheard.read().map(({ batchId }) => batchId)
    for (const print of unheard.read().filter(({ batchId }) => !postponed.has(batchId))) {
      const found = await compareWithLedger(print, own)
      if (!found || isStopped) return
      if (await tell(found)) unheard.write(unheard.read().filter(({ batchId }) => batchId !== print.batchId))
      else postponed.add(print.batchId)
    }
  }
  const start = () => {
    if (unheard.read().length === 0) return
    inOneWindow(lsColon('cheque-marks'), hear).catch(error =>
      console.warn('[ChequeV2] No word of printed cheques', error),
    )
  }
  start()
  const unfollow = onAppEvent('syncCompleted', start)
  return () => {
    isStopped = true
    unfollow()
  }
}

/** False when the person wants to hear it again, the next time that the application starts. */
async function tell({ taken, changed }: { taken: number; changed: ChequeBatchRow[] }): Promise<boolean> {
  // It may come while goods are scanned, and Enter must not put it away unread.
  const ask = (title: string, text: string) =>
    confirmDialog({ title, text, confirm: 'Checked', cancel: 'Later', danger: true })
  return (
    (taken === 0 ||
      (await ask(
        `${counted(taken, 'cheque')} printed twice?`,
        'Another device has marked the same as printed meanwhile. Compare the papers with it, and destroy what is there twice.',
      ))) &&
    (changed.length === 0 ||
      (await ask(
        `${counted(changed.length, 'printed cheque')} not as in the ledger`,
        `The payment was corrected or deleted meanwhile. On paper there is ${changed.map(onPaper).join(', and ')}. Destroy the cheque, or set the ledger right.`,
      )))
  )
}

const onPaper = ({ amount, supplierName, date }: ChequeBatchRow) =>
  `Rs. ${formatChequeAmount(amount)}${supplierName ? ` for ${supplierName}` : ''}, dated ${formatNumericDate(date)}`
