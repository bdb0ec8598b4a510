/*
 * Signs in a new platform owner, who belongs to no business or branch, for tests of the console.
 */
import { createPerson } from '../accounts/people'
import { openSession } from '../accounts/sessions'
import { type Caller, callerOf } from '../accounts/testing'
import { type TestServer, unique } from '../testing'

/** Gives this server a platform owner, signed in. */
export async function newPlatformOwner(server: TestServer): Promise<Caller> {
  const username = unique('platform')
  const email = `${username}@example.com`
  const person = await createPerson(server.database, { username, email })
  await server.database.query('update people set platform_owner_email = email where id = $1', [person.id])
  // The wipe recognises the platform owner by this email, so a second call on the same server
  // replaces the first owner here.
  server.config.platformOwnerEmail = email
  const token = await openSession(server.database, person.id, { businessId: null, branchId: null })
  return callerOf(server, person, token)
}
