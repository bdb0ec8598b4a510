/*
 * Runs `soundTemplate` on a stored template damaged at several depths and expects just the damaged
 * parts to go. Fields without a reader, such as `made_by` and `author`, must come through
 * untouched.
 */
import { expect, test } from 'vitest'
import { soundTemplate } from './templateFields'

test('what no label could be drawn with is left out of a template, and all else kept', () => {
  const price = { id: 'a', type: 'price', x: 2, y: 2, width: 20, height: 8, made_by: 'a newer version' }
  // The inner element loses its `content`, an object where text belongs; the string beside it goes
  // altogether.
  const box = { ...price, type: 'box', elements: [{ ...price, content: { a: 1 } }, 'nothing'] }
  const template = { id: 't', page_width: 50, author: 'Kamala', elements: [price] }
  const odd = {
    ...template,
    page_height: [],
    elements: [{ ...price, price_format: { a: 1 } }, null, { type: 5 }, box],
  }
  expect(soundTemplate(odd)).toEqual({ ...template, elements: [price, { ...box, elements: [price] }] })
  expect(soundTemplate({ ...template, elements: 'none' })).toEqual({
    id: 't',
    page_width: 50,
    author: 'Kamala',
  })
})
