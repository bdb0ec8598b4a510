import type { GiftVoucher } from '../../../common/vouchers/voucher'
import { deviceSetting } from '../../foundation/deviceSetting'

/** That vouchers were printed, or count as unprinted again, on its way to the server. */
export interface PrintMark {
  id: string
  business_id: number | null
  at: string
  printed: boolean
  voucher_ids?: number[]
  batch_id?: number
}

const MOST_MARKS = 100

const queue = deviceSetting<PrintMark[]>('gv_print_mark_queue', stored =>
  Array.isArray(stored) ? stored : [],
)

/** The oldest first. */
export const readPrintMarks = queue.read

export const queuePrintMark = (mark: PrintMark) => queue.write([...queue.read(), mark].slice(-MOST_MARKS))

export const dropPrintMark = ({ id }: PrintMark) => queue.write(queue.read().filter(mark => mark.id !== id))

/** What was printed here is printed, also while the server does not know it. */
export function withQueuedMarks(vouchers: GiftVoucher[]): GiftVoucher[] {
  return queue.read().reduce((marked, { voucher_ids, batch_id, printed, at }) => {
    const ids = new Set(voucher_ids)
    return marked.map(voucher =>
      ids.has(voucher.id) || voucher.batch_id === batch_id
        ? { ...voucher, printed_at: printed ? (voucher.printed_at ?? at) : null }
        : voucher,
    )
  }, vouchers)
}
