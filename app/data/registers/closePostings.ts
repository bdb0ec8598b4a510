import type { RegisterFigures } from '../../../common/register/registerSummary'
import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'

export interface RegisterClose {
  register: TableRow
  figures: RegisterFigures
  /** In rupees. */
  countedCash: number
}

/**
 * What a close books to the ledger, written in the transaction that closes the register: takings can be neither
 * missing nor there twice. Payment methods have no accounts yet, so nothing is booked.
 */
export async function bookClose(_tx: WriteTransaction, _close: RegisterClose): Promise<void> {}
