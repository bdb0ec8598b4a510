/*
 * Builds the list of greetings from the built-in lines and what a business has stored, and puts a
 * customer's name into a text. Each stored entry is first brought into form by normalizeGreeting;
 * mergeGreetings then lays it over the built-in greeting with the same id or appends it as the
 * business's own. fillGreetingName works on a single text and needs no list.
 */
import { fieldsOf, itemsOf } from './cart'
import { GREETING_LINES } from './greetingLines'

export const GREETING_LANGS = ['en', 'si'] as const
export const MAX_CUSTOM_GREETINGS = 40
export const MAX_GREETING_TEXT = 180

export interface Greeting {
  id: string
  lang: (typeof GREETING_LANGS)[number]
  /** Both lines may hold "{name}". */
  text: string
  sub: string
  enabled: boolean
  custom: boolean
}

/**
 * The id is the prefix and the place in its list, so the first line under "en" is "en_01". Stored
 * changes find their greeting by it: a line inserted before others would shift those changes to
 * another text.
 */
const BUILT_IN_GREETINGS = Object.entries(GREETING_LINES).flatMap(([prefix, lines]) =>
  lines.map(
    (text, index): Greeting => ({
      id: `${prefix}_${String(index + 1).padStart(2, '0')}`,
      lang: prefix.startsWith('si') ? 'si' : 'en',
      text,
      sub: '',
      enabled: true,
      custom: false,
    }),
  ),
)

/** By whole characters: half of a pair could not be stored. */
const lineOf = (value: unknown) =>
  typeof value === 'string'
    ? [...value.trim().slice(0, 2 * MAX_GREETING_TEXT)].slice(0, MAX_GREETING_TEXT).join('')
    : ''

function normalizeGreeting(value: unknown, fallbackId: string): Greeting | null {
  const stored = fieldsOf(value)
  // An entry without an id takes the fallback, which makes it a custom one.
  const id = (lineOf(stored.id) || fallbackId).replace(/\W/g, '').slice(0, 64)
  const text = lineOf(stored.text)
  const custom = stored.custom === true || id.startsWith('custom_')
  // A built-in greeting may come without a text, since the merge puts back its own; a custom one
  // has nothing to fall back on.
  if (!id || (custom && !text)) return null
  const lang = stored.lang === 'si' ? 'si' : 'en'
  return { id, lang, text, sub: lineOf(stored.sub), enabled: stored.enabled !== false, custom }
}

/** The built-in greetings as the business has changed them, then its own. At least one is switched on. */
export function mergeGreetings(stored: unknown): Greeting[] {
  const builtIn = new Map(BUILT_IN_GREETINGS.map(greeting => [greeting.id, greeting]))
  const own: Greeting[] = []
  for (const [index, value] of itemsOf(stored).entries()) {
    const greeting = normalizeGreeting(value, `custom_${index}`)
    if (!greeting) continue
    const { id, text, sub, enabled } = greeting
    const known = builtIn.get(id)
    // A stored text brings its own second line, even an empty one. The built-in second line stays
    // only when neither was stored.
    if (known)
      builtIn.set(id, { ...known, enabled, text: text || known.text, sub: text || sub ? sub : known.sub })
    else if (greeting.custom) own.push(greeting)
  }
  const all = [...builtIn.values(), ...own.slice(0, MAX_CUSTOM_GREETINGS)]
  if (all.some(({ enabled }) => enabled)) return all
  return all.map((greeting, index) => ({ ...greeting, enabled: index === 0 }))
}

export const newCustomGreetingId = () =>
  `custom_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`

/** With the customer's first name; without one, the commas that stood around it go too. */
export function fillGreetingName(text: string, customerName: string | null): string {
  const [firstName] = (customerName ?? '').trim().split(/\s+/)
  // A function as the replacement keeps "$&" in a name literal.
  if (firstName) return text.replace(/\{name\}/gi, () => firstName)
  // "Thank you, {name}! Come" first becomes "Thank you, ! Come", then the comma and space before
  // the mark go: "Thank you! Come".
  const tidy = text
    .replace(/(?:(?<!\s)\s+)?\{name\}\s*/gi, ' ')
    .replace(/(?<!\s)\s+,/g, ',')
    .replace(/,\s*,/g, ',')
    .replace(/^\s*,\s*/, '')
    .replace(/(?<!\s),?\s+([!?.])/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
  return tidy.charAt(0).toUpperCase() + tidy.slice(1)
}
