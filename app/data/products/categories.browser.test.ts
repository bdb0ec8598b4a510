/*
 * Fills the local store with category rows, then checks that finding, creating and listing
 * categories treat names alike whatever their case or outer spaces.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { findOrCreateCategory, listLocalCategories } from './categories'

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
})

test('a category is made once, whatever its case and however often it is asked for', async () => {
  await fill({ tables: [row('categories', 4, { category_name: 'Drinks' })] })
  expect(await findOrCreateCategory({ category_name: ' drinks ' })).toMatchObject({ id: 4 })
  // Both calls start before either has finished, so the second has to end with the category that
  // the first one made, and the outbox with a single entry.
  const asked = ['Snacks', 'snacks'].map(category_name => findOrCreateCategory({ category_name }))
  const [first, second] = await Promise.all(asked)
  expect(second?.local_id).toBe(first?.local_id)
  const { outbox } = await contents()
  expect(outbox.map(({ entity }) => entity)).toEqual(['category'])
})

test('a category that lies here twice is listed once, as the server’s', async () => {
  const local = { ...row('categories', 5, { category_name: 'Drinks' }), pk: 'a', id: null, server_id: null }
  // The server's row comes second and still replaces the local one that was met first.
  await fill({ tables: [local, row('categories', 4, { category_name: 'drinks ', branch_id: 99 })] })
  expect((await listLocalCategories()).map(({ id }) => id)).toEqual([4])
})
