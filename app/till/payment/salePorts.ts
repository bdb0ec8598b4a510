import type { SaleRegisterSession, SaleScope } from '../../../common/sale/records'
import { getCurrentSession } from '../../data/registers/currentSession'
import {
  type CommittedSale,
  commitPendingSale,
  isScopeOfUser,
  whileAlone,
} from '../../data/sales/pending/commitPendingSale'
import { type PendingSale, rememberPendingSale } from '../../data/sales/pending/records'
import { type PrintReceipt, printReceipt } from './printing'

/** What a payment asks of the rest of the system, in this order. At any of these points the page may go away. */
export interface SalePorts {
  readRegister(): Promise<SaleRegisterSession | null>
  /** Whether the person for whom the till was opened is still signed in, in the same branch. */
  isStillHere(scope: SaleScope): Promise<boolean>
  /** From here on the sale cannot be lost. */
  remember(pending: PendingSale): Promise<void>
  /** Null when it waits for something that will come. */
  commit(pending: PendingSale): Promise<CommittedSale | null>
  print: PrintReceipt
  now(): string
}

export const salePorts: SalePorts = {
  readRegister: getCurrentSession,
  isStillHere: isScopeOfUser,
  remember: rememberPendingSale,
  commit: pending => whileAlone(pending.commit_id, () => commitPendingSale(pending), true),
  print: printReceipt,
  now: () => new Date().toISOString(),
}
