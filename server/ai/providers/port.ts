import type { z } from 'zod'
import { PROVIDER_NAMES, type Provider } from '../../../common/ai/aiSettings'
import { Refusal } from '../../http/refusal'

export interface Picture {
  type: string
  /** Base64. */
  data: string
}

export interface Question {
  provider: Provider
  url: string
  model: string
  key: string
  prompt: string
  pictures: Picture[]
  signal: AbortSignal
}

export interface Used {
  input?: number
  output?: number
}

/** What every provider does: it answers in words about pictures. */
export type Read = (question: Question) => Promise<{ text: string; used: Used }>
/** What some do: they paint a picture anew. It comes as base64, or not at all. */
export type Paint = (question: Question) => Promise<{ data: string | undefined; used: Used }>

/** One request. A provider's own words are never passed on: they may quote the key. */
export async function post<Shape extends z.ZodType>(
  { provider, url, signal }: Question,
  path: string,
  { headers, body }: { headers: Record<string, string>; body: object },
  shape: Shape,
): Promise<z.infer<Shape>> {
  const name = PROVIDER_NAMES[provider]
  const isForm = body instanceof FormData
  const { status, text } = await fetch(url + path, {
    method: 'POST',
    headers: isForm ? headers : { ...headers, 'content-type': 'application/json' },
    body: isForm ? body : JSON.stringify(body),
    // The key must reach no other address.
    redirect: 'error',
    signal,
  })
    .then(async answer => ({ status: answer.status, text: await answer.text() }))
    .catch(() => {
      if (signal.aborted) throw new Refusal(504, `${name} did not answer in time. Please try again.`)
      throw new Refusal(502, `${name} cannot be reached at the moment. Please try again.`)
    })
  if (status >= 300) throw new Refusal(502, describeRefusal(name, status, text))
  const answer = shape.safeParse(parseJson(text))
  if (!answer.success) throw new Refusal(502, `${name} gave an unreadable answer. Please try again.`)
  return answer.data
}

function describeRefusal(name: string, status: number, text: string): string {
  // Gemini calls a wrong key a bad request.
  if (status === 401 || status === 403 || text.includes('API_KEY_INVALID'))
    return `${name} does not accept the API key. Check it in Settings → AI Settings for this branch.`
  if (status === 429)
    return `${name} takes no more requests with this key at the moment. Please try again later.`
  return `${name} could not do this (status ${status}). Please try again.`
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
