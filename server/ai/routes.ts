/*
 * Serves the AI features for products: reading data from photos, writing a description and
 * repainting a picture. Every handler here first awaits the caller's assistant and only then
 * parses a body, so whoever gets no assistant is turned away before his input is judged. The
 * member, the branch and the default provider all come from that assistant. The settings and
 * cheque scan routes are registered from here as well.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { PICTURE_PROVIDERS, PROVIDERS } from '../../common/ai/aiSettings'
import { EXTRACTED_FIELDS, MOST_CATEGORIES } from '../../common/ai/extraction'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { createAssistants, PLAIN_BACKGROUND, requireProductRight, suitingBackground } from './assistant'
import { chequeScanRoutes } from './chequeScan'
import { readingPrompt, readProduct } from './packageReading'
import { descriptionPrompt, productFacts } from './productDescription'
import { aiSettingsRoutes } from './settingsRoutes'

/**
 * Photos arrive as base64 inside JSON, which makes them a third larger. A body of 20,000,000
 * characters therefore carries about 15,000,000 bytes of pictures, shared by all images of the
 * request.
 */
const LIMIT = { bodyLimit: 20_000_000 }

/** Its type is told by its content, whatever is stated beside it. */
const photo = z.object({ data: z.string() }).transform(({ data }) => Buffer.from(data, 'base64'))
const name = z.string().max(500).nullish()

/**
 * Leaving out fields means every field, but an empty list is refused, because a default steps in
 * for undefined only. A missing or null bot_type falls back to the assistant's own.
 */
const extraction = z.object({
  images: z
    .array(photo)
    .min(1, 'Please add at least one photo.')
    .max(10, 'Please send no more than 10 photos at once.'),
  bot_type: z.enum(PROVIDERS).nullish(),
  fields: z
    .array(z.enum(EXTRACTED_FIELDS))
    .min(1, 'Please tick at least one field under Fields → AI Settings.')
    .max(EXTRACTED_FIELDS.length)
    .default([...EXTRACTED_FIELDS]),
  categories: z.array(z.string().max(200)).max(MOST_CATEGORIES).default([]),
})
const removal = z.object({ image: photo })
const enhancement = removal.extend({
  provider: z.enum(PICTURE_PROVIDERS),
  business_id: z.number(),
  branch_id: z.number(),
  product_name: name,
  variant_name: name,
})

function pictureReply({ bytes, type, tokens }: { bytes: Buffer; type: string; tokens: object }) {
  return { success: true, image_base64: bytes.toString('base64'), mime_type: type, tokens }
}

/** Reading and repainting photos of products. The keys are the branch's own, never any that a request names. */
export async function aiRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  await aiSettingsRoutes(app, ground)
  chequeScanRoutes(app, ground)
  const assistantFor = createAssistants(app, ground)

  app.post('/api/v1/ai/extract-product-data/', LIMIT, async (request, reply) => {
    const assistant = await assistantFor(reply)
    requireProductRight(assistant.member, 'add', 'edit')
    const { images, bot_type, fields, categories } = extraction.parse(request.body)
    const { text, tokens } = await assistant.read(
      bot_type ?? assistant.botType,
      readingPrompt(fields, categories),
      images,
    )
    // The same fields must go to the prompt and to this reading, or the answer would be read for
    // something that was not asked.
    return { success: true, data: readProduct(text, fields), tokens, raw_response: text }
  })

  app.post('/api/v1/ai/product-description', async (request, reply) => {
    const assistant = await assistantFor(reply)
    requireProductRight(assistant.member, 'add', 'edit')
    const { bot_type, ...facts } = productFacts.parse(request.body)
    // The empty list sends no image: a description is made from the stated facts alone.
    const { text } = await assistant.read(bot_type ?? assistant.botType, descriptionPrompt(facts), [])
    // An answer of nothing but blanks counts as none, and the 502 lays the failure on the AI, not
    // on the request.
    if (!text.trim()) throw new Refusal(502, 'The AI did not return a description')
    return { success: true, description: text.trim() }
  })

  app.post('/api/v1/ai/remove-background/', LIMIT, async (request, reply) => {
    const assistant = await assistantFor(reply)
    return pictureReply(await assistant.paint('gemini', PLAIN_BACKGROUND, removal.parse(request.body).image))
  })

  app.get('/api/v1/ai/product-photo-providers', async (_request, reply) => {
    const { painters, businessId, branchId } = await assistantFor(reply)
    // These two ids are the ones that enhance-product-photo wants back and compares.
    return { providers: painters, business_id: businessId, branch_id: branchId }
  })

  app.post('/api/v1/ai/enhance-product-photo', LIMIT, async (request, reply) => {
    const assistant = await assistantFor(reply)
    const asked = enhancement.parse(request.body)
    // Or another branch would pay for it.
    if (asked.business_id !== assistant.businessId || asked.branch_id !== assistant.branchId)
      throw new Refusal(403, 'The branch has changed meanwhile. Please open the photo again.')
    // Null, missing and empty names drop out: 'Tea' with null gives 'Tea', 'Tea' with 'Green'
    // gives 'Tea Green'.
    const product = [asked.product_name, asked.variant_name].filter(Boolean).join(' ')
    return pictureReply(await assistant.paint(asked.provider, suitingBackground(product), asked.image))
  })
}
