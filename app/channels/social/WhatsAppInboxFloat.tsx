import { lazy, Suspense } from 'react'
import { useMetaStatus } from './metaService'

const Inbox = lazy(async () => ({ default: (await import('./inbox/Inbox')).Inbox }))

interface FloatProps {
  businessId: number
  isAtTill: boolean
}

/** Shows, and loads, nothing unless the business has linked a WhatsApp number. */
export function WhatsAppInboxFloat({ businessId, isAtTill }: FloatProps) {
  const status = useMetaStatus(businessId).data
  if (!status?.connected || !status.phone_number_id) return null
  return (
    <Suspense>
      <Inbox {...{ businessId, isAtTill }} phone={status.display_phone || 'your WhatsApp number'} />
    </Suspense>
  )
}
