/*
 * Checks how one sent entry is judged from the answer to a push: applied, still pending, or
 * refused with an error. Each row holds a name, the entry, the answer and the part of the verdict
 * that matters. The helpers give entries and errors the same local id, by which they are matched.
 */
import { expect, test } from 'vitest'
import type { OutboxEntry } from '../../storage/database/schema'
import { judge, type PushAnswer } from './answer'

const entry = (
  entity: string,
  action: OutboxEntry['action'],
  entity_id: number | null = null,
  local_id = 'a',
) => ({ id: 1, entity, action, entity_id, local_id, data: {} }) as unknown as OutboxEntry

const sale = entry('sales', 'create')
/**
 * Has a server id, so an answer can name it as product:42.
 */
const product = entry('product', 'update', 42)
const line = entry('sale_items', 'update')
const returned = entry('refund_items', 'create')
/**
 * Names the entry by its local id alone; the added fields narrow it to an action or give a code.
 */
const error = (text: string, fields: object = {}): PushAnswer => ({
  success: false,
  errors: [{ local_id: 'a', error: text, ...fields }],
})

// An error for the update outweighs the id that the create of the same record got, while an error
// for customers 42 leaves product 42 applied.
test.each<[string, OutboxEntry, PushAnswer, object]>([
  ['a create with its id', sale, { new_ids: { a: 7 } }, { status: 'applied', serverId: 7 }],
  ['a create without id', sale, { success: true }, { status: 'pending', isCounted: true }],
  ['an answer without content', sale, {}, { status: 'pending', isCounted: true }],
  ['an edit named by its key', product, { applied_keys: ['product:42'] }, { status: 'applied' }],
  ['an edit found by its local id', line, { new_ids: { a: 9 } }, { status: 'applied', serverId: 9 }],
  ['an edit nobody speaks of', product, { success: false }, { status: 'pending' }],
  [
    'an edit refused beside the create of the same record',
    entry('sales', 'update'),
    { ...error('No right', { action: 'update' }), new_ids: { a: 7 } },
    { status: 'error', reason: 'No right' },
  ],
  [
    'an error of another kind with the same id',
    product,
    {
      success: false,
      applied_keys: ['product:42'],
      errors: [{ entity: 'customers', entity_id: 42, error: 'x' }],
    },
    { status: 'applied' },
  ],
  [
    'an edit of a product that is gone',
    product,
    error('Product not found', { code: 'record_missing' }),
    { status: 'applied' },
  ],
  ['an edit with a category that is gone', product, error('Category 12 not found'), { status: 'error' }],
  [
    'a line whose bill is on its way',
    line,
    error('Waiting for original sale item server ID'),
    { status: 'pending', isCounted: false },
  ],
  [
    'a returned line before its refund',
    returned,
    error('Refund with local_id r not found'),
    { status: 'pending', isCounted: true },
  ],
  ['a returned line that is refused', returned, error('No right'), { status: 'error', reason: 'No right' }],
])('%s', (_, sent, answer, verdict) => {
  // Compares only the fields that a row names: the edit nobody speaks of leaves open whether it is
  // counted.
  expect(judge(sent, answer)).toMatchObject(verdict)
})
