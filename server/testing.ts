import type { FastifyInstance } from 'fastify'
import { inject, onTestFinished } from 'vitest'
import { type Config, readConfig } from './config'
import { connectDatabase, type Database } from './database/database'
import type { Ground } from './http/ground'
import { createServer } from './server'

/**
 * Tests of the server send real requests to a real database:
 *
 *     const { app, texts } = await testServer()
 *     const answer = await app.inject({ method: 'POST', url: '/api/v1/…', payload: { … } })
 *
 * All tests of a run share one database and run at the same time, so every test makes its own business, people and
 * phone numbers (`unique('asha')`), and never counts or empties a whole table. `texts` are the SMS that this server
 * sent. Sockets: `app.injectWS(…)`, or `await listen()` for a real address. Everything ends with the test.
 */
export interface TestServer {
  app: FastifyInstance
  database: Database
  config: Config
  texts: { phone: string; text: string }[]
  /** Starts to listen on a free port and gives the address, `http://127.0.0.1:…`. */
  listen(): Promise<string>
}

export async function testServer(
  settings: Partial<Config> = {},
  { applicationDir = '', fetchPublic, resolveTxt }: Partial<Ground> = {},
): Promise<TestServer & Ground> {
  const texts: TestServer['texts'] = []
  const ground: Ground = {
    config: { ...readConfig({ SECRETS_KEY: 'of the tests' }), ...settings },
    database: connectDatabase({
      ...inject('testDatabase'),
      ...{ max: 5, application_name: unique('test') },
      // Several runs may share a machine.
      connectionTimeoutMillis: 60_000,
    }),
    applicationDir,
    fetchPublic,
    resolveTxt,
    sendSms: async (phone, text) => {
      texts.push({ phone, text })
    },
  }
  const app = await createServer(ground)
  onTestFinished(async () => {
    await app.close()
    await ground.database.close()
  })
  await app.ready()
  return { app, texts, ...ground, listen: () => app.listen({ port: 0, host: '127.0.0.1' }) }
}

let used = 0

/** A word that no other test of this run has. */
export function unique(word: string): string {
  used += 1
  return `${word}-${process.pid.toString(36)}${Date.now().toString(36)}${used}`
}
