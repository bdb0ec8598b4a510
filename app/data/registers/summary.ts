import type { Kind } from '../../../common/records/kinds'
import { singularEntityName } from '../../../common/records/tableNames'
import {
  type RegisterFigures,
  type RegisterRecords,
  summarizeRegister,
} from '../../../common/register/registerSummary'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import { saleRange } from '../sales/salesLists'
import { newestSales } from '../sales/storedSales'
import { getCurrentSession } from './currentSession'
import type { RegisterSession } from './session'

export interface RegisterSessionSummary extends RegisterFigures {
  session: RegisterSession
}

type Source = Pick<WriteTransaction, 'getAllByIndex'>

const DAY_MS = 86_400_000

/** The account of a register session, by default of the current one; null when there is none. */
export async function getSessionSummary(
  session?: RegisterSession | null,
): Promise<RegisterSessionSummary | null> {
  const register = session ?? (await getCurrentSession())
  return register && { session: register, ...(await readFigures(register)) }
}

/** Also from within the transaction that closes the register: then no sale can slip in between. */
export async function readFigures(
  register: RegisterSession,
  source: Source = { getAllByIndex },
): Promise<RegisterFigures> {
  return summarizeRegister({ ...register }, await readRecords(register, source))
}

async function readRecords(register: RegisterSession, source: Source): Promise<RegisterRecords> {
  const branchId = Number(register.branch_id)
  // Other tills sell into this drawer too, and their clocks may be off.
  const from = getApiDateTimeMs(register.opened_at) - DAY_MS
  const read = async (kind: Kind) => {
    const lists = await Promise.all(
      [kind, singularEntityName(kind)].map(name => {
        const range = from > 0 ? saleRange(name, branchId, from, Date.now() + DAY_MS) : null
        return range
          ? source.getAllByIndex<TableRow>('tables', 'table_branch_created', range)
          : source.getAllByIndex<TableRow>('tables', 'table_branch', [name, branchId])
      }),
    )
    return lists.flat()
  }
  const [sales, expenses, exchangeTokens, customerPayments] = await Promise.all([
    read('sales'),
    read('expenses'),
    read('exchange_tokens'),
    read('customer_payments'),
  ])
  return { sales: newestSales(sales), expenses, exchangeTokens, customerPayments }
}
