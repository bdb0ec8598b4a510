import { readCleanJson } from '../http/cleanJson'
import { Refusal } from '../http/refusal'
import type { SocialSettings } from './settings'

const ANSWER_WITHIN_MS = 20_000

/** The service has answered, and said no. Never a 401: that would end the session of whoever asked. */
export class GraphRefusal extends Refusal {
  constructor(reason: string) {
    super(502, reason)
  }
}

export type MetaGraph = ReturnType<typeof metaGraph>

/** The one way to the outside service, with one token. Callers name the form that the service documents. */
export function metaGraph({ graphUrl, appSecret }: SocialSettings, token = '') {
  async function call<Answer>(path: string, body?: object): Promise<Answer> {
    const response = await fetch(`${graphUrl}/${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
      body: body && JSON.stringify(body),
      redirect: 'error',
      signal: AbortSignal.timeout(ANSWER_WITHIN_MS),
    }).catch(() => null)
    const answer = await response
      ?.text()
      // Its refusals quote the token that they refuse.
      .then(text => readCleanJson(withoutSecrets(text, [token, appSecret])))
      .catch(() => null)
    if (!response || typeof answer !== 'object' || !answer)
      throw new Refusal(502, 'Meta did not answer. Please try again in a minute.')
    const { error } = answer as { error?: { message?: string; error_user_msg?: string } }
    if (error || !response.ok)
      throw new GraphRefusal(String(error?.error_user_msg || error?.message || 'Meta refused this.'))
    return answer as Answer
  }
  const get = <Answer>(path: string, query: Record<string, string> = {}) =>
    call<Answer>(`${path}?${new URLSearchParams(query)}`)

  return {
    get,
    post: <Answer = { id?: string }>(path: string, body: object = {}) => call<Answer>(path, body),
    list: async <Row>(path: string, fields: string) =>
      (await get<{ data?: Row[] }>(path, { fields, limit: '200' })).data ?? [],
  }
}

export function withoutSecrets(text: string, secrets: string[]): string {
  return secrets.filter(Boolean).reduce((rest, secret) => rest.replaceAll(secret, '…'), text)
}

/** For a failure that is one part of an answer. A fault of our own is thrown on. */
export function reasonOf(error: unknown): string {
  if (error instanceof Refusal) return error.detail
  throw error
}
