/*
 * Compares the two table lists of the cluster module with the catalog of a migrated test database,
 * so that a new table cannot be forgotten.
 */
import { expect, inject, test } from 'vitest'
import { CENTRAL_TABLES, SPREAD_TABLES } from './cluster'
import { connectDatabase } from './database'

test('every table has a place in a cluster, and one that is spread can be', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 1 })
  // `loose_keys` are the unique indexes without `business_id`. A cluster cannot enforce those on a
  // spread table, since each machine sees just its own rows.
  const tables = await database.query<{ name: string; loose_keys: string[] }>(
    `select relname::text as name,
            array(select indexrelid::regclass::text from pg_index
                   where indrelid = class.oid and indisunique
                     and not exists (select from pg_attribute where attrelid = class.oid and attname = 'business_id'
                                                                and attnum = any(indkey))) as loose_keys
       from pg_class class
      where relkind in ('r', 'p') and not relispartition and relnamespace = current_schema()::regnamespace`,
  )
  await database.close()
  // Sorted lists must match exactly: a table in neither list, a name without a table and a name in
  // both all fail.
  expect(tables.map(table => table.name).sort()).toEqual([...SPREAD_TABLES, ...CENTRAL_TABLES].sort())
  const spread = tables.filter(table => SPREAD_TABLES.includes(table.name))
  expect(spread.flatMap(table => table.loose_keys)).toEqual([])
})

test('the database soon knows a new shop, also beside large ones', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 1 })
  // `coalesce` matters: for a table without options the comparison would give null, and the table
  // would slip through.
  const late = await database.query(
    `select relname from pg_attribute join pg_class on pg_class.oid = attrelid
      where attname = 'business_id' and relkind = 'r' and relnamespace = current_schema()::regnamespace
        and 'autovacuum_analyze_threshold=10000' <> all(coalesce(reloptions, '{}'))`,
  )
  await database.close()
  expect(late).toEqual([])
})
