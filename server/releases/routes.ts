/*
 * Answers which version and source hash are running, since when, and which releases came before.
 * The version is read once, when the routes are registered; the history is queried on each
 * request.
 */
import type { FastifyInstance } from 'fastify'
import type { Ground } from '../http/ground'
import { readVersion, SOURCE_HASH } from './release'

const SHOWN = 20
const startedAt = new Date()

interface Release {
  sequence: number
  version: string | null
  deployedAt: Date
  sourceHash: string
}

/** Which server runs here, for whoever looks into a fault. */
export async function releaseRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { config, database, applicationDir } = ground
  const version = await readVersion(applicationDir)

  app.get('/api/v1/version', async (_request, reply) => {
    const history = await database.query<Release>(
      `select sequence, version, deployed_at as "deployedAt", source_hash as "sourceHash"
         from releases order by sequence desc limit $1`,
      [SHOWN],
    )
    reply.header('cache-control', 'no-store')
    // The newest entry with the hash of the running program gives deployedAt. It is null if none
    // of the entries shown has that hash.
    return {
      version,
      environment: config.environment,
      deployedAt: history.find(release => release.sourceHash === SOURCE_HASH)?.deployedAt ?? null,
      startedAt,
      sourceHash: SOURCE_HASH,
      history,
    }
  })
}
