/*
 * Marks the exchange tokens used by a sale as completed and queues that change for the server. It
 * works inside the transaction of its caller and reports a token that cannot be used by throwing.
 * As an earlier token may have been written by then, the caller must let the error fail the whole
 * transaction.
 */
import { isServerId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { assertExchangeReturnComplete } from '../../../common/sale/exchangeLines'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import type { RowOf, TableRow } from '../database/schema'
import type { WriteTransaction } from '../database/writeTogether'
import { queueChange } from '../outbox/queueChange'
import { isSameShop } from './shop'

/** Completes every token that the lines give value back from. A token pays for one bill, and for all of its value. */
export async function redeemExchangeTokens(
  tx: WriteTransaction,
  sale: RowOf<StoredSale>,
  items: readonly StoredSaleLine[],
  now: string,
): Promise<void> {
  // Several lines may return goods against one token, which is still completed and queued once.
  const tokenIds = new Set(
    items.flatMap(line => (line.exchange_token_id ? String(line.exchange_token_id) : [])),
  )
  for (const tokenId of tokenIds) {
    const rows = await readTokenRows(tx, tokenId)
    // One token may be stored in several copies. The one with a server id is preferred, since it
    // names the token in the queued change.
    const token = rows.find(row => isServerId(row.server_id)) ?? rows[0]
    if (!token) throw new Refusal('Exchange token is unavailable locally')
    assertExchangeReturnComplete(token, items)
    if (!rows.every(row => isSameShop(row, sale))) {
      throw new Refusal('Exchange token belongs to another branch')
    }
    // All copies must agree: a single one that is deleted or was used for another bill refuses the
    // sale.
    if (!rows.every(row => isRedeemableBy(row, sale))) {
      throw new Refusal('Exchange token has already been used or cancelled')
    }

    const redeemed = {
      status: 'completed',
      new_bill_number: sale.sale_number,
      cash_register_id: sale.cash_register_id,
      register_number: sale.register_number,
      completed_at: now,
      updated_at: now,
    }
    // Every copy is completed, so that none is left pending under another key.
    for (const row of rows) {
      tx.put('tables', { ...row, ...redeemed, _local_updated_at: now, _sale_redemption_committed: true })
    }
    const { token_id, token_number } = token
    // Without a server id the entry goes out with null and is known by its local id, token id and
    // number.
    const entityId = [token.server_id, token.id].find(isServerId)
    queueChange(
      tx,
      sale,
      {
        entity: 'exchange_token',
        action: 'update',
        entity_id: entityId ?? null,
        local_id: token.local_id ?? null,
        data: { token_id, token_number, ...redeemed },
      },
      now,
    )
  }
}

async function readTokenRows(tx: WriteTransaction, tokenId: string): Promise<TableRow[]> {
  // Tokens may lie under either table name, and the index needs the exact name together with the
  // id.
  const found = await Promise.all(
    ['exchange_tokens', 'exchange_token'].map(table =>
      tx.getAllByIndex('tables', 'table_token_id', [table, tokenId]),
    ),
  )
  return found.flat()
}

/** An edit may take a token off its bill, and a later one put it back. */
function isRedeemableBy(token: TableRow, sale: StoredSale): boolean {
  if (token.deleted_at) return false
  if (token.status === 'pending') return true
  // A token completed by bill 15 passes again when bill 15 is saved once more, but not for bill
  // 16.
  return token.status === 'completed' && String(token.new_bill_number) === String(sale.sale_number)
}
