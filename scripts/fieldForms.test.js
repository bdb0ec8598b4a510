/*
 * Fails as soon as the written forms differ from what the declarations say.
 */
import { expect, test } from 'vitest'
import { readForms, writeForms } from './fieldForms.js'

test('the forms of the fields are those of their declarations', { timeout: 120_000 }, () => {
  expect(readForms(), 'Run "node scripts/fieldForms.js"').toBe(writeForms())
})
