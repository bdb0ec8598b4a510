import { readCents, toRupees } from '../../../common/money'
import { readSoundList } from '../../../common/records/soundRecord'
import { readPaymentSplit } from '../../../common/sale/classification'
import type { StoredSale } from '../../../common/sale/records'
import type { SourceLine } from '../../../common/sale/sourceLine'
import type { TokenOrigin } from '../../../common/sale/tokenOrigin'
import { firstText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { stripStoreFields } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { getByIndexRange } from '../../storage/reads/queries'
import { readShopRows } from '../records/shopRows'
import { isVisible, readByIndex, type Shop } from '../records/storedRows'

/** Goods that came back for a token. */
export type ExchangeTokenLine = {
  /** 0 while the server did not know the line. */
  sale_item_id: number
  sale_item_local_id: string | null
  source_line: SourceLine
  /** Null for a quick item. */
  product_id: number | null
  item_code: string
  product_name: string
  variant_name: string | null
  quantity: number
  unit_price: number
  /** What these units are worth on the new bill. */
  line_total: number
  discount_amount: number
  cost_price: number
}

/** Credit for goods that came back. It pays for one bill, whose commit completes it. */
export type ExchangeToken = Partial<TableRow> &
  TokenOrigin & {
    /** "EXCH-…", in the code on the slip. */
    token_id: string
    /** "#" and six characters, for typing. */
    token_number: string
    original_bill_number: string
    products: ExchangeTokenLine[]
    amount: number
    status: 'pending' | 'completed' | 'cancelled'
    new_bill_number: string | null
  }

export function toExchangeToken(row: TableRow): ExchangeToken {
  const { status } = row
  return {
    ...stripStoreFields(row),
    token_id: firstText(row.token_id),
    token_number: firstText(row.token_number),
    original_bill_number: firstText(row.original_bill_number),
    products: readSoundList<ExchangeTokenLine>('sale_items', row.products),
    amount: toRupees(readCents(row.amount ?? row.exchange_value)),
    paid_amount: toRupees(readCents(row.paid_amount ?? row.amount ?? row.exchange_value)),
    paid_by: row.paid_by ? { ...readPaymentSplit(row.paid_by) } : null,
    debtors: readSoundList<StoredSale>('sales', row.debtors),
    status: status === 'completed' || status === 'cancelled' ? status : 'pending',
    new_bill_number: firstText(row.new_bill_number) || null,
  }
}

const TABLES = ['exchange_tokens', 'exchange_token']
const RANKS = { completed: 3, pending: 2, cancelled: 1 }

/** Each token once, newest first. Of two copies the one counts that knows it was spent. */
function newestTokens(rows: readonly TableRow[]): ExchangeToken[] {
  const tokens = rows
    .map(toExchangeToken)
    .sort(
      (a, b) =>
        RANKS[a.status] - RANKS[b.status] || getApiDateTimeMs(a.updated_at) - getApiDateTimeMs(b.updated_at),
    )
  return [...new Map(tokens.map(token => [token.token_id || token.token_number, token])).values()].sort(
    (a, b) => getApiDateTimeMs(b.created_at) - getApiDateTimeMs(a.created_at),
  )
}

/** Tokens of other branches are found too, so that the till can say why it does not take them. */
const wholeBusiness = async (): Promise<Shop> => ({ ...(await getCurrentUserContext()), branch_id: null })

async function findToken(index: string, key: string): Promise<ExchangeToken | null> {
  const rows = await readByIndex<TableRow>(index, TABLES, [key, key.toUpperCase()], await wholeBusiness())
  return newestTokens(rows)[0] ?? null
}

export const getExchangeTokenByTokenId = (tokenId: unknown) => findToken('table_token_id', firstText(tokenId))

/** With or without its "#", in any case. */
export const getExchangeTokenByTokenNumber = (number: unknown) =>
  findToken('table_token_number', `#${firstText(number).replace(/^#/, '')}`)

export async function getAllExchangeTokens(): Promise<ExchangeToken[]> {
  return newestTokens(await readShopRows('exchange_tokens', await wholeBusiness()))
}

/** Those that this branch has made from that time on. */
export async function getExchangeTokensSince(startMs: number): Promise<ExchangeToken[]> {
  const shop = await getCurrentUserContext()
  if (!shop.branch_id) return []
  const from = new Date(startMs).toISOString()
  const rows = await Promise.all(
    TABLES.map(table => {
      const range = IDBKeyRange.bound([table, shop.branch_id, from], [table, shop.branch_id, []])
      return getByIndexRange('tables', 'table_branch_created', range)
    }),
  )
  return newestTokens(rows.flat().filter(row => isVisible(row, shop)))
}
