import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Config } from '../config'

/** Keys of outside services are stored sealed, so that a copy of the database gives none of them away. */
export interface Vault {
  /** `owner` says whose secret it is: copied into another row, it does not open. */
  seal(secret: string, owner: string): string
  /** '' for what was sealed with another key, as after a move without it: the secret has to be entered again. */
  open(sealed: string, owner: string): string
}

export function createVault(config: Pick<Config, 'secretsKey' | 'dataDir'>): Vault {
  let made: Buffer | undefined
  const key = () => (made ??= scryptSync(config.secretsKey || readOwnKey(config.dataDir), 'vault', 32))
  return {
    seal(secret, owner) {
      const nonce = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', key(), nonce).setAAD(Buffer.from(owner))
      const text = Buffer.concat([cipher.update(secret), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), text]).toString('base64')
    },
    open(sealed, owner) {
      const bytes = Buffer.from(sealed, 'base64')
      const own = key()
      try {
        const cipher = createDecipheriv('aes-256-gcm', own, bytes.subarray(0, 12), { authTagLength: 16 })
        cipher.setAAD(Buffer.from(owner)).setAuthTag(bytes.subarray(12, 28))
        return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString()
      } catch {
        return ''
      }
    },
  }
}

function readOwnKey(dataDir: string): string {
  const file = join(dataDir, 'secrets.key')
  if (!existsSync(file)) {
    // Written aside and linked: of two processes one wins, and neither reads half a key.
    const draft = `${file}.${process.pid}`
    mkdirSync(dataDir, { recursive: true })
    writeFileSync(draft, randomBytes(32).toString('hex'), { mode: 0o600, flush: true })
    try {
      linkSync(draft, file)
    } catch (error) {
      if (!existsSync(file)) throw error
    } finally {
      rmSync(draft)
    }
  }
  return readFileSync(file, 'utf8').trim()
}
