import { expect } from 'vitest'
import { openOfflineTransaction } from '../database/connection'
import { answer } from '../database/requests'
import { makePk, OFFLINE_STORES, type StoreName, type TableRow } from '../database/schema'
import { writeTogether } from '../database/writeTogether'
import type { LocalSale } from './sale'

const storeNames = Object.keys(OFFLINE_STORES) as StoreName[] // the table's own keys

export const shop = { business_id: 1, branch_id: 2 }
export const soldAt = '2026-03-01T09:30:00.000Z'

export function row(table: string, id: number, fields: object = {}): TableRow {
  return { pk: makePk(table, id), table, server_id: id, id, ...shop, ...fields }
}

/** A paid bill as the till hands it over. */
export function saleOf(lines: object[], fields: object = {}): LocalSale {
  const local_id = 'bill'
  const times = { created_at: soldAt, updated_at: soldAt }
  const items = lines.map((line, index) => ({
    pk: `sale_items:local:${local_id}-item-${index}`,
    table: 'sale_items',
    local_id: `${local_id}-item-${index}`,
    local_sale_id: local_id,
    ...shop,
    ...line,
  }))
  const sale = {
    pk: `sales:local:${local_id}`,
    table: 'sales',
    local_id,
    sale_number: 'A1',
    ...shop,
    ...times,
    ...fields,
  }
  const data = { ...shop, local_id, sale_number: 'A1', items: lines.map(line => ({ ...line })) }
  return { sale, items, change: { entity: 'sales', action: 'create', entity_id: null, local_id, data } }
}

export async function fill(rows: Partial<Record<StoreName, object[]>>): Promise<void> {
  await writeTogether(storeNames, tx => {
    for (const name of storeNames) for (const record of rows[name] ?? []) tx.put(name, record)
  })
}

export async function contents(): Promise<Record<StoreName, TableRow[]>> {
  const transaction = await openOfflineTransaction(storeNames, 'readonly')
  const all = await Promise.all(
    storeNames.map(async name => [name, await answer(transaction.objectStore(name).getAll())] as const),
  )
  return Object.fromEntries(all) as Record<StoreName, TableRow[]> // one entry for each name
}

/** Lets the disk fail at the first request, then at the second, and so on: each time nothing may be left behind. */
export async function expectAllOrNothing(write: () => Promise<unknown>, leastSteps: number): Promise<void> {
  const before = await contents()
  for (let step = 1; ; step++) {
    const disk = failAtRequest(step)
    const hasFailed = await write().then(
      () => false,
      () => true,
    )
    disk.mend()
    expect(hasFailed).toBe(disk.hasFailed())
    if (!hasFailed) {
      expect(step).toBeGreaterThan(leastSteps)
      expect(await contents()).not.toEqual(before)
      return
    }
    expect(await contents(), `after a failure at request ${step}`).toEqual(before)
  }
}

function failAtRequest(step: number) {
  let count = 0
  const originals = [
    ...(['get', 'put', 'add', 'delete'] as const).map(name => [IDBObjectStore.prototype, name] as const),
    [IDBIndex.prototype, 'getAll'] as const,
  ].map(([prototype, name]) => {
    // The methods of both prototypes differ in their arguments, which are passed on as they are.
    const methods = prototype as unknown as Record<string, (...args: unknown[]) => IDBRequest>
    const original = methods[name] as (...args: unknown[]) => IDBRequest
    methods[name] = function (this: IDBObjectStore | IDBIndex, ...args) {
      const request = original.apply(this, args)
      // What is read beforehand may fail without harm. Opening a transaction reads `meta` and tries again.
      const isOpening = name === 'get' && this.name === 'meta'
      const isWriting = request.transaction?.mode === 'readwrite'
      if (isWriting && !isOpening && ++count === step) request.transaction?.abort()
      return request
    }
    return () => {
      methods[name] = original
    }
  })
  return {
    hasFailed: () => count >= step,
    mend: () => {
      for (const restore of originals) restore()
    },
  }
}
