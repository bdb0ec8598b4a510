/*
 * Cleans the facts about a product and puts them into a prompt for a description.
 */
import { z } from 'zod'
import { PROVIDERS } from '../../common/ai/aiSettings'
import { withoutImportNotes } from '../../common/imports/sourceNote'

/**
 * A missing or non-text value becomes empty instead of failing the form; longer text is cut at
 * 4000 characters.
 */
const fact = z
  .string()
  .catch('')
  .transform(text => text.trim().slice(0, 4000))

/**
 * Only `bot_type` can fail here on a wrong value.
 */
export const productFacts = z.object({
  bot_type: z.enum(PROVIDERS).nullish(),
  product_name: fact,
  variant_name: fact,
  item_code: fact,
  brand: fact,
  notes: fact.transform(withoutImportNotes),
  price: fact,
  stock: fact,
  current_description: fact,
})

export const descriptionPrompt = (facts: Record<string, string>) =>
  `Write two or three friendly sentences that describe this product to the customers of a shop. Use only the facts below and invent none. Leave out the price, the stock, the item code, and whatever the notes say about costs or suppliers. Where there is a current description, improve it and keep its language. Answer with the plain text alone.\n\n${JSON.stringify(facts)}`
