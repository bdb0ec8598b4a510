import { useEffect, useRef, useState } from 'react'
import { isPlatformOwner } from '../../auth/platformOwner'
import type { SessionUser } from '../../auth/types'
import { loadChequeBankLayouts } from '../../data/banks/chequeBanks'
import {
  findReadyCheques,
  keepReadyCheques,
  markChequesPrinted,
  markChequesUnprinted,
} from '../../data/ledger/ownCheques'
import type { LedgerTransaction } from '../../data/ledger/transactions'
import { awaitServerRecords } from '../../data/registers/arrival'
import { useLive } from '../../storage/live/useLive'
import { Message } from '../../ui/form/Message'
import { compareWithLedger } from './afterPrint'
import { keepBatch } from './batch/changeBatch'
import { createDesk, type Desk, DeskContext } from './desk'
import { fromTransactions } from './kept'
import { settleLastPrint } from './pdf/printCheques'
import { toReadyCheque } from './readyCheque'
import { ChequeScreen } from './screen/ChequeScreen'

const CONNECT_WITHIN_MS = 3_000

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
      async isOvertaken(cheques) {
        const found = await compareWithLedger(cheques)
        return found !== null && found.taken + found.changed.length > 0
      },
    }),
  )
  useEffect(() => {
    void settleLastPrint(desk)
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
