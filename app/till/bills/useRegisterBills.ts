import { useStore } from 'zustand'
import { getRecentLocalSales } from '../../data/sales/recentSales'
import { useLive } from '../../storage/live/useLive'
import type { Till } from '../screen/tillStore'

const KINDS = ['sales', 'sale_items'] as const
const FIRST_BILLS = 40

/** All bills of the open register with their lines, newest first. The first of them don't wait for the rest. */
export function useRegisterBills(till: Till) {
  const session = useStore(till, state => state.register.session)
  const cashRegisterId = session?.register_number
  const read = async (limit: number | null) =>
    cashRegisterId ? getRecentLocalSales({ cashRegisterId, session, limit }) : []
  const first = useLive(KINDS, () => read(FIRST_BILLS), cashRegisterId)
  const hasMore = first.data?.length === FIRST_BILLS
  const all = useLive(KINDS, async () => (hasMore ? read(null) : null), [cashRegisterId, hasMore])
  return { bills: all.data ?? first.data ?? [], forms: first.forms }
}
