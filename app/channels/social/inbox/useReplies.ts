import { useState } from 'react'
import { META_PATH } from '../../../../common/social/answers'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { askServer } from '../metaService'

const UNWRITTEN = { draft: '', isSending: false, fault: '', sentCount: 0 }

export type Reply = ReturnType<ReturnType<typeof useReplies>>

/**
 * By chat: what was typed for one customer must never go to another. Held above the panel, so that a reply whose chat
 * is left while it is on its way is not sent twice, and does not fail unseen.
 */
export function useReplies(business_id: number, onFault: (waId: string, fault: string) => void) {
  const [replies, setReplies] = useState<Record<string, typeof UNWRITTEN>>({})

  return (wa_id: string) => {
    const reply = replies[wa_id] ?? UNWRITTEN
    const set = (fields: Partial<typeof UNWRITTEN>) =>
      setReplies(all => ({ ...all, [wa_id]: { ...(all[wa_id] ?? UNWRITTEN), ...fields } }))

    async function send() {
      const text = reply.draft.trim()
      if (!text || reply.isSending) return
      set({ isSending: true, fault: '' })
      try {
        await askServer(`${META_PATH}/whatsapp/reply`, { body: { business_id, wa_id, text } })
        set({ ...UNWRITTEN, sentCount: reply.sentCount + 1 })
      } catch (error) {
        const fault = errorMessage(error) || 'The reply was not sent'
        set({ isSending: false, fault })
        onFault(wa_id, fault)
      }
    }
    return { ...reply, type: (draft: string) => set({ draft }), send }
  }
}
