/*
 * Builds a lookup from user id to name out of the users, then the given `self`, then the
 * employees; the first name entered under an id stays.
 */
import { firstText } from '../../../common/text/cleanText'
import { listRecords } from './listRecords'

/** The names of the people of the business, by their user ids. */
export async function readUserNames(self: Record<string, unknown> = {}): Promise<Map<string, string>> {
  const [users, employees] = await Promise.all([listRecords('users'), listRecords('employees')])
  const names = new Map<string, string>()
  function enter(name: string, ...ids: unknown[]) {
    for (const id of ids) if (name && id && !names.has(String(id))) names.set(String(id), name)
  }
  for (const { full_name, name, username, email, id, server_id, user_id } of [...users, self]) {
    enter(firstText(full_name, name, username, email), id, server_id, user_id)
  }
  // An employee's own id is left out, since it could equal the id of a different user.
  for (const { name, full_name, employee_name, linked_user_id, user_id } of employees) {
    enter(firstText(name, full_name, employee_name), linked_user_id, user_id)
  }
  return names
}
