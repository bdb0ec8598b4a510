import { generateVAPIDKeys } from 'web-push'
import { forNobody } from '../database/askers'
import type { Ground } from '../http/ground'
import { createVault } from '../secrets/vault'

interface Keys {
  publicKey: string
  privateKey: string
}

const OWNER = 'push'
const known = new WeakMap<Ground['database'], Promise<Keys>>()

/** Made when they are first asked for, and kept for good. Hundreds may ask at once, and to open them takes all others' time. */
export function readPushKeys(ground: Ground): Promise<Keys> {
  const { database } = ground
  const keys = known.get(database) ?? forNobody(() => loadOrMake(ground))
  known.set(database, keys)
  keys.catch(() => known.delete(database))
  return keys
}

async function loadOrMake({ database, config }: Ground): Promise<Keys> {
  const vault = createVault(config)
  for (;;) {
    const [row] = await database.query<{ public_key: string; sealed_private_key: string }>(
      'select public_key, sealed_private_key from push_keys',
    )
    const privateKey = row && vault.open(row.sealed_private_key, OWNER)
    if (row && privateKey) return { publicKey: row.public_key, privateKey }
    // Also after a move without the secrets' key. Of two processes one wins, and both read his pair.
    const made = generateVAPIDKeys()
    await database.query(
      `insert into push_keys (public_key, sealed_private_key) values ($1, $2)
       on conflict (is_the_one) do update set public_key = $1, sealed_private_key = $2 where push_keys.public_key = $3`,
      [made.publicKey, vault.seal(made.privateKey, OWNER), row?.public_key ?? ''],
    )
  }
}
