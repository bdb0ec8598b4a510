import { randomUUID } from 'node:crypto'
import type { Config } from '../config'
import type { Database } from '../database/database'
import { hashSecret, removePassword, setPassword } from './passwords'
import { changePerson, createPerson, findPerson, type Person } from './people'

/**
 * Registration refuses the platform owner's address, so the server makes his account when it starts. Anybody may have
 * registered that address before it was set: such an account is taken from him.
 */
export async function ensurePlatformOwner(database: Database, config: Config): Promise<void> {
  const { platformOwnerEmail: email, platformOwnerPassword: password } = config
  if (!email) return
  const found = await findPerson(database, email)
  const known = found?.email.toLowerCase() === email ? found : undefined
  if (known && known.platform_owner_email !== email) await takeOver(database, known, email)
  if (!password) return

  const [hasPassword] = await database.query('select 1 from passwords where person_id = $1', [
    known?.id ?? null,
  ])
  if (hasPassword) return
  const hash = await hashSecret(password)
  await database.transaction(async tx => {
    // Somebody may have chosen the address as his user name.
    const { id } = known ?? (await createPerson(tx, { username: found ? randomUUID() : email, email }))
    await tx.query('update people set platform_owner_email = $2 where id = $1', [id, email])
    await setPassword(tx, id, hash)
  })
}

/** Closes every way in that its former holder had: password, sessions, a code by SMS, Google, his employer. */
async function takeOver(database: Database, { id }: Person, email: string): Promise<void> {
  await changePerson(database, id, { phone: null, is_active: true })
  await database.transaction(async tx => {
    await tx.query(
      `update people set platform_owner_email = $2, google_uid = null, home_business_id = null, opened_by = null
        where id = $1`,
      [id, email],
    )
    await removePassword(tx, id)
  })
}
