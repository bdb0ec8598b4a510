import { useServer } from '../../foundation/reading/useServer'

interface MetaConnectionStatus {
  connected: boolean
  /** False where the server itself has no way to the social channels. */
  platform_configured?: boolean
  page_name?: string | null
  instagram_business_account_id?: string | null
  waba_id?: string | null
  catalog_id?: string | null
  catalog_published_products?: number
}

export const useMetaStatus = (businessId: number) =>
  useServer<MetaConnectionStatus>(`/api/v1/meta/status?business_id=${businessId}`)
