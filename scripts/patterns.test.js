import { readdirSync, readFileSync } from 'node:fs'
import { parseSync } from 'vite'
import { expect, test } from 'vitest'

/** Whoever sends such a text would stop the server for as long: it has one thread for all shops. */
const TOO_LONG_MS = 10
const LETTERS = 20_000
const SIGNS = [...' \n\t0ax.,-+@:/\\"\'<([{=#_']

function* patternsIn(node) {
  if (node?.type === 'Literal' && node.regex) yield new RegExp(node.regex.pattern, node.regex.flags)
  else if (typeof node === 'object') for (const key in node) yield* patternsIn(node[key])
}

/** Long texts of the signs and words that the pattern knows, with an end that it does not. */
function longTexts({ source }) {
  const words = source.replace(/\\./g, ' ').match(/[a-z]{2,}/gi) ?? []
  const parts = [...SIGNS, ...words.flatMap(word => [`${word} `, `-${word}`]), `${words.join(' ')} `]
  return parts.flatMap(part =>
    ['x', 'a@'].map(start => `${start + part.repeat(LETTERS / part.length)}@\u0001`),
  )
}

/** Also when a busy machine gives it another chance. */
const isSlow = (pattern, text) =>
  [1, 2, 3, 4, 5].every(() => {
    const start = performance.now()
    text.replace(pattern, '')
    return performance.now() - start > TOO_LONG_MS
  })

test('no pattern that the server may use takes the square of the time for a long text', () => {
  const files = ['common', 'server'].flatMap(folder =>
    readdirSync(folder, { recursive: true }).map(name => `${folder}/${name}`),
  )
  const slow = files
    .filter(name => name.endsWith('.ts') && !name.includes('test'))
    .flatMap(name => [...patternsIn(parseSync(name, readFileSync(name, 'utf8')).program)])
    .filter(pattern => longTexts(pattern).some(text => isSlow(pattern, text)))
  expect(slow).toEqual([])
})
