import { randomBytes } from 'node:crypto'

/** As JSON text, since some of them cannot be written in any other way. */
export const HOSTILE_VALUES = [
  'null',
  '-1.5',
  '1e999',
  '1e308',
  '"1e999"',
  `"${'9'.repeat(400)}"`,
  '"a\\u0000\\ud800"',
  '"constructor"',
  // Too long for an index, however it is packed.
  `"${randomBytes(4000).toString('hex')}"`,
  '{"toString":1,"__proto__":{"id":1},"a\\u0000":1}',
  '[null,1e19,{"toString":1}]',
  `${'['.repeat(20_000)}${']'.repeat(20_000)}`,
]

/** The JSON of what `build` gives, with this value wherever it has put the mark. */
export function withHostile(build: (mark: string) => object, value: string): string {
  return JSON.stringify(build('<hostile>')).replaceAll('"<hostile>"', () => value)
}
