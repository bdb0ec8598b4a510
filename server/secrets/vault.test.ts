/*
 * Seals one secret with a vault that makes its own key file, then opens it with further vaults
 * that differ in owner or key.
 */
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createVault } from './vault'

test('a secret opens after a restart and after a move with its key, and for its owner only', () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'vault-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  const sealed = createVault({ dataDir, secretsKey: '' }).seal('sk-secret', 'shop 1')
  const file = join(dataDir, 'secrets.key')
  // No permission bit for group or others: 0o600 & 0o077 is 0.
  expect(statSync(file).mode & 0o077).toBe(0)

  const restarted = createVault({ dataDir, secretsKey: '' })
  expect(restarted.open(sealed, 'shop 1')).toBe('sk-secret')
  expect(restarted.open(sealed, 'shop 2')).toBe('')
  // The directory need not exist, since a given key is used before any key file is looked for.
  const moved = (secretsKey: string) => createVault({ dataDir: '/elsewhere', secretsKey })
  expect(moved(readFileSync(file, 'utf8')).open(sealed, 'shop 1')).toBe('sk-secret')
  expect(moved('another key').open(sealed, 'shop 1')).toBe('')
})
