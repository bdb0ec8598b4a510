import type { Config } from '../config'
import { connectDatabase, type Database } from './database'
import { migrate } from './migrate'
import { startOwnPostgres } from './ownPostgres'

/** The database of the settings, in its newest form: a given one, or our own in the data folder. */
export async function openDatabase(config: Pick<Config, 'databaseUrl' | 'dataDir'>): Promise<Database> {
  const own = config.databaseUrl ? null : await startOwnPostgres(config.dataDir)
  const database = connectDatabase(own?.connection ?? { connectionString: config.databaseUrl ?? '' })
  const close = async () => {
    await database.close()
    await own?.stop()
  }
  try {
    await migrate(database)
  } catch (error) {
    await close()
    throw error
  }
  return { ...database, close }
}
