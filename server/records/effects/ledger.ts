import { heardMark, printMarksOf } from '../../../common/cheques/printMarks'
import { balanceMoves } from '../../../common/ledger/ledger'
import { transactionFault } from '../../../common/ledger/transactionFault'
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../http/refusal'
import { findRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Effects, Fields } from './effects'
import { keepFirstSum } from './firstSum'
import { moveBalances } from './money'

function requireSound(transaction: Fields): void {
  const fault = transactionFault(transaction)
  if (fault) throw new Refusal(422, fault)
}

const PAYS = ['to_account_id', 'customer_id', 'customer_local_id']

/** A customer's debt would be gone else, and nobody would have the money. What is still on its way has no id here. */
async function requireReceiver(records: RecordWriter, transaction: Fields, changes: Fields): Promise<void> {
  const after = { ...transaction, ...changes }
  const isNews = PAYS.some(name => after[name] !== transaction[name])
  const isPaid = Boolean(after.customer_id || after.customer_local_id) && isServerId(after.to_account_id)
  if (!isNews || !isPaid) return
  if (!(await findRecord(records, 'accounts', Number(after.business_id), Number(after.to_account_id))))
    throw new Refusal(422, 'The receiving account does not exist')
}

/**
 * A cheque is printed as long as one mark stands on it. Each device sets and takes back its own alone, so that the order
 * in which they arrive does not matter. Whoever sets the status by hand means whatever stood there; any other edit leaves
 * the marks alone.
 */
function printStateOf(transaction: Fields, changes: Fields): Fields {
  const { cheque_print_status: sent, cheque_print_batch } = changes
  if (sent === undefined) return { cheque_print_batch: transaction.cheque_print_batch }
  if (!cheque_print_batch) return { cheque_print_batch: null }
  const mark = String(heardMark(cheque_print_batch))
  const before = printMarksOf(transaction)
  const others = before.filter(one => one !== mark)
  const marks = sent !== 'printed' ? others : before.includes(mark) ? before : [...before, mark]
  if (marks.length > 0) return { cheque_print_status: 'printed', cheque_print_batch: marks.join(' ') }
  return {
    cheque_print_status: before.length > 0 ? sent : transaction.cheque_print_status,
    cheque_print_batch: null,
  }
}

const ON_PAPER = ['amount', 'date', 'payment_method', 'deleted_at']

/** A cheque that was printed elsewhere says what its payment said before this change, which was made without knowing. */
function clashWithPrint(transaction: Fields, changes: Fields): string | undefined {
  const { cheque_print_batch, supplier_name } = transaction
  const hasHeard = changes.cheque_print_status !== undefined || changes.cheque_print_batch !== null
  const isOnPaper = ON_PAPER.some(name => changes[name] !== undefined) || changes.status === 'Cancelled'
  if (hasHeard || !isOnPaper || !cheque_print_batch || printMarksOf(transaction).length === 0)
    return undefined
  return `The cheque for ${supplier_name || 'a payment'} was printed on another device before your change arrived. Compare the paper with the ledger, and destroy it if it is wrong.`
}

export const transactions: Effects = {
  clashOf: clashWithPrint,
  async create(records, rows) {
    for (const row of rows) {
      requireSound({ ...row })
      await requireReceiver(records, {}, { ...row })
    }
    const created = await records.createAll(
      rows.map(row => ({ ...row, cheque_print_batch: heardMark(Reflect.get(row, 'cheque_print_batch')) })),
    )
    await moveBalances(
      records,
      created.flatMap(transaction => balanceMoves(null, transaction)),
    )
    return created
  },
  async change(records, transaction, { customer_id, customer_local_id, ...changes }, personId) {
    // Whose debt it has paid stays: nobody pays his own with the money of others.
    if (!changes.deleted_at) {
      requireSound({ ...transaction, ...changes })
      await requireReceiver(records, transaction, changes)
    }
    const kept = await keepFirstSum(records, transaction, changes, personId)
    return { ...changes, ...kept, ...printStateOf(transaction, changes) }
  },
  afterChange: (records, before, after) => moveBalances(records, balanceMoves(before, after)),
}
