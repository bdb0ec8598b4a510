/*
 * `readConfig` gets plain objects here instead of the process's environment, so settings of the
 * machine cannot change the outcome.
 */
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { readConfig } from './config'

test('without settings the server listens on 8080 with data of its own, and nobody owns the platform', () => {
  expect(readConfig({})).toMatchObject({
    port: 8080,
    dataDir: resolve('data'),
    databaseUrl: null,
    platformOwnerEmail: '',
    tls: null,
    smsGateway: null,
  })
  // Spaces and capitals are removed.
  expect(readConfig({ PLATFORM_OWNER_EMAIL: ' Boss@Example.com ' }).platformOwnerEmail).toBe(
    'boss@example.com',
  )
})

// Each sentence is just a part of the message, since `toThrow` with a string looks for it anywhere
// in the text.
test.each([
  [{ PORT: '80a' }, 'PORT must be a number'],
  [{ DATABASE_URL: 'mysql://x' }, 'DATABASE_URL must begin'],
  [{ TLS_CERT: 'cert.pem' }, 'HTTPS needs both'],
  [{ TLS_CERT: '/missing', TLS_KEY: '/missing' }, 'TLS_CERT names a file'],
  [{ SMS_GATEWAY_URL: 'sms' }, 'SMS_GATEWAY_URL must be'],
  [{ PUBLIC_URL: 'pos.example.lk' }, 'PUBLIC_URL must be'],
])('%o is refused in one sentence', (env, sentence) => {
  expect(() => readConfig(env)).toThrow(sentence)
})
