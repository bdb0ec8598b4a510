import { isServerId } from '../../../common/records/ids'
import type { Kind } from '../../../common/records/kinds'
import { clampSaleAmounts } from '../../../common/sale/moneyLimit'
import { sanitizeStringFields } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { type ClockReading, setBackSince } from '../../foundation/deviceClock'
import type { OutboxEntry } from '../../storage/database/schema'
import { kindOf } from './batches'

type Data = Readonly<Record<string, unknown>>

/** One change as the server receives it. */
export interface PushChange {
  entity: string
  action: OutboxEntry['action']
  local_id: string | null
  entity_id: number | null
  data: Data
  timestamp: string
  client_timestamp: string
  /** By how much the clock of these times was ahead of the one that the device has now. */
  clock_ahead_ms?: number
  /** The server stores changes of one batch together or not at all. */
  ledger_batch_id?: string
}

export function toPushChange(entry: OutboxEntry, clock?: ClockReading): PushChange {
  const { entity, action, local_id = null, entity_id, created_at, business_id } = entry
  const aheadMs = clock && setBackSince(entry.clock, clock)
  const kind = kindOf(entry)
  const timestamp = entry.timestamp ?? created_at
  return {
    entity: entity.toLowerCase(),
    action,
    local_id,
    entity_id: isServerId(entity_id) ? Number(entity_id) : null,
    // People belong to no single shop, but the server has to know in which one this was decided.
    data: {
      ...((kind && WIRE_FORMS[kind]?.(entry.data, action)) ?? entry.data),
      ...(business_id && { business_id }),
    },
    timestamp,
    client_timestamp: entry.client_timestamp ?? timestamp,
    ...(aheadMs && { clock_ahead_ms: aheadMs }),
    ...(entry.ledger_batch_id && { ledger_batch_id: entry.ledger_batch_id }),
  }
}

/** Where the server takes something else than what lies in the outbox. The outbox keeps what was written. */
const WIRE_FORMS: Partial<Record<Kind, (data: Data, action: OutboxEntry['action']) => Data>> = {
  /** The server gives the item code, and stock changes by movements only. */
  products({ stock, item_code, ...data }, action) {
    return action === 'create' ? data : { ...data, ...(item_code !== undefined && { item_code }) }
  },
  /** The server works out what was in stock, which another till may have changed. */
  stock_movements({ total_cost, ...data }, action) {
    const { stock_before, stock_after, ...edit } = data
    return action === 'create' ? data : edit
  },
  sales: data => clampSaleAmounts({ ...data }),
  pos_v3_printers: sanitizeStringFields,
  transactions(data) {
    const isCheque = /^\s*(cheque|check)\s*$/i.test(String(data.payment_method))
    return isCheque ? { ...data, payment_method: 'Check' } : data
  },
  /** What was printed is known; the printer's own commands are large and of no use to anybody else. */
  print_jobs(data, action) {
    if (action !== 'create') return data
    return {
      ...data,
      total_stickers: readNumber(data.total_stickers) ?? 0,
      zpl_data: '',
      created_by_device: String(data.created_by_device || 'LOCAL').slice(0, 255),
      status: data.status || 'completed',
    }
  },
}
