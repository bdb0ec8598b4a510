/*
 * Keeps the WhatsApp conversations and lets members list, read and answer them. One table holds
 * the messages, the other a row for each customer with the latest time and the unread count. Both
 * are written together by storeMessage, which needs a transaction around it; opening a thread sets
 * the count back to 0. Each route takes the business from the required link and binds its queries
 * to it.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { sumOf } from '../../common/money'
import { META_PATH, type WhatsAppMessage } from '../../common/social/answers'
import type { Transaction } from '../database/database'
import { Refusal } from '../http/refusal'
import type { Social } from './social'

interface Message extends Pick<WhatsAppMessage, 'direction' | 'body'> {
  outsideId: string | undefined
  waId: string
  name?: string
  /** The service tells times in whole seconds. Ours are cut alike, so that an answer never precedes its question. */
  atSeconds: number
}

/** A message that is known already changes nothing. */
export async function storeMessage(tx: Transaction, businessId: number, message: Message): Promise<void> {
  const { outsideId, waId, direction, body, atSeconds, name = '' } = message
  // A time ahead of our clock is pulled back to now, or the chat would stay on top of the list.
  // With the clock at 1000.7 seconds, both 1005 and 1000.9 are stored as 1000.
  const at = new Date(Math.floor(Math.min(atSeconds, Date.now() / 1000)) * 1000)
  const added = await tx.query(
    `insert into social_messages (business_id, outside_id, wa_id, direction, body, created_at)
     values ($1, $2, $3, $4, $5, $6) on conflict do nothing returning id`,
    [businessId, outsideId, waId, direction, body, at],
  )
  // A row comes back only for a new message, so a repeated delivery does not raise the unread
  // count again. An empty name keeps the known one, and greatest() keeps the latest time when
  // messages arrive out of order.
  if (added.length > 0)
    await tx.query(
      `insert into social_chats as chat (business_id, wa_id, name, last_at, unread) values ($1, $2, $3, $4, $5)
       on conflict (business_id, wa_id) do update set name = coalesce(nullif(excluded.name, ''), chat.name),
         last_at = greatest(chat.last_at, excluded.last_at), unread = chat.unread + excluded.unread`,
      [businessId, waId, name, at, direction === 'in' ? 1 : 0],
    )
}

const namedChat = z.object({ wa_id: z.string().max(200) })
/**
 * Trimmed before it is measured, so a reply of blanks alone is refused.
 */
const replyForm = namedChat.extend({
  text: z.string().trim().min(1, 'Write the reply first.').max(4096, 'This reply is too long for WhatsApp.'),
})

/** Every member answers customers. */
export function inboxRoutes(app: FastifyInstance, social: Social): void {
  const { database } = social

  app.get(`${META_PATH}/whatsapp/inbox`, async request => {
    const { businessId } = await social.requireLink(request, 'member')
    // The inner query picks the 200 chats with unread ones first, so an old unanswered chat is not
    // cut off; the outer one then sorts them by time alone.
    const conversations = await database.query<{ unread: number }>(
      `select wa_id, name, last_at, unread,
              (select left(body, 200) from social_messages where business_id = $1 and wa_id = chat.wa_id
                order by created_at desc, id desc limit 1) as last_body
         from (select * from social_chats where business_id = $1 order by unread > 0 desc, last_at desc limit 200) chat
        order by last_at desc, wa_id`,
      [businessId],
    )
    return { conversations, unread: sumOf(conversations, chat => chat.unread) }
  })

  app.get(`${META_PATH}/whatsapp/thread`, async request => {
    const { businessId } = await social.requireLink(request, 'member')
    const chat = [businessId, namedChat.parse(request.query).wa_id]
    // First: a message that arrives in between must not count as read.
    await database.query(
      'update social_chats set unread = 0 where business_id = $1 and wa_id = $2 and unread > 0',
      chat,
    )
    // Sorted downwards so that the limit keeps the latest 300 messages; the answer turns them
    // round to read from old to new.
    const newest = await database.query(
      `select id, direction, body, created_at from social_messages where business_id = $1 and wa_id = $2
        order by created_at desc, id desc limit 300`,
      chat,
    )
    return { messages: newest.reverse() }
  })

  app.post(`${META_PATH}/whatsapp/reply`, async request => {
    const { businessId, asUser, phone_number_id } = await social.requireLink(request, 'member')
    const { wa_id, text } = replyForm.parse(request.body)
    if (!phone_number_id) throw new Refusal(409, 'This shop has no WhatsApp number linked.')
    // Selects no columns: that a row comes back at all is the answer. Checked before sending, so
    // the member gets a clear reason.
    const [asked] = await database.query(
      `select from social_messages where business_id = $1 and wa_id = $2 and direction = 'in'
          and created_at > now() - interval '24 hours' limit 1`,
      [businessId, wa_id],
    )
    if (!asked)
      throw new Refusal(409, 'WhatsApp takes a reply only within 24 hours after the customer has written.')
    const sent = await asUser.post<{ messages?: { id: string }[] }>(`${phone_number_id}/messages`, {
      messaging_product: 'whatsapp',
      to: wa_id,
      type: 'text',
      text: { body: text },
    })
    const outsideId = sent.messages?.[0]?.id
    // Without an id nothing is stored. The message is written only after the service has accepted
    // it, under the id that the service gave.
    if (!outsideId) throw new Refusal(502, 'WhatsApp did not confirm the reply.')
    const atSeconds = Date.now() / 1000
    await database.transaction(tx =>
      storeMessage(tx, businessId, { outsideId, waId: wa_id, direction: 'out', body: text, atSeconds }),
    )
    return { success: true }
  })
}
