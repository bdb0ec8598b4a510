import { textsIn } from '../../../common/text/storedJson'
import type { Product } from '../../data/products/product'

// What a product's marks and tags say, in whichever form they are stored.

export function isFavoriteProduct({ is_favorite: mark }: Product): boolean {
  return mark === true || mark === 1 || mark === '1' || mark === 't'
}

export function isPublishedProduct({ shopfront_published: mark }: Product): boolean {
  return mark === true || mark === 1 || mark === 't'
}

/** Tags are stored as a list, as its JSON, or with commas between them. Of two spellings the first is kept. */
export function parseProductTags(stored: unknown): string[] {
  const list = typeof stored === 'string' ? readList(stored) : stored
  const tags = new Map<string, string>()
  for (const entry of textsIn(list)) {
    const tag = entry.trim()
    if (tag && !tags.has(tag.toLowerCase())) tags.set(tag.toLowerCase(), tag)
  }
  return [...tags.values()]
}

function readList(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text.split(',')
  }
}
