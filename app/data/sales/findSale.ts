import type { StoredSale } from '../../../common/sale/records'
import { getCurrentUserContext } from '../../auth/scope'
import { findKeysByIndex, getByIds } from '../../storage/reads/queries'
import { idValueForms } from '../../storage/reads/rows'
import { isVisible, readByIndex, type Shop } from '../records/storedRows'
import { newestSales } from './newestSales'
import { SALE_TABLES } from './storedSales'

const bareNumber = (number: unknown) =>
  String(number ?? '')
    .replace(/^#/, '')
    .trim()

/** The forms under which a bill's number may be stored, likeliest first. */
export function saleNumberLookupKeys(number: unknown): string[] {
  const text = bareNumber(number)
  if (!text) return []
  return [...new Set([text, text.toUpperCase(), text.toLowerCase()].flatMap(form => [form, `#${form}`]))]
}

/** Numbers are short and random, so over the years some come again: the newest bill is meant, as on the server. */
export async function findSaleRowByNumber(number: unknown, shop?: Shop): Promise<StoredSale | null> {
  const scope = shop ?? (await getCurrentUserContext())
  const forms = saleNumberLookupKeys(number)
  if (forms.length === 0) return null
  const [found] = newestSales(await readByIndex<StoredSale>('table_sale_number', SALE_TABLES, forms, scope))
  return found ?? findByUnusualNumber(bareNumber(number), scope)
}

/** A number of mixed case or with blanks: no index has it as it was typed, so all numbers are looked through. */
async function findByUnusualNumber(number: string, shop: Shop): Promise<StoredSale | null> {
  const wanted = number.toLowerCase()
  const keys = await Promise.all(
    SALE_TABLES.map(table =>
      findKeysByIndex('tables', 'table_sale_number', IDBKeyRange.bound([table], [table, []]), key =>
        Array.isArray(key) ? bareNumber(key[1]).toLowerCase() === wanted : false,
      ),
    ),
  )
  const rows = await getByIds<StoredSale>('tables', keys.flat())
  return newestSales([...rows.values()].filter(row => isVisible(row, shop)))[0] ?? null
}

/** By a server id, a local id or a number, in this order: 123 may be all three, of different bills. */
export async function findSaleRowByAnyId(id: unknown, shop?: Shop): Promise<StoredSale | null> {
  const text = String(id ?? '').trim()
  if (!text) return null
  const scope = shop ?? (await getCurrentUserContext())
  const serverIds = Number.isFinite(Number(text)) ? idValueForms(text) : []
  const [[synced], [local]] = await Promise.all([
    readByIndex<StoredSale>('table_server_id', SALE_TABLES, serverIds, scope),
    readByIndex<StoredSale>('table_local_id', SALE_TABLES, [text], scope),
  ])
  return synced ?? local ?? findSaleRowByNumber(text, scope)
}
