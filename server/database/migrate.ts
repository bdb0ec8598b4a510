import { spreadTables } from './cluster'
import type { Database } from './database'

const files = import.meta.glob<string>('./migrations/*.sql', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/**
 * `migrations/001-logs.sql` → its name and text. Each runs once, by its whole name, so that two may have one number. A
 * migration that has run anywhere is never edited again.
 */
const migrations = Object.entries(files)
  .map(([path, sql]) => ({ name: path.replace(/^.*\/|\.sql$/g, ''), sql }))
  .sort((a, b) => a.name.localeCompare(b.name, 'en'))

/** Brings the database to the newest form. Of several servers that start together one works and the others wait. */
export async function migrate(database: Database, steps = migrations): Promise<void> {
  await database.transaction(async tx => {
    await tx.query('select pg_advisory_xact_lock(20260102)')
    // The index of a large table is sorted on the disk. Only our own database lets us set this.
    await tx.query(
      `select set_config('temp_file_limit', '-1', true) where current_setting('is_superuser') = 'on'`,
    )
    await tx.query(
      'create table if not exists migrations (name text primary key, done_at timestamptz not null default now())',
    )
    const done = await tx.query<{ name: string }>('select name from migrations')
    const doneNames = new Set(done.map(row => row.name))
    for (const { name, sql } of steps) {
      if (doneNames.has(name)) continue
      await tx.query(sql).catch(error => {
        throw new Error(`The database could not be brought to its new form (${name}): ${error.message}`)
      })
      await tx.query('insert into migrations (name) values ($1)', [name])
    }
    await spreadTables(tx)
  })
}
