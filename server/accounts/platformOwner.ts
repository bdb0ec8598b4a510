import type { Config } from '../config'
import type { Database } from '../database/database'
import { hashSecret, setPassword } from './passwords'
import { createPerson } from './people'

/** Registration refuses the platform owner's address, so the server makes his account when it starts. */
export async function ensurePlatformOwner(database: Database, config: Config): Promise<void> {
  const { platformOwnerEmail: email, platformOwnerPassword: password } = config
  if (!email || !password) return
  const [known] = await database.query('select 1 from people where lower(email) = $1', [email])
  if (known) return
  const hash = await hashSecret(password)
  await database.transaction(async tx => {
    const { id } = await createPerson(tx, { username: email, email })
    await setPassword(tx, id, hash)
  })
}
