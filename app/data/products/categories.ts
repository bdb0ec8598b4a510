/*
 * Lists the categories kept on this device and finds or creates one by name. Both ways compare
 * names through plainText, prefer a row that has a server id over a local one, and leave inactive
 * rows out. Rows leave here through stripStoreFields.
 */
import { Refusal } from '../../../common/refusal'
import { plainText } from '../../../common/text/cleanText'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { listRecords, type RecordOf } from '../records/listRecords'
import { saveRecords } from '../records/saveRecords'

export type Category = RecordOf<'categories'>

export interface NewCategory {
  category_name?: string | null
  description?: string | null
  parent_id?: number | string | null
}

/**
 * A row without is_active counts as active; only an explicit false hides it.
 */
const isActive = (category: Category) => category.is_active !== false

export async function listLocalCategories(): Promise<Partial<Category>[]> {
  const categories = await listRecords('categories')
  return dedupeCategoriesByName(categories.filter(isActive))
    .sort((a, b) => (a.category_name ?? '').localeCompare(b.category_name ?? ''))
    .map(stripStoreFields)
}

/** One category for each name: the server's, where it knows it. Those without a name stand last. */
function dedupeCategoriesByName(categories: readonly Category[]): Category[] {
  const named = new Map<string, Category>()
  for (const category of categories) {
    const key = plainText(category.category_name)
    const held = named.get(key)
    // A local 'Drinks' gives way to a later 'drinks ' that has a server id, but a second row with
    // a server id does not displace the first.
    if (key && (!held || (!serverIdOf(held) && serverIdOf(category)))) named.set(key, category)
  }
  return [...named.values(), ...categories.filter(({ category_name }) => !plainText(category_name))]
}

function findCategoryByName(categories: readonly Category[], name: unknown): Category | null {
  const key = plainText(name)
  const same = key ? categories.filter(({ category_name }) => plainText(category_name) === key) : []
  // A blank name matches nothing and gives null, so it never picks up a nameless category.
  return same.find(serverIdOf) ?? same[0] ?? null
}

/** An existing one, whatever its case, or a new one. Waits for no network: a product may name it by its local id. */
export async function findOrCreateCategory(given: NewCategory): Promise<Partial<Category>> {
  const category_name = given.category_name?.trim()
  if (!category_name) throw new Refusal('Category name is required')
  const fields = {
    category_name,
    description: given.description ?? null,
    parent_id: given.parent_id ? Number(given.parent_id) : null,
    is_active: true,
  }
  // The look-up and the creation share one saveRecords call, so that 'Snacks' and 'snacks' asked
  // for at once end as one category. Listing before this call could let both find nothing and
  // create two.
  return saveRecords(async records => {
    const known = findCategoryByName((await records.list('categories')).filter(isActive), category_name)
    return stripStoreFields(known ?? (await records.create('categories', fields)))
  })
}
