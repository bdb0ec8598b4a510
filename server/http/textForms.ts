import type { FastifyInstance, FastifyRequest } from 'fastify'
import { clean } from './cleanJson'
import { UNREADABLE } from './readRequests'
import { Refusal } from './refusal'

const MOST_FIELDS = 20
const MOST_BYTES = 100_000
/** By the standard. */
const LONGEST_BOUNDARY = 70
const TOO_MUCH = 'This is more than can be sent here.'

/**
 * Lets the routes of this plugin take forms of a few texts, also from strangers: they are as small as any other body
 * there, and nothing after the last field that may come is looked at.
 */
export function takeTextForms(app: FastifyInstance): void {
  app.removeContentTypeParser('multipart/form-data')
  app.addContentTypeParser(
    'multipart/form-data',
    { parseAs: 'string', bodyLimit: MOST_BYTES },
    async ({ headers }: FastifyRequest, body: string) => clean(readFields(headers['content-type'], body)),
  )
}

function readFields(type = '', form: string): Record<string, string> {
  const boundary = /boundary="?([^";]+)/i.exec(type)?.[1]
  // All tills wait while it is looked for, and a long one may be compared at every place.
  if (!boundary || boundary.length > LONGEST_BOUNDARY) throw new Refusal(400, UNREADABLE)
  // Before the first field, and after the last one, stands a piece that is none.
  const [, ...parts] = `\r\n${form}`.split(`\r\n--${boundary}`, MOST_FIELDS + 3)
  if (parts.length > MOST_FIELDS + 1) throw new Refusal(413, TOO_MUCH)
  if (!parts.pop()?.startsWith('--')) throw new Refusal(400, UNREADABLE)
  return Object.fromEntries(parts.map(readField))
}

function readField(part: string): [name: string, value: string] {
  const [head = '', ...value] = part.split('\r\n\r\n')
  if (/; *filename/i.test(head)) throw new Refusal(413, TOO_MUCH)
  const name = /; *name="?([^";\r]*)/i.exec(head)?.[1]
  if (!name) throw new Refusal(400, UNREADABLE)
  return [name, value.join('\r\n\r\n')]
}
