/*
 * Chooses where suggestions for an item name or a variety come from, and words the hint. Three
 * letters search the whole branch; with fewer, only the chosen category or the products of that
 * item name are looked through.
 */
import { plainText } from '../../../../common/text/cleanText'
import { rankTextSuggestions } from './ranking'
import type { SuggestionIndex } from './suggestionIndex'

/** From here on all products are searched; fewer letters would find nearly everything. */
const LEAST_LETTERS = 3

interface Suggested {
  texts: string[]
  /** Says where they come from, or why there are none. */
  hint?: string
}

/** `categoryIds` are those of the chosen category; without one there are none. */
export function suggestNames(
  index: SuggestionIndex | undefined,
  typed: string,
  categoryIds: readonly unknown[],
): Suggested {
  // Spaces around the text don't count: "co " still lacks one letter.
  const missing = LEAST_LETTERS - typed.trim().length
  if (missing <= 0) {
    const texts = rankTextSuggestions(index?.names.list() ?? [], typed)
    return { texts, hint: texts.length > 0 ? 'Matching all categories' : undefined }
  }
  if (categoryIds.length === 0) {
    const hint = `Type ${missing} more letter${missing === 2 ? 's' : ''} to search all items`
    // Nothing typed leaves all three missing, and then no hint is shown.
    return { texts: [], hint: missing < LEAST_LETTERS ? hint : undefined }
  }
  // With nothing typed the ranking keeps the order of the list and cuts it at forty.
  const texts = rankTextSuggestions(index?.namesInCategory(categoryIds) ?? [], typed)
  const none = 'No items in this category yet — type 3+ letters to search all'
  return { texts, hint: texts.length > 0 ? 'From selected category' : none }
}

export function suggestVarieties(index: SuggestionIndex | undefined, typed: string, name: string): Suggested {
  // Without an item name there are no varieties, however much was typed.
  if (!name.trim()) return { texts: [] }
  if (typed.trim().length >= LEAST_LETTERS) {
    const texts = rankTextSuggestions(index?.variants.list() ?? [], typed)
    return { texts, hint: texts.length > 0 ? 'Matching all variety names' : undefined }
  }
  const texts = rankTextSuggestions(index?.usedWithName(name, 'variant_name') ?? [], typed)
  const none = 'No varieties for this item — type 3+ letters to search all'
  return { texts, hint: texts.length > 0 ? 'Varieties for this item name' : none }
}

/**
 * An empty `typed` is contained in every text, so it filters nothing out.
 */
export const contains = (text: unknown, typed: string) => plainText(text).includes(plainText(typed))
