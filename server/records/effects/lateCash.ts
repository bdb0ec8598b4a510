import type { ShopRecord } from '../../../common/records/kinds'
import { extractRegisterNumber } from '../../../common/register/registers'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { RecordWriter } from '../write'
import { countedMs, figuresOfClose } from './closeFigures'
import { findAlike } from './find'
import { isClosed } from './registers'

export async function closedDrawersOf(records: RecordWriter, taken: ShopRecord[]): Promise<ShopRecord[]> {
  const drawers = new Map(taken.map(one => [extractRegisterNumber(one), one]))
  const found: ShopRecord[] = []
  for (const [register_number, { business_id, branch_id }] of drawers)
    found.push(
      ...(await findAlike(records, 'cash_registers', { business_id, branch_id }, { register_number })),
    )
  return found.filter(isClosed)
}

/**
 * The count of a closed drawer held what comes to light of its cash only now, also by a correction that was `madeAt` a time
 * before it. Gives the closed drawers.
 */
export async function expectLateCash(
  records: RecordWriter,
  taken: ShopRecord[],
  madeAt?: string | null,
): Promise<ShopRecord[]> {
  const drawers: ShopRecord[] = []
  for (const register of await closedDrawersOf(records, taken)) {
    if (getApiDateTimeMs(madeAt) > countedMs(register)) continue
    const changes = await figuresOfClose(records, register, taken)
    const isNews = Object.entries(changes).some(([name, value]) => register[name] !== value)
    const [changed = register] = isNews
      ? await records.updateAll('cash_registers', [{ record: register, changes }])
      : []
    drawers.push(changed)
  }
  return drawers
}
