/*
 * Lists categories and finds or creates one by its name. Names are compared in the form plainText
 * gives them, and inactive categories are filtered out before they are listed or searched. Both
 * ways of creating go through storeCategory; one returns its result at once, the other waits for a
 * push and then looks for the server's id, first on the record and then in the outbox.
 */
import { Refusal } from '../../../common/refusal'
import { plainText } from '../../../common/text/cleanText'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { findOutboxByEntityActionLocal } from '../../storage/outbox/outbox'
import { nextPush } from '../records/nextPush'
import { saveRecords } from '../records/saveRecords'
import { listShopRows } from '../records/shopRows'

export interface Category extends TableRow {
  category_name?: string | null
  description?: string | null
  parent_id?: number | null
  is_active?: boolean
}

export interface NewCategory {
  category_name?: string | null
  description?: string | null
  parent_id?: number | string | null
}

/**
 * A category without the flag counts as active; only an explicit false hides it.
 */
const isActive = (category: Category) => category.is_active !== false

export async function listLocalCategories(): Promise<Partial<Category>[]> {
  const categories = await listShopRows<Category>('categories')
  return dedupeCategoriesByName(categories.filter(isActive))
    .sort((a, b) => (a.category_name ?? '').localeCompare(b.category_name ?? ''))
    .map(stripStoreFields)
}

/** One category for each name: the server's, where it knows it. Those without a name stand last. */
export function dedupeCategoriesByName(categories: readonly Category[]): Category[] {
  const named = new Map<string, Category>()
  // The first of a name is kept unless it lacks a server id and a later one has it. A local "Tea"
  // followed by the server's "Tea" gives the server's, in the place of the first, since a Map
  // keeps the position of a key that is set again.
  for (const category of categories) {
    const key = plainText(category.category_name)
    const held = named.get(key)
    if (key && (!held || (!serverIdOf(held) && serverIdOf(category)))) named.set(key, category)
  }
  // Nameless categories would all share the empty key and collapse into one, so they skip the map
  // and are all kept.
  return [...named.values(), ...categories.filter(({ category_name }) => !plainText(category_name))]
}

export function findCategoryByName(categories: readonly Category[], name: unknown): Category | null {
  // An empty name matches nothing, not even nameless categories. Among several matches one with a
  // server id wins, otherwise the first.
  const key = plainText(name)
  const same = key ? categories.filter(({ category_name }) => plainText(category_name) === key) : []
  return same.find(serverIdOf) ?? same[0] ?? null
}

/** The category of this name: an existing one, whatever its case, or a new one. */
async function storeCategory(given: NewCategory): Promise<{ category: Category; isNew: boolean }> {
  const category_name = given.category_name?.trim()
  if (!category_name) throw new Refusal('Category name is required')
  // An empty or zero parent becomes null, and "5" becomes 5. These fields serve a new category
  // only; a known one is returned as it is stored.
  const fields = {
    category_name,
    description: given.description ?? null,
    parent_id: given.parent_id ? Number(given.parent_id) : null,
    is_active: true,
  }
  // Search and creation share one save, so no category of the same name can slip in between them.
  return saveRecords(async records => {
    const known = findCategoryByName((await records.list('categories')).filter(isActive), category_name)
    return { category: known ?? (await records.create('categories', fields)), isNew: !known }
  })
}

/** Waits for no network: a product may name its category by the local id. */
export async function findOrCreateCategory(given: NewCategory): Promise<Partial<Category>> {
  return stripStoreFields((await storeCategory(given)).category)
}

/** The same with the server's id, when that comes soon. */
export async function createLocalCategory(given: NewCategory): Promise<Partial<Category>> {
  const { category, isNew } = await storeCategory(given)
  if (serverIdOf(category)) return stripStoreFields(category)
  // Only a category made just now is worth the wait. An older one without a server id goes
  // straight to the second look.
  if (isNew) await nextPush()
  return stripStoreFields((await findStored(category.category_name ?? '')) ?? category)
}

async function findStored(name: string): Promise<Category | null> {
  const categories = await listShopRows<Category>('categories')
  const category = findCategoryByName(categories.filter(isActive), name)
  if (!category?.local_id || serverIdOf(category)) return category
  // The server has answered, but its id has not reached the record yet.
  const creates = await findOutboxByEntityActionLocal('category', 'create', category.local_id)
  // Only a create that was applied can supply the id. The empty array makes flatMap drop the
  // entries that have none, and the first id left is used.
  const id = creates.flatMap(({ status, entity_id }) =>
    status === 'applied' ? serverIdOf({ id: entity_id }) || [] : [],
  )[0]
  // The id is added to a copy for the caller; the stored record is not written here.
  return id ? { ...category, id, server_id: id } : category
}
