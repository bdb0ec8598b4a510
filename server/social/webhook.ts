import { createHmac, timingSafeEqual } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { META_PATH } from '../../common/social/answers'
import { digestOf } from '../accounts/sessions'
import type { Database } from '../database/database'
import { readCleanJson } from '../http/cleanJson'
import { UNREADABLE } from '../http/readRequests'
import { Refusal } from '../http/refusal'
import { storeMessage } from './inbox'
import { cartForm, takeCart } from './orders'
import type { Social } from './social'

/** The service sends many kinds of news, and sends a delivery again for days: one odd entry must not hold up the rest. */
const readable = <Item extends z.ZodType>(item: Item) =>
  z
    .array(z.unknown())
    .catch([])
    .transform(all =>
      all.flatMap((one): z.infer<Item>[] => [item.safeParse(one).data].filter(data => data !== undefined)),
    )

const text = z.string().catch('')
const captioned = z.object({ caption: text }).optional().catch(undefined)
const messageForm = z.object({
  id: z.string().min(1).max(500),
  from: z.string().min(1).max(200),
  timestamp: z.coerce.number().positive().catch(Number.POSITIVE_INFINITY),
  type: text,
  text: z.object({ body: text }).optional().catch(undefined),
  button: z.object({ text }).optional().catch(undefined),
  image: captioned,
  video: captioned,
  document: captioned,
  order: cartForm.optional().catch(undefined),
})
const newsForm = z.object({
  metadata: z.object({ phone_number_id: z.string() }),
  contacts: readable(z.object({ wa_id: z.string(), profile: z.object({ name: text }) })),
  messages: readable(messageForm),
})
const deliveryForm = z
  .object({ entry: readable(z.object({ changes: readable(z.object({ value: newsForm })) })) })
  .catch({ entry: [] })
const challengeQuery = z.object({ 'hub.verify_token': text, 'hub.challenge': text })

/** The service puts up to a thousand pieces of news into one. */
const MAX_DELIVERY_BYTES = 4_000_000

function readDelivery(body: Buffer): unknown {
  try {
    return readCleanJson(body.toString())
  } catch {
    throw new Refusal(400, UNREADABLE)
  }
}

const isSame = (one: string, other: string) => timingSafeEqual(digestOf(one), digestOf(other))

/** Open to all, and believed only with the signature of our app's secret over the very bytes that came. */
export async function webhookRoutes(app: FastifyInstance, social: Social): Promise<void> {
  app.removeContentTypeParser('application/json')
  // Read as JSON only once the signature is known to be ours.
  app.addContentTypeParser('application/json', { parseAs: 'buffer' }, (_request, bytes, done) =>
    done(null, bytes),
  )

  app.get(`${META_PATH}/webhook`, { config: { public: true } }, async (request, reply) => {
    const { verifyToken } = social.settings()
    const query = challengeQuery.parse(request.query)
    if (!verifyToken || !isSame(query['hub.verify_token'], verifyToken))
      throw new Refusal(403, 'The verify token is wrong.')
    return reply.type('text/plain').send(query['hub.challenge'])
  })

  const options = { bodyLimit: MAX_DELIVERY_BYTES, config: { public: true } }
  app.post(`${META_PATH}/webhook`, options, async ({ body, headers }) => {
    const signer = createHmac('sha256', social.settings().appSecret)
    const signature = String(headers['x-hub-signature-256'])
    if (!Buffer.isBuffer(body) || !isSame(signature, `sha256=${signer.update(body).digest('hex')}`))
      throw new Refusal(403, 'The signature is wrong.')
    for (const { changes } of deliveryForm.parse(readDelivery(body)).entry)
      for (const { value } of changes) await receive(social.database, value)
    return { success: true }
  })
}

async function receive(database: Database, { metadata, contacts, messages }: z.infer<typeof newsForm>) {
  const [link] = await database.query<{ business_id: number }>(
    `select business_id from social_links where assets->>'phone_number_id' = $1`,
    [metadata.phone_number_id],
  )
  if (!link) return
  for (const message of messages) {
    const { id, from: waId, order, timestamp: atSeconds } = message
    const name = contacts.find(contact => contact.wa_id === waId)?.profile.name ?? ''
    await database.transaction(async tx => {
      // A delivery may come again days later, when the shop has cancelled the order: nobody has ordered anew.
      const known = 'select from social_messages where business_id = $1 and outside_id = $2'
      if ((await tx.query(known, [link.business_id, id])).length > 0) return
      const body = order
        ? await takeCart(tx, link.business_id, { messageId: id, waId, name }, order)
        : wordsOf(message)
      await storeMessage(tx, link.business_id, {
        outsideId: id,
        waId,
        name,
        direction: 'in',
        body,
        atSeconds,
      })
    })
  }
}

/** The inbox shows words only; of anything else it says that it came. */
function wordsOf({ type, text, button, image, video, document }: z.infer<typeof messageForm>): string {
  return (
    text?.body ||
    button?.text ||
    `[${type || 'message'}] ${(image ?? video ?? document)?.caption ?? ''}`.trim()
  )
}
