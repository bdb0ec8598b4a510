import { useEffect } from 'react'
import type { ShopSettings } from '../../../../common/shop/settings'
import { useServer } from '../../../foundation/reading/useServer'
import { catalogueState } from '../catalogueState'

/** The cards have their switch for the online shop while the server says that the shop is open. */
export function useShopfrontSwitches(): void {
  const isOpen = useServer<ShopSettings>('/api/v1/shopfront-manage/settings').data?.shopfront_enabled === true
  useEffect(() => catalogueState.setState({ shopfrontEnabled: isOpen }), [isOpen])
}
