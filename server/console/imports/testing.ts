/*
 * Posts a file and its form fields as multipart data to the server under test, and gives back the
 * status and the parsed JSON.
 */
import type { Answer } from '../../accounts/testing'
import type { TestServer } from '../../testing'

/** Sends a file with its form, as the console does. */
export async function postSheet(
  { app }: TestServer,
  token: string,
  path: string,
  file: File,
  fields: Record<string, unknown> = {},
): Promise<Answer> {
  const payload = new FormData()
  payload.append('file', file)
  // Text goes as it is, since JSON would put quotes around it.
  for (const [name, value] of Object.entries(fields))
    payload.append(name, typeof value === 'string' ? value : JSON.stringify(value))
  const headers = { authorization: `Bearer ${token}` }
  const answer = await app.inject({ method: 'POST', url: `/api/v1/backoffice/${path}`, payload, headers })
  return { status: answer.statusCode, body: answer.json() }
}
