import { plainText } from '../../../../common/text/cleanText'

const { compare } = new Intl.Collator()

/** A text, and the same trimmed and in lower case. */
export interface Keyed {
  key: string
  text: string
}

/** Lower is better: the text itself, its beginning, a word's beginning, elsewhere; then the earlier and the shorter. */
function scoreOf(key: string, query: string, at: number): number {
  const rank = key === query ? 0 : at === 0 ? 1 : /[\p{L}\p{M}\p{N}]/u.test(key.charAt(at - 1)) ? 3 : 2
  return rank * 1e8 + at * 1e4 + key.length
}

/** The best of the texts that contain what was typed. Only those are sorted: three letters may be in 50,000 names. */
export function rankTextSuggestions(entries: readonly Keyed[], typed: string, most = 40): string[] {
  const query = plainText(typed)
  if (!query) return entries.slice(0, most).map(({ text }) => text)
  const best: { score: number; text: string }[] = []
  for (const { key, text } of entries) {
    const at = key.indexOf(query)
    if (at < 0) continue
    const score = scoreOf(key, query, at)
    const beats = (other: (typeof best)[number]) => (score - other.score || compare(text, other.text)) < 0
    const worst = best[most - 1]
    if (worst && !beats(worst)) continue
    const place = best.findIndex(beats)
    best.splice(place < 0 ? best.length : place, 0, { score, text })
    if (worst) best.pop()
  }
  return best.map(({ text }) => text)
}
