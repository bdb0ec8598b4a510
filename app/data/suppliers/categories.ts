import { Refusal } from '../../../common/refusal'
import { plainText } from '../../../common/text/cleanText'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import type { OutboxEntry, TableRow } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import { announceRecord, createRecord, nextPush } from '../records/saveRecord'
import { listShopRows, readShopRows } from '../records/shopRows'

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
  for (const category of categories) {
    const key = plainText(category.category_name)
    const held = named.get(key)
    if (key && (!held || (!serverIdOf(held) && serverIdOf(category)))) named.set(key, category)
  }
  return [...named.values(), ...categories.filter(({ category_name }) => !plainText(category_name))]
}

export function findCategoryByName(categories: readonly Category[], name: unknown): Category | null {
  const key = plainText(name)
  const same = key ? categories.filter(({ category_name }) => plainText(category_name) === key) : []
  return same.find(serverIdOf) ?? same[0] ?? null
}

/** The category of this name: an existing one, whatever its case, or a new one. */
export async function createLocalCategory(given: NewCategory): Promise<Partial<Category>> {
  const category_name = given.category_name?.trim()
  if (!category_name) throw new Refusal('Category name is required')
  const context = await getCurrentUserContext()
  const fields = {
    category_name,
    description: given.description ?? null,
    parent_id: given.parent_id ? Number(given.parent_id) : null,
    is_active: true,
  }
  const { category, isNew } = await writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const known = await findStored(category_name, context, tx)
      if (known) return { category: known, isNew: false }
      return { category: createRecord(tx, 'categories', 'category', fields, context), isNew: true }
    },
    { durability: 'strict', failure: 'Category save aborted' },
  )
  if (serverIdOf(category)) return stripStoreFields(category)
  if (isNew) {
    const pushed = nextPush()
    announceRecord(category, 'category', 'create', fields)
    await pushed
  }
  return stripStoreFields((await findStored(category_name, context)) ?? category)
}

async function findStored(
  name: string,
  context: UserContext,
  source: Pick<WriteTransaction, 'getAllByIndex'> = { getAllByIndex },
): Promise<Category | null> {
  const categories = await readShopRows<Category>('categories', context, source)
  const category = findCategoryByName(categories.filter(isActive), name)
  if (!category?.local_id || serverIdOf(category)) return category
  // The server has answered, but its id has not reached the record yet.
  const key = ['category', 'create', category.local_id]
  const creates = await source.getAllByIndex<OutboxEntry>('outbox', 'entity_action_local', key)
  const id = creates.flatMap(({ status, entity_id }) =>
    status === 'applied' ? serverIdOf({ id: entity_id }) || [] : [],
  )[0]
  return id ? { ...category, id, server_id: id } : category
}
