/*
 * Checks which part of a server answer becomes the readable reason, and which refusals count as a
 * refund line waiting for its parent.
 */
import { expect, test } from 'vitest'
import { describePushError, isUnresolvedReturnLineError, type PushRowKeys } from './pushErrors'

/**
 * Local id a finds the first error. Local id b finds none, so the entity decides, whatever its
 * case.
 */
const errors = [
  { local_id: 'a', error: 'Name is taken', detail: 'Name is taken', code: 'E1', status: 409 },
  { entity: 'sales', message: 'Closed' },
]

// In the last row the JSON is cut at 800 characters: 8 for the opening up to the value, then 792
// of the x.
test.each([
  [null, ''],
  [{ http_status: 0 }, ''],
  ['  plain  ', 'plain'],
  [{ errors, message: 'Some failed' }, 'Name is taken · code=E1 · HTTP 409', { local_id: 'a' }],
  [{ errors, message: 'Some failed' }, 'Closed', { local_id: 'b', entity: 'Sales' }],
  [{ errors, message: 'Some failed', http_status: 200 }, 'Some failed · HTTP 200'],
  [{ errors }, 'Name is taken · code=E1 · HTTP 409 | Closed'],
  [{ http_status: 200, error: { entity: 'sales', error: 'Closed' } }, 'Closed'],
  [{ success: true }, 'Server reported success but returned no server_id in new_ids'],
  [{ odd: 'x'.repeat(900) }, `{"odd":"${'x'.repeat(792)}…`],
])('a person reads why %j failed', (answer, text, keys: PushRowKeys = {}) => {
  expect(describePushError(answer, keys)).toBe(text)
})

test.each([
  ['Refund with local_id r1 not found', true],
  ['null value in column "sale_item_id" of relation', true],
  ['Refund was cancelled', false],
])('"%s" waits for its parent: %s', (text, isUnresolved) => {
  expect(isUnresolvedReturnLineError(text)).toBe(isUnresolved)
})
