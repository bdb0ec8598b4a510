import { ZodError } from 'zod'

/**
 * An expected "no" to a request. The text goes to shop staff as it stands, so it is one plain sentence that says
 * what happened and what to do next:
 *
 *     throw new Refusal(409, 'This user name is taken. Please choose another one.')
 */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly detail: string,
  ) {
    super(detail)
  }
}

/** The "no" that an error stands for: a wrong field of a form is one, too. Null for a fault of the server. */
export function refusalOf(error: unknown): Refusal | null {
  if (error instanceof Refusal) return error
  return error instanceof ZodError ? new Refusal(422, describeWrongField(error)) : null
}

function describeWrongField(error: ZodError): string {
  const [issue] = error.issues
  // Messages of our own are whole sentences; the others only name what is wrong.
  if (issue?.message.endsWith('.')) return issue.message
  const field = issue?.path.join('.')
  return field ? `Please check "${field}": ${issue?.message}.` : 'Some of the sent values are wrong.'
}
