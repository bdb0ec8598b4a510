import { getBusinessTimeZone } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { openOfflineDB } from '../../storage/database/connection'
import { migrateStockMovementsToStore } from '../stock/migrateMovements'
import { askWorker } from './dbWorker'

/** All that the signed-in branch has received and sold, by supplier, as far as this device has it. */
export async function readSupplierTrade() {
  const [{ branch_id }] = await Promise.all([getCurrentUserContext(), openOfflineDB()])
  await migrateStockMovementsToStore()
  return askWorker('supplierTrade', { branchId: Number(branch_id), zone: getBusinessTimeZone() })
}

/** For whoever closes the screen that has asked. */
export const endSupplierTrade = () => void askWorker('endSupplierTrade', {}).catch(() => {})
