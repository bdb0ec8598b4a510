import { useEffect, useRef, useState } from 'react'
import { firstText } from '../../../common/text/cleanText'
import { formatSlDateYmd } from '../../../common/time/time'
import { isPlatformOwner } from '../../auth/platformOwner'
import type { SessionUser } from '../../auth/types'
import { loadChequeBankLayouts } from '../../data/banks/chequeBanks'
import {
  countTakenCheques,
  findReadyCheques,
  keepReadyCheques,
  markChequesPrinted,
  markChequesUnprinted,
} from '../../data/ledger/ownCheques'
import type { LedgerTransaction } from '../../data/ledger/transactions'
import { keyOf } from '../../data/records/links'
import { awaitServerRecords } from '../../data/registers/arrival'
import { onAppEvent } from '../../foundation/events'
import { useLive } from '../../storage/live/useLive'
import { Message } from '../../ui/form/Message'
import { keepBatch } from './batch/changeBatch'
import type { ReadyCheque } from './batch/rows'
import { createDesk, type Desk, DeskContext } from './desk'
import { fromTransactions } from './kept'
import { hearOfMarks, settleLastPrint } from './pdf/printCheques'
import { ChequeScreen } from './screen/ChequeScreen'

const CONNECT_WITHIN_MS = 3_000

const toReadyCheque = (row: LedgerTransaction): ReadyCheque => ({
  key: keyOf(row),
  amount: String(row.amount ?? ''),
  date: /^\d{4}-\d{2}-\d{2}/.exec(row.date)?.[0] ?? formatSlDateYmd(),
  bankName: firstText(row.bank_name),
  supplierName: firstText(row.supplier_name),
  notes: firstText(row.notes),
})

/** Cheque printing for those who are signed in: with their own layouts and the cheques of the ledger. */
export function ChequePrintingV2Page({ currentUser }: { currentUser: SessionUser }) {
  const [desk] = useState(() =>
    createDesk({
      userId: currentUser.id,
      branchId: currentUser.branch_id,
      isPlatformOwner: isPlatformOwner(currentUser),
      loadBanks: () => loadChequeBankLayouts(currentUser),
      async findReady(keys) {
        // Another device may have printed them while this one slept.
        const arrival = await awaitServerRecords({ connectWithinMs: CONNECT_WITHIN_MS })
        return { ready: (await findReadyCheques(keys)).map(toReadyCheque), isHeard: arrival === 'complete' }
      },
      markPrinted: markChequesPrinted,
      markUnprinted: markChequesUnprinted,
      countTaken: countTakenCheques,
    }),
  )
  useEffect(() => {
    void settleLastPrint(desk)
    const hear = () =>
      void hearOfMarks(desk).catch(error => console.warn('[ChequeV2] No word of marks', error))
    hear()
    return onAppEvent('syncCompleted', hear)
  }, [desk])
  const isFromLedger = fromTransactions.use() === 1
  return (
    <DeskContext value={desk}>
      <ChequeScreen>{isFromLedger && <LedgerCheques desk={desk} />}</ChequeScreen>
    </DeskContext>
  )
}

/** Follows the ledger. A read that fails leaves the list as it was, with the print amounts typed into it. */
function LedgerCheques({ desk }: { desk: Desk }) {
  const read = useRef<() => Promise<LedgerTransaction[]>>(async () => [])
  useEffect(() => {
    const leaving = new AbortController()
    read.current = keepReadyCheques(leaving.signal)
    return () => {
      leaving.abort()
      desk.set({ ready: null })
    }
  }, [desk])
  const { data, error } = useLive(['transactions'], () => read.current())
  useEffect(() => {
    if (!data) return
    desk.set({ ready: data.map(toReadyCheque) })
    keepBatch(desk)
  }, [desk, data])
  return <Message isFault>{error}</Message>
}
