/*
 * Gives `migrate` short step lists against a real database: three runs at once, then a longer
 * list, then one whose last step fails.
 */
import { expect, inject, test } from 'vitest'
import { connectDatabase } from './database'
import { migrate } from './migrate'

test('a database is brought on from where it stands, and a step that fails leaves nothing behind', async () => {
  const database = connectDatabase({ ...inject('testDatabase'), max: 4 })
  const tables = async () =>
    (
      await database.query<{ name: string }>(
        `select relname as name from pg_class where relname like 'step_%'`,
      )
    ).length
  // In a schema of their own: other tests look at every table of the application.
  const first = {
    name: 'test-1',
    sql: 'create schema steps; create table steps.step_one (id int); insert into steps.step_one values (1)',
  }
  const second = { name: 'test-2', sql: 'create table steps.step_two as select * from steps.step_one' }
  const broken = { name: 'test-3', sql: 'create table steps.step_three (id int); select 1 / 0' }

  // `create schema steps` would fail a second time, so all three resolve only if the later ones
  // wait and then find `test-1` recorded.
  await Promise.all([migrate(database, [first]), migrate(database, [first]), migrate(database, [first])])
  await migrate(database, [first, second])
  expect(await database.query('select id from steps.step_two')).toEqual([{ id: 1 }])
  // The division by zero also takes back `step_three`, made in the same transaction, hence two
  // tables below.
  await expect(migrate(database, [first, second, broken])).rejects.toThrow('test-3')
  expect(await tables()).toBe(2)
  await database.close()
})
