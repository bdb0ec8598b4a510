export const initialOf = (name: string) => ([...name.trim()][0] ?? '?').toUpperCase()

/** Of the first and the last word; of a single word its first two letters. */
export function initialsOf(name: string): string {
  const [first = '', ...others] = name.trim().split(/\s+/)
  const last = others.at(-1)
  return last ? initialOf(first) + initialOf(last) : [...first].slice(0, 2).join('').toUpperCase() || '?'
}
