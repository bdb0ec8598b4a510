import { firstText } from '../../../common/text/cleanText'
import { authService } from '../../auth/authService'
import { localBusinesses } from '../../auth/businessList'

/** The name that labels print. Never fails: a label without the right name is better than none. */
export async function getBusinessNameForLabels(): Promise<string> {
  const user = await authService.getUser().catch(() => null)
  const businesses = await localBusinesses().catch(error => {
    console.warn('[barcodeLocalService] Failed to load business name from IndexedDB:', error)
    return []
  })
  const business = businesses.find(({ id }) => id === user?.business_id)
  return firstText(business?.business_name, user?.username) || 'My Business'
}
