import { useEffect } from 'react'
import type { Channel } from '../../../../common/social/answers'
import { usePermissions } from '../../../auth/permissions'
import { useMetaStatus } from '../../../channels/social/metaService'
import { actionState } from './actionState'

/** Tells the cards which social channels this person can send to. Only owners and admins post. */
export function useChannels(): void {
  const status = useMetaStatus().data
  const { isOwnerOrAdmin } = usePermissions()
  const isOffered = {
    whatsapp: !!status?.waba_id && !!status.catalog_id,
    facebook: isOwnerOrAdmin && !!status?.page_id,
    instagram: isOwnerOrAdmin && !!status?.instagram_business_account_id,
  }
  const all: Channel[] = ['whatsapp', 'facebook', 'instagram']
  const channels = all.filter(channel => isOffered[channel])
  const publicOrigin = status?.public_origin ?? ''
  useEffect(() => {
    // Another list would draw every card again.
    if (channels.join() !== actionState.getState().channels.join())
      actionState.setState({ channels, publicOrigin })
  }, [channels.join(), publicOrigin])
}
