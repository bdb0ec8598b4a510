import { getBusinessTimeZone } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { openOfflineDB } from '../../storage/database/connection'
import { migrateStockMovementsToStore } from '../stock/migrateMovements'
import { askWorker } from './dbWorker'
import type { TradeLines } from './suppliers/trade'

// Years of movements and bills stay in the worker.

async function ownPlace() {
  const [{ branch_id }] = await Promise.all([getCurrentUserContext(), openOfflineDB()])
  await migrateStockMovementsToStore()
  return { branchId: Number(branch_id), zone: getBusinessTimeZone() }
}

/** All that the signed-in branch has received and sold, by supplier, as far as this device has it. */
export const readSupplierTrade = async () => askWorker('supplierTrade', await ownPlace())

/** Once those sums are asked for. */
export const readSupplierLines = (key: string): Promise<TradeLines> => askWorker('supplierLines', { key })

/** For whoever closes the screen that has asked. */
export const endSupplierTrade = () => void askWorker('endSupplierTrade', {}).catch(() => {})

/** The ids, as text, of the products that stand on a supplier's bill. */
export const readBilledProducts = async () => askWorker('billedProducts', await ownPlace())
