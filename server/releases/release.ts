import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Queries } from '../database/database'

/** The built server is one file, this one. */
export const SOURCE_HASH = createHash('sha256')
  .update(readFileSync(fileURLToPath(import.meta.url)))
  .digest('hex')

/** Application and server are built together, and the application's files say of which version they are. */
export async function readVersion(applicationDir: string): Promise<string | null> {
  try {
    return JSON.parse(await readFile(join(applicationDir, 'version.json'), 'utf8')).version
  } catch {
    return null
  }
}

/** Called at every start; another program than the last time is a new release. */
export async function noteRelease(database: Queries, applicationDir: string): Promise<void> {
  await database.query(
    `insert into releases (version, source_hash)
     select $1::text, $2::text
      where $2 is distinct from (select source_hash from releases order by sequence desc limit 1)`,
    [await readVersion(applicationDir), SOURCE_HASH],
  )
}
